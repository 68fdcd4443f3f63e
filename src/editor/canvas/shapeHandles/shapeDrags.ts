import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import type { Layer } from '../../../layers/layer.ts'
import { dragInBox, type HandlePress } from '../handleDrag.ts'
import { handlesForShapeType } from './handleTable.ts'
import { clamp } from './shapeHandle.ts'

/** The radius of a box's corners: of a rectangle, or of the ground behind a text. Null for every other layer. */
export function cornerRadiusTarget({ type, shape, text }: Layer): { radius: number } | null {
  if (type === 'shape' && ['rect', 'rounded-rect'].includes(shape?.type ?? 'rect'))
    return { radius: shape?.cornerRadius ?? 0 }
  const hasBox = [...(text?.fills ?? []), ...(text?.strokes ?? [])].some(({ scope }) => scope === 'box')
  if (type === 'text' && text && hasBox) return { radius: text.backgroundCornerRadius ?? 0 }
  return null
}

export const pressCornerRadius: HandlePress = (input, press) =>
  dragInBox(input, press, (layer, { x, y }) => {
    const most = Math.min(layer.width, layer.height) / 2
    const radius = Math.round(clamp(Math.min(most, cornerRadiusTarget(layer)?.radius ?? 0) + (x + y) / 2, [0, most]))
    return layer.type === 'text'
      ? { textParams: { backgroundCornerRadius: radius } }
      : { shapeParams: { cornerRadius: radius } }
  })

export const pressShapeHandle: HandlePress = (input, press, id) =>
  dragInBox(input, press, ({ shape, width: w, height: h }, { x: dx, y: dy }, { altKey: alt }) => {
    const handle = handlesForShapeType(shape?.type).find((one) => one.id === id)
    return { shapeParams: { ...handle?.apply({ dx, dy, start: shape as ShapeParameters, w, h, alt }) } }
  })
