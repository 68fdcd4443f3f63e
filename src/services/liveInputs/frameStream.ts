import type { LiveInputFrame } from '../../../bridge/areas/liveInputs.ts'
import { decodePhoto } from '../../../bridge/photos.ts'
import { fourCCs } from '../../../bridge/pixelFormats.ts'

type TrackGenerator = new (init: { kind: 'video' }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> }

/** A stream that carries exactly the frames pushed into it: an idle source costs nothing. */
export function createFrameStream() {
  const { MediaStreamTrackGenerator } = globalThis as unknown as { MediaStreamTrackGenerator: TrackGenerator }
  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const writer = track.writable.getWriter()
  return {
    stream: new MediaStream([track]),
    push: (frame: VideoFrame): void => void writer.write(frame).catch(() => frame.close()),
    close: (): void => track.stop(),
  }
}

/** Three planes, of which the colours have half the width and half the height. */
export function uyvyToPlanes(uyvy: Uint8Array, width: number, height: number, stride: number): Uint8Array {
  const [pairs, colourRows] = [width >> 1, (height + 1) >> 1]
  const planes = new Uint8Array(pairs * 2 * (height + colourRows))
  let [luma, blue, red] = [0, pairs * 2 * height, pairs * (2 * height + colourRows)]
  for (let row = 0; row < height; row++)
    for (let at = row * stride, end = at + pairs * 4; at < end; at += 4) {
      planes[luma++] = uyvy[at + 1]!
      planes[luma++] = uyvy[at + 3]!
      if (row % 2) continue
      planes[blue++] = uyvy[at]!
      planes[red++] = uyvy[at + 2]!
    }
  return planes
}

/** Null for one that is empty or cut short. The browser converts the colours as it draws. */
export async function videoFrameOf(given: LiveInputFrame): Promise<VideoFrame | null> {
  const { xres, yres, lineStrideBytes: stride, buffer, fourCC } = given
  if (fourCC === fourCCs.JPEG) return decodePhoto(buffer).catch(() => null)
  const isUyvy = fourCC ? fourCC === fourCCs.UYVY : stride < xres * 4
  if (xres < 2 || !yres || stride < xres * (isUyvy ? 2 : 4) || buffer.length < stride * yres) return null
  const frame = { codedWidth: xres, codedHeight: yres, timestamp: Math.round(performance.now() * 1000) }
  if (!isUyvy) {
    const format = fourCC === fourCCs.BGRX ? 'BGRX' : 'BGRA'
    return new VideoFrame(buffer, { ...frame, format, layout: [{ offset: 0, stride }] })
  }
  return new VideoFrame(uyvyToPlanes(buffer, xres, yres, stride), {
    ...frame,
    codedWidth: xres & ~1,
    format: 'I420',
    colorSpace: {
      matrix: yres < 720 ? 'smpte170m' : 'bt709',
      primaries: 'bt709',
      transfer: 'iec61966-2-1',
      fullRange: false,
    },
  })
}
