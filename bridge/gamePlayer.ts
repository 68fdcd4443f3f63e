import type { LiveInputFrame } from './areas/liveInputs.ts'
import { decodePhoto } from './photos.ts'
import { fourCCs } from './pixelFormats.ts'

/** Without a presented frame for this long, the picture has stalled. */
const GAME_STALL_MS = 1000
/** A longer pause between two presented frames is a gap that people see. */
const GAME_LATE_FRAME_MS = (1000 / 30) * 1.75
const GAME_HEALTH_REPORT_MS = 2000

/** A video track whose frames this window writes. */
export interface GeneratedTrack {
  track: MediaStreamTrack
  /** False when the track can't take a frame now. */
  write(makeFrame: () => VideoFrame): boolean
}
export interface GamePlayerOptions {
  now(): number
  /** Null where the browser has no such tracks. */
  generateTrack(): GeneratedTrack | null
  makeStream(): MediaStream
  ack(inputKey: string, seq: number): void
  onState(inputKey: string, state: 'live' | 'stalled'): void
  onHealth(inputKey: string, health: { frames: number; gaps: number }): void
}
export interface GameFramePlayer {
  attach(inputKey: string, video: HTMLVideoElement): boolean
  /** Puts a direct capture in place of written frames, or of the capture before it. */
  attachTrack(inputKey: string, track: MediaStreamTrack): boolean
  detach(inputKey: string): void
  frame(frame: LiveInputFrame): void
  playing(): string[]
}

interface DirectFeed {
  track: MediaStreamTrack
  /** Ends its timer and listeners; the track is stopped apart from it. */
  unwatch(): void
}

const black = { xres: 2, yres: 2, lineStrideBytes: 8 }

function makeVideoFrame(
  frame: Pick<LiveInputFrame, 'xres' | 'yres' | 'lineStrideBytes' | 'buffer'>,
  nowMs: number,
): VideoFrame {
  const { xres, yres, lineStrideBytes, buffer } = frame
  const ownsMemory = buffer.byteLength === buffer.buffer.byteLength
  return new VideoFrame(buffer as Uint8Array<ArrayBuffer>, {
    format: 'BGRX',
    codedWidth: xres,
    codedHeight: yres,
    timestamp: Math.round(nowMs * 1000),
    layout: [{ offset: 0, stride: lineStrideBytes }],
    // Handed over, not copied: at 1080p a copy of every frame costs a tenth of the time there is.
    ...(ownsMemory && { transfer: [buffer.buffer as ArrayBuffer] }),
  })
}

const quietly = (run: () => void) => {
  try {
    run()
  } catch {
    // A failing listener must not stop the picture.
  }
}

/** Counts presented frames and tells when the picture stalls. */
function watchTrack(
  options: GamePlayerOptions,
  inputKey: string,
  track: MediaStreamTrack,
  video: HTMLVideoElement | null,
): () => void {
  let state: 'live' | 'stalled' | null = null
  let [frames, gaps, frameRequest] = [0, 0, 0]
  let presentedAt: number | null = null
  const startedAt = options.now()
  let reportedAt = startedAt
  const report = (next: 'live' | 'stalled') => {
    if (next === state) return
    state = next
    quietly(() => options.onState(inputKey, next))
  }
  const ended = () => report('stalled')
  track.addEventListener('ended', ended)
  if (!video || !('requestVideoFrameCallback' in video)) {
    report('live')
    return () => track.removeEventListener('ended', ended)
  }
  const presented = () => {
    const at = options.now()
    const pause = presentedAt === null ? 0 : at - presentedAt
    if (pause > GAME_LATE_FRAME_MS && pause <= GAME_STALL_MS) gaps++
    frames++
    presentedAt = at
    report('live')
    frameRequest = video.requestVideoFrameCallback(presented)
  }
  frameRequest = video.requestVideoFrameCallback(presented)
  const watchdog = setInterval(() => {
    const at = options.now()
    if (at - (presentedAt ?? startedAt) > GAME_STALL_MS) report('stalled')
    if (at - reportedAt < GAME_HEALTH_REPORT_MS) return
    const health = { frames, gaps }
    quietly(() => options.onHealth(inputKey, health))
    ;[frames, gaps, reportedAt] = [0, 0, at]
  }, GAME_STALL_MS / 4)
  return () => {
    clearInterval(watchdog)
    video.cancelVideoFrameCallback(frameRequest)
    track.removeEventListener('ended', ended)
  }
}

/** Plays a crowd game into the page's video element, so that no frame is copied from the bridge to the page. */
export function createGameFramePlayer(options: GamePlayerOptions): GameFramePlayer {
  let output: { generated: GeneratedTrack; stream: MediaStream } | null = null
  let current: string | null = null
  let element: HTMLVideoElement | null = null
  let feed: DirectFeed | null = null

  const ensureOutput = () => {
    if (output?.generated.track.readyState === 'live') return output
    const generated = options.generateTrack()
    if (!generated) return null
    const stream = options.makeStream()
    stream.addTrack(generated.track)
    return (output = { generated, stream })
  }
  /** The new track first: a stream without one would end the element's playback. */
  const putInPlace = (next: MediaStreamTrack, previous: MediaStreamTrack) => {
    output!.stream.addTrack(next)
    output!.stream.removeTrack(previous)
    if (element && (element.paused || element.ended)) void element.play().catch(() => {})
  }
  const stopFeed = (next: MediaStreamTrack) => {
    if (!feed) return
    const old = feed
    feed = null
    old.unwatch()
    putInPlace(next, old.track)
    old.track.stop()
  }
  const write = (frame: Pick<LiveInputFrame, 'xres' | 'yres' | 'lineStrideBytes' | 'buffer'>) => {
    if (!output || !frame.xres || !frame.yres || frame.buffer.byteLength < frame.lineStrideBytes * frame.yres) return
    quietly(() => output!.generated.write(() => makeVideoFrame(frame, options.now())))
  }
  async function writePhoto({ inputKey, buffer }: LiveInputFrame): Promise<void> {
    const picture = await decodePhoto(buffer).catch(() => null)
    const isTaken = picture && inputKey === current && output?.generated.write(() => picture)
    if (!isTaken) picture?.close()
  }

  return {
    attach(inputKey, video) {
      const ready = ensureOutput()
      if (!ready) return false
      if (inputKey !== current) stopFeed(ready.generated.track)
      current = inputKey
      element = video
      if (video.srcObject !== ready.stream) video.srcObject = ready.stream
      return true
    },
    attachTrack(inputKey, track) {
      if (!output || inputKey !== current || track.readyState !== 'live') return false
      if (feed) stopFeed(track)
      else putInPlace(track, output.generated.track)
      feed = { track, unwatch: watchTrack(options, inputKey, track, element) }
      return true
    },
    detach(inputKey) {
      if (inputKey !== current) return
      current = null
      if (output) stopFeed(output.generated.track)
      write({ ...black, buffer: new Uint8Array(black.lineStrideBytes * black.yres) })
    },
    frame(frame) {
      // Frames of an earlier round of the game are acknowledged too: without it the host sends no more.
      const ack = () => options.ack(frame.inputKey, frame.seq)
      if (frame.fourCC === fourCCs.JPEG && frame.inputKey === current) return void writePhoto(frame).finally(ack)
      if (frame.inputKey === current) write(frame)
      ack()
    },
    playing: () => (current === null ? [] : [current]),
  }
}
