import type { ReturnFeedSource } from '../../../../bridge/guestSlots.ts'

interface ProgramFrame {
  data: Uint8Array
  width: number
  height: number
}

/** What a guest can be shown: the room's picture, which the operator's window sends, or this machine's camera. */
export function createReturnPictures(onProgramStart: () => void) {
  let program: { pen: CanvasRenderingContext2D; stream: MediaStream } | null = null
  let camera: Promise<MediaStreamTrack | null> | null = null

  async function openCamera(): Promise<MediaStreamTrack | null> {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true, audio: false })
      return stream.getVideoTracks()[0] ?? null
    } catch (error) {
      console.warn('[guestHub] presenter camera unavailable', error)
      return null
    }
  }
  async function cameraTrack(): Promise<MediaStreamTrack | null> {
    const opening = (camera ??= openCamera())
    const track = await opening
    if (track?.readyState === 'live') return track
    // Refused or unplugged: the next one who asks may have better luck.
    if (camera === opening) camera = null
    return track ? cameraTrack() : null
  }

  return {
    getTrack: async (source: ReturnFeedSource): Promise<MediaStreamTrack | null> =>
      source === 'program' ? (program?.stream.getVideoTracks()[0] ?? null) : cameraTrack(),
    async takeProgramFrame({ data, width, height }: ProgramFrame): Promise<void> {
      if (!width || !height) return
      const blob = new Blob([data as Uint8Array<ArrayBuffer>], { type: 'image/jpeg' })
      const picture = await createImageBitmap(blob).catch(() => null)
      if (!picture) return
      const isFirst = program === null
      const canvas = program?.pen.canvas ?? document.createElement('canvas')
      if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
      const pen = program?.pen ?? canvas.getContext('2d')!
      program ??= { pen, stream: canvas.captureStream() }
      pen.drawImage(picture, 0, 0, width, height)
      picture.close()
      if (isFirst) onProgramStart()
    },
    stop(): void {
      for (const track of program?.stream.getTracks() ?? []) track.stop()
      void camera?.then((track) => track?.stop())
    },
  }
}
