import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { narrationInputOf } from '../../services/audio/audioRoutes.ts'

export interface VideoCapture {
  onFirstFrame(callback: () => void): void
  onVideoLost(callback: (reason: string) => void): void
  start(): Promise<{ mimeType: string }>
  /** What the video shows now, as a PNG in Base64. */
  takePicture(): Promise<string | null>
  /** Null when the video went elsewhere while it was recorded. */
  stop(): Promise<Blob | null>
}
interface CaptureSource {
  openVideo: () => Promise<MediaStream>
  mimeTypes: readonly string[]
  bitsPerSecond?: number
  withoutMicrophone: string
}
type Append = (bytes: Uint8Array<ArrayBuffer>) => Promise<unknown>

const chunkMs = 1000
const watchdogMs = 2000

/** A video of the window with what the person says. */
class StreamCapture implements VideoCapture {
  private readonly firstFrame: (() => void)[] = []
  private readonly lost: ((reason: string) => void)[] = []
  private streams: MediaStream[] = []
  private recorder: MediaRecorder | null = null
  private watchdog: ReturnType<typeof setInterval> | undefined
  private chunks: Blob[] = []
  private appended: Promise<unknown> = Promise.resolve()
  private hasFrames = false
  private isLost = false
  protected append: Append | null = null

  constructor(private readonly source: CaptureSource) {}
  onFirstFrame = (callback: () => void): void => void this.firstFrame.push(callback)
  onVideoLost = (callback: (reason: string) => void): void => void this.lost.push(callback)

  private readonly lose = (reason: string): void => {
    if (this.isLost) return
    this.isLost = true
    this.lost.forEach((callback) => callback(reason))
  }

  private readonly take = ({ data }: BlobEvent): void => {
    if (!data.size) return
    if (!this.hasFrames) this.firstFrame.forEach((callback) => callback())
    this.hasFrames = true
    const { append } = this
    if (!append) return void this.chunks.push(data)
    // In their order: a video with exchanged parts plays nowhere.
    this.appended = this.appended
      .then(async () => append(new Uint8Array(await data.arrayBuffer())))
      .catch((error: unknown) => console.error('[recording] spool append failed', error))
  }

  async start(): Promise<{ mimeType: string }> {
    const video = await this.source.openVideo()
    this.streams = [video]
    const deviceId = narrationInputOf(useEditorStore.getState().audioRoutes)?.deviceId
    const audio = deviceId ? { deviceId: { exact: deviceId } } : true
    const microphone = await navigator.mediaDevices.getUserMedia({ audio }).catch(() => null)
    if (microphone) this.streams.push(microphone)
    else console.info(this.source.withoutMicrophone)
    const tracks = this.streams.flatMap((stream) => stream.getTracks())
    const mimeType = this.source.mimeTypes.find((type) => MediaRecorder.isTypeSupported(type)) ?? ''
    const { bitsPerSecond } = this.source
    try {
      this.recorder = new MediaRecorder(new MediaStream(tracks), {
        ...(mimeType && { mimeType }),
        ...(bitsPerSecond && { videoBitsPerSecond: bitsPerSecond }),
      })
      this.follow(video.getVideoTracks()[0]!)
      this.recorder.start(chunkMs)
    } catch (error) {
      this.release()
      throw error
    }
    return { mimeType: this.recorder.mimeType }
  }

  private follow(track: MediaStreamTrack): void {
    const recorder = this.recorder!
    recorder.addEventListener('dataavailable', this.take)
    recorder.addEventListener('error', (event) => {
      const { error } = event as Event & { error?: Error }
      this.lose(`recorder-error: ${error?.message || 'unknown'}`)
    })
    track.addEventListener('ended', () => this.lose('track-ended'))
    track.addEventListener('mute', () => this.lose('track-muted'))
    this.watchdog = setInterval(() => track.readyState !== 'live' && this.lose('readyState-stalled'), watchdogMs)
  }

  async takePicture(): Promise<string | null> {
    const [track] = this.streams[0]?.getVideoTracks() ?? []
    if (!track || track.readyState !== 'live') return null
    const video = document.createElement('video')
    video.muted = true
    video.srcObject = new MediaStream([track])
    await video.play()
    const { videoWidth: width, videoHeight: height } = video
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(video, 0, 0)
    video.srcObject = null
    return canvas.toDataURL('image/png').replace(/^[^,]*,/, '')
  }

  private release(): void {
    clearInterval(this.watchdog)
    for (const track of this.streams.flatMap((stream) => stream.getTracks())) track.stop()
  }

  async stop(): Promise<Blob | null> {
    const { recorder } = this
    if (!recorder) throw new Error('not started')
    clearInterval(this.watchdog)
    // Its own end must not count as a loss.
    this.isLost = true
    try {
      if (recorder.state !== 'inactive') {
        const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }))
        recorder.stop()
        await stopped
      }
    } catch (error) {
      console.warn('[recording] recorder.stop() failed, releasing capture tracks directly', error)
    }
    this.release()
    await this.appended
    return this.append ? null : new Blob(this.chunks, { type: recorder.mimeType })
  }
}

/** The browser's own way to one window by its id: its types know only the usual fields. */
const windowConstraints = (id: string) =>
  ({
    audio: false,
    video: {
      mandatory: {
        chromeMediaSource: 'tab',
        chromeMediaSourceId: id,
        maxFrameRate: 15,
        maxWidth: 1920,
        maxHeight: 1200,
      },
    },
  }) as unknown as MediaStreamConstraints

/** This window, without a question to the person. */
export class WindowVideoCapture extends StreamCapture {
  constructor() {
    super({
      openVideo: async () => {
        const recording = globalThis.desktopAPI?.recording
        if (!recording) throw new Error('The recording bridge is missing')
        const { id } = await recording.getWindowSource()
        return navigator.mediaDevices.getUserMedia(windowConstraints(id))
      },
      mimeTypes: ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm'],
      bitsPerSecond: 2_500_000,
      withoutMicrophone: '[recording] microphone capture unavailable, recording silent',
    })
  }
  spoolTo(append: Append): void {
    this.append = append
  }
}

/** What the person picks in the browser's own dialog. */
export class DisplayVideoCapture extends StreamCapture {
  constructor() {
    super({
      openVideo: () => navigator.mediaDevices.getDisplayMedia({ video: { frameRate: 30 }, audio: true }),
      mimeTypes: ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm'],
      withoutMicrophone: '[recording] microphone capture unavailable, narration will not be recorded',
    })
  }
}
