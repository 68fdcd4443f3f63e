import type { PaintRoad } from '../../../../bridge/paintRoad.ts'

/** As WebGL reads them: red first, the bottom row first. */
export interface ReadPixels {
  buffer: ArrayBuffer
  width: number
  height: number
}

/** Blue first and the top row first, in the middle between bars. */
export function fitPixels(
  from: ReadPixels,
  to: Uint32Array,
  road: Pick<PaintRoad, 'width' | 'height' | 'transparent'>,
): void {
  const source = new Uint32Array(from.buffer)
  const opaque = road.transparent ? 0 : 0xff000000
  const [width, height] = [Math.min(from.width, road.width), Math.min(from.height, road.height)]
  if (width < road.width || height < road.height) to.fill(opaque)
  const [left, top] = [(road.width - width) >> 1, (road.height - height) >> 1]
  for (let row = 0; row < height; row++) {
    let at = (from.height - 1 - row) * from.width
    for (let into = (top + row) * road.width + left, end = into + width; into < end; into++) {
      const pixel = source[at++]!
      to[into] = (pixel & 0xff00ff00) | ((pixel & 0xff) << 16) | ((pixel >> 16) & 0xff) | opaque
    }
  }
}
