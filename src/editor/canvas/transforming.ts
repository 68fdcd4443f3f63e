import type { Point } from '../../fills/fill.ts'
import { resizeRectByHandle, scaleRectsByHandle, type Handle } from '../../geometry/handles.ts'
import { applyMatrix, combineMatrices, layerBox, layerPivot, type Matrix, type Rect } from '../../geometry/transform.ts'
import { findImageBearingSlot } from '../../layers/imagePlacement.ts'
import type { Layer } from '../../layers/layer.ts'
import { scaleCrop } from '../../layers/scaleContent.ts'
import type { OverlayPatch } from './dragOverlay.ts'

const turnBy = (degrees: number): Matrix => {
  const angle = (degrees * Math.PI) / 180
  return [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), 0, 0]
}
const turnAbout = (centre: Point, degrees: number): Matrix =>
  combineMatrices(
    [1, 0, 0, 1, centre.x, centre.y],
    combineMatrices(turnBy(degrees), [1, 0, 0, 1, -centre.x, -centre.y]),
  )

/** A corner drag that keeps the box's proportions: the side that was dragged further leads. */
function proportional({ width, height }: Rect, handle: Handle, dx: number, dy: number): Point {
  if (handle.length < 2 || !width || !height) return { x: dx, y: dy }
  const [signX, signY] = [handle.includes('w') ? -1 : 1, handle.includes('n') ? -1 : 1]
  const [growX, growY] = [(signX * dx) / width, (signY * dy) / height]
  const grow = Math.abs(growX) > Math.abs(growY) ? growX : growY
  return { x: signX * grow * width, y: signY * grow * height }
}

/** Pictures keep their proportions at the corners unless the key is held, everything else only while it is. */
const keepsProportions = (layer: Layer, isKeyHeld: boolean) => isKeyHeld !== (findImageBearingSlot(layer) !== null)

/** Without the traces of binary fractions, which would show in fields and files. */
const tidy = (value: number) => Math.round(value * 1000) / 1000

const whole = ({ x, y, width, height }: Rect): Rect => {
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, width: Math.round(x + width) - left, height: Math.round(y + height) - top }
}

/** What belongs to the content of the box and grows with it. */
function contentPatch(layer: Layer, sx: number, sy: number): OverlayPatch {
  return { imageFillScale: { sx, sy }, ...scaleCrop(layer, sx, sy) }
}

/**
 * A layer after one of its handles went by (dx, dy) in the space of its holder. The opposite side stays where it is,
 * also when the layer is turned.
 */
export function resizeLayer(
  layer: Layer,
  handle: Handle,
  dx: number,
  dy: number,
  options: { isKeyHeld: boolean },
): OverlayPatch {
  const turn = turnBy(layer.rotation || 0)
  const box = layerBox(layer)
  const { inBox, onCanvas } = layerPivot(layer)
  const own = applyMatrix(turnBy(-(layer.rotation || 0)), { x: dx, y: dy })
  const [scaleX, scaleY] = [Math.abs(layer.scaleX ?? 1) || 1, Math.abs(layer.scaleY ?? 1) || 1]
  const drag = { x: own.x / scaleX, y: own.y / scaleY }
  const { x, y } = keepsProportions(layer, options.isKeyHeld) ? proportional(box, handle, drag.x, drag.y) : drag
  const resized = resizeRectByHandle(box, handle, x, y)
  const next = layer.rotation ? resized : whole(resized)
  const [sx, sy] = [next.width / (box.width || 1), next.height / (box.height || 1)]
  const pivot = { x: inBox.x * sx, y: inBox.y * sy }
  const shift = {
    x: (next.x - box.x + pivot.x - inBox.x) * scaleX,
    y: (next.y - box.y + pivot.y - inBox.y) * scaleY,
  }
  const moved = applyMatrix(turn, shift)
  const at = { x: onCanvas.x + moved.x, y: onCanvas.y + moved.y }
  const place = layer.pivotOverride
    ? { x: tidy(at.x), y: tidy(at.y), pivotOverride: pivot }
    : { x: tidy(at.x - pivot.x), y: tidy(at.y - pivot.y) }
  const resize = layer.text?.resize ?? 'fixed'
  const isStillRight = resize === 'fixed' || (resize === 'auto-height' && (handle === 'e' || handle === 'w'))
  return {
    ...place,
    width: next.width,
    height: next.height,
    ...contentPatch(layer, sx, sy),
    // Else the text would take its own size again as soon as it is let go.
    ...(!isStillRight && { textParams: { resize: 'fixed' } }),
  }
}

/** The members of a group after a handle of the box around them went by (dx, dy) on the slide. */
export function resizeMembers(
  around: Rect,
  members: readonly Layer[],
  handle: Handle,
  dx: number,
  dy: number,
  options: { isKeyHeld: boolean },
): Map<string, OverlayPatch> {
  const drag = options.isKeyHeld ? proportional(around, handle, dx, dy) : { x: dx, y: dy }
  const items = members.map((layer) => ({ layer, rect: layerBox(layer) }))
  const scaled = scaleRectsByHandle(around, items, handle, drag.x, drag.y)
  return new Map(
    scaled.map(({ layer, rect }): [string, OverlayPatch] => {
      const [sx, sy] = [rect.width / (layer.width || 1), rect.height / (layer.height || 1)]
      const pivot = layer.pivotOverride && { x: layer.pivotOverride.x * sx, y: layer.pivotOverride.y * sy }
      const place = { x: rect.x + (pivot?.x ?? 0), y: rect.y + (pivot?.y ?? 0) }
      const patch = { ...place, width: rect.width, height: rect.height, ...contentPatch(layer, sx, sy) }
      const font = layer.type === 'text' && { textFontScale: Math.min(sx, sy) }
      return [layer.id, { ...patch, ...(pivot && { pivotOverride: pivot }), ...font }]
    }),
  )
}

const upTo180 = (degrees: number) => ((((degrees + 180) % 360) + 360) % 360) - 180

/** Layers turned about a point of their holder. */
export function turnLayers(layers: readonly Layer[], centre: Point, degrees: number): Map<string, OverlayPatch> {
  const matrix = turnAbout(centre, degrees)
  return new Map(
    layers.map((layer): [string, OverlayPatch] => {
      const { onCanvas } = layerPivot(layer)
      const to = applyMatrix(matrix, onCanvas)
      const rotation = Math.round(upTo180((layer.rotation || 0) + degrees) * 10) / 10
      return [layer.id, { x: tidy(layer.x + to.x - onCanvas.x), y: tidy(layer.y + to.y - onCanvas.y), rotation }]
    }),
  )
}
