import type { Point } from '../../../fills/fill.ts'
import { canvasToLayerContentPoint, getLayerContentFrame } from '../../../geometry/contentFrame.ts'
import { applyMatrix, type Matrix } from '../../../geometry/transform.ts'
import { framePointToImagePixel, getLayerImageFill, type ImagePlacement } from '../../../layers/imagePlacement.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { knownPictureSize, loadImageElement } from '../../../renderer/canvas2d/pictures.ts'
import { inHolder, placeLayers } from '../stage.ts'
import type { PixelSelection } from './pixelSelection.ts'
import { combinePolygon, outlineOf, type Coverage } from './shapes.ts'
import { applyExpandAndFeather } from './softEdge.ts'

export async function loadPictureSize(src: string): Promise<Size> {
  const known = knownPictureSize(src)
  if (known) return known
  const picture = await loadImageElement(src).catch(() => null)
  if (!picture) throw new Error('Could not load the picture for this selection.')
  return { width: picture.naturalWidth, height: picture.naturalHeight }
}

const empty = (size: Size): Coverage => {
  const [width, height] = [Math.max(1, Math.round(size.width)), Math.max(1, Math.round(size.height))]
  return { alpha: new Uint8Array(width * height), width, height }
}

export interface Picture extends Size {
  /** From the slide to the picture's own pixels. */
  canvasPointToImagePixel: (point: Point) => Point | null
}
export async function pictureOf({ layer, layers, design }: Ground): Promise<Picture | null> {
  const placement: ImagePlacement | null = getLayerImageFill(layer)
  if (!placement) return null
  const size = await loadPictureSize(placement.src)
  const placed = placeLayers(layers)
  const laid = placed.laidOut(layer)
  const frame = getLayerContentFrame(laid, design)
  const toPixel = (point: Point) => {
    const at = inHolder(laid, placed, point)
    return at && framePointToImagePixel(canvasToLayerContentPoint(frame, null, at.x, at.y), size, placement)
  }
  const [origin, right, below] = [toPixel({ x: 0, y: 0 }), toPixel({ x: 1, y: 0 }), toPixel({ x: 0, y: 1 })]
  if (frame.distort || !origin || !right || !below) return { ...size, canvasPointToImagePixel: toPixel }
  // Worked out once: a selection asks for each of the slide's millions of pixels.
  const { x, y } = origin
  const matrix: Matrix = [right.x - x, right.y - y, below.x - x, below.y - y, x, y]
  return { ...size, canvasPointToImagePixel: (point) => applyMatrix(matrix, point) }
}

export interface Ground {
  layer: Layer
  layers: readonly Layer[]
  design: Size
}

/** In the pixels of the layer's picture; null for a layer without one. */
export async function rasterizeSelectionInImage(
  { ops, raster, ...edge }: PixelSelection,
  { layer, layers, design }: Ground,
): Promise<Coverage | null> {
  const picture = await pictureOf({ layer, layers, design })
  if (!picture) return null
  const coverage = empty(picture)
  if (raster?.alpha.length === coverage.alpha.length) coverage.alpha.set(raster.alpha)
  for (const { mode, shape } of ops)
    combinePolygon(
      coverage,
      outlineOf(shape).flatMap((point) => picture.canvasPointToImagePixel(point) ?? []),
      mode,
    )
  return applyExpandAndFeather(coverage, edge)
}

/** In pixels of the slide. */
export async function rasterizeSelectionOnCanvas(
  { ops, raster, ...edge }: PixelSelection,
  { layer, layers, design }: Ground,
): Promise<Coverage> {
  const coverage = empty(design)
  const picture = raster && (await pictureOf({ layer, layers, design }))
  // Each pixel of the slide asks the picture: the other way round, an enlarged one would leave holes.
  if (raster && picture)
    for (let index = 0; index < coverage.alpha.length; index++) {
      const at = picture.canvasPointToImagePixel({
        x: (index % coverage.width) + 0.5,
        y: Math.floor(index / coverage.width) + 0.5,
      })
      const [x, y] = at ? [Math.floor(at.x), Math.floor(at.y)] : [-1, -1]
      if (x >= 0 && y >= 0 && x < raster.width && y < raster.height)
        coverage.alpha[index] = raster.alpha[y * raster.width + x]!
    }
  for (const { mode, shape } of ops) combinePolygon(coverage, outlineOf(shape), mode)
  return applyExpandAndFeather(coverage, edge)
}
