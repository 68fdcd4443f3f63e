import type { RenderedFrame } from '../orvane/windowFrames.ts'

/** Parts of the frame's size: x, y, width, height. */
export type FrameBox = readonly [x: number, y: number, width: number, height: number]
export interface FrameSample {
  /** Wall clock, for comparing processes. */
  at: number
  /** Monotonic milliseconds, for intervals. */
  t: number
  hash: number
  stamp: number | null
  repeat: boolean
}

const columns = 16
const rows = 9
const stampBits = 24
const range = (length: number) => Array.from({ length }, (_, index) => index)

function createReader({ width, height, readBgra }: RenderedFrame) {
  const bytes = readBgra()
  const place = (share: number, size: number) => Math.min(Math.max(Math.trunc(share * size), 0), size - 1)
  return (x: number, y: number): [red: number, green: number, blue: number] => {
    const at = (place(y, height) * width + place(x, width)) * 4
    return [bytes[at + 2]!, bytes[at + 1]!, bytes[at]!]
  }
}
type Reader = ReturnType<typeof createReader>

/** Changes with what the box shows: 32-bit FNV-1a over a grid of its points. */
function hashBox(read: Reader, [x, y, width, height]: FrameBox): number {
  const points = range(rows).flatMap((row) =>
    range(columns).map((column) => read(x + ((column + 0.5) / columns) * width, y + ((row + 0.5) / rows) * height)),
  )
  return points.flat().reduce((hash, byte) => Math.imul(hash ^ byte, 16_777_619) >>> 0, 2_166_136_261)
}

/** The number that a test page draws as light and dark fields, the highest bit first. */
function readStamp(read: Reader, [x, y, width, height]: FrameBox): number {
  const isLight = (bit: number) => {
    const [red, green, blue] = read(x + ((bit + 0.5) / stampBits) * width, y + height / 2)
    return red + green + blue > 384
  }
  return range(stampBits).reduce((stamp, bit) => stamp * 2 + (isLight(bit) ? 1 : 0), 0)
}

export function sampleFrame(frame: RenderedFrame, box: FrameBox, strip: FrameBox | null): FrameSample {
  const read = createReader(frame)
  return {
    at: Date.now(),
    t: performance.now(),
    hash: hashBox(read, box),
    stamp: strip && readStamp(read, strip),
    repeat: frame.repeat,
  }
}
