type Canvas = OffscreenCanvas

/** Further out, nothing of a blurred pixel is seen. */
const BLUR_REACH = 3

export function createCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const size = [width, height].map((side) => Math.max(1, Math.round(side))) as [number, number]
  return new OffscreenCanvas(...size).getContext('2d', { colorSpace: 'srgb', willReadFrequently: true })!
}

/** The picture with its outermost pixels drawn on over a margin. */
function extendEdges(source: Canvas, pad: number): Canvas {
  const { width, height } = source
  const pen = createCanvas(width + 2 * pad, height + 2 * pad)
  pen.imageSmoothingEnabled = false
  const columns = [
    [0, 1, 0, pad],
    [0, width, pad, width],
    [width - 1, 1, pad + width, pad],
  ] as const
  const rows = [
    [0, 1, 0, pad],
    [0, height, pad, height],
    [height - 1, 1, pad + height, pad],
  ] as const
  for (const [x, fromWidth, left, toWidth] of columns)
    for (const [y, fromHeight, top, toHeight] of rows)
      pen.drawImage(source, x, y, fromWidth, fromHeight, left, top, toWidth, toHeight)
  return pen.canvas
}

/** With `repeatsEdges` the picture keeps its full cover at the edges; else they fade into nothing. */
export function applyEdgeRepeatBlurToCanvas(source: Canvas, radiusPx: number, repeatsEdges: boolean): Canvas {
  const pad = repeatsEdges ? Math.ceil(radiusPx * BLUR_REACH) : 0
  const pen = createCanvas(source.width, source.height)
  pen.filter = `blur(${radiusPx}px)`
  pen.drawImage(pad ? extendEdges(source, pad) : source, -pad, -pad)
  return pen.canvas
}
