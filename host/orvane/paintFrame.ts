export interface CaptureSpec {
  width: number
  height: number
  /** The exact rate: 59.94…, not 60. */
  fps: number
}

/** What a sink gets. Its pixels are good only during the call, unless the surface was acquired. */
export interface PaintFrame {
  width: number
  height: number
  /** Blue, green, red and premultiplied alpha, top row first. Shared by all sinks: never to be changed. */
  bitmap: () => Uint8Array
  resizeTo?: (width: number, height: number) => Uint8Array
  surface?: { ioSurface: unknown; rowOffset: number; acquire: () => () => void }
  /** The last paint once more. */
  repeat?: boolean
  /** Of a strip: only this band is meant. */
  band?: number
  /** By the wall's clock, where it is known: on a busy machine a picture is long on its way. */
  paintedAt?: number
}
export type PaintSink = (frame: PaintFrame) => void

export function resizeBitmap(
  bitmap: Uint8Array,
  from: Pick<CaptureSpec, 'width' | 'height'>,
  width: number,
  height: number,
) {
  const source = new Uint32Array(bitmap.buffer, bitmap.byteOffset, from.width * from.height)
  const target = new Uint32Array(width * height)
  for (let y = 0; y < height; y++) {
    const row = Math.floor((y * from.height) / height) * from.width
    for (let x = 0; x < width; x++) target[y * width + x] = source[row + Math.floor((x * from.width) / width)]!
  }
  return new Uint8Array(target.buffer)
}

/** One that throws is logged, and the others still run. */
export function callEach<Value>(callbacks: Iterable<(value: Value) => void>, value: Value, complaint: string): void {
  for (const callback of Array.from(callbacks)) {
    try {
      callback(value)
    } catch (error) {
      console.error(complaint, error)
    }
  }
}
