import { createFill } from '../../fills/createFill.ts'
import { isPaintFill, type Fill, type Stroke } from '../../fills/fill.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { storedFills } from '../../renderer/layers/storedFills.ts'
import { generateUuid } from '../../services/projectFolder/model/ids.ts'
import { buildStrokesPatch, createStroke, getLayerStrokes } from './strokes/strokeEdits.ts'

/** The paint that a person means by "the colour": of several colours the one on top, else what lies there instead. */
function mainFill(fills: readonly Fill[]): Fill | undefined {
  const paints = fills.filter((fill) => isPaintFill(fill) && fill.visible !== false)
  return paints.findLast((fill) => fill.type === 'color') ?? paints.at(-1)
}

const recordOf = (layer: Layer) =>
  layer.type === 'shape' ? layer.shape : layer.type === 'vector' ? layer.vector : undefined
/** The paint of a layer, bottom first; of older files, the one kept in fields of its own. */
export const fillsOf = (layer: Layer): Fill[] => {
  const record = recordOf(layer)
  return record ? storedFills(record) : getLayerFills(layer)
}

/** "transparent" where nothing fills the layer, null where something other than a colour does. */
export function getLayerColor(layer: Layer): string | null {
  const fill = mainFill(fillsOf(layer))
  if (!fill) return 'transparent'
  return fill.type === 'color' ? (fill.color ?? '#ffffff') : null
}

/** A colour chosen by hand no longer follows the swatch that it came from. */
export function recolored({ colorRef: _chosenBefore, ...fill }: Fill, color: string): Fill {
  return { ...fill, type: 'color', color }
}

export function withLayerColor(layer: Layer, color: string): Partial<Layer> {
  const fills = fillsOf(layer)
  const main = mainFill(fills)
  const next = main
    ? fills.map((fill) => (fill === main ? recolored(fill, color) : fill))
    : [createFill('color', { color }), ...fills]
  const patch = withLayerFills(layer, next)
  // The single fill of older files would otherwise show the old colour to whoever still reads it.
  if (patch.shape?.fill) return { shape: { ...patch.shape, fillType: 'color', fill: color } }
  return patch.vector?.fill ? { vector: { ...patch.vector, fillType: 'color', fill: color } } : patch
}

/** The line around a layer, or the one that it consists of. */
export const getLayerLine = (layer: Layer): Stroke | null =>
  getLayerStrokes(layer).find(({ enabled }) => enabled) ?? null

export function withLayerLine(layer: Layer, change: { color?: string; width?: number }): Partial<Layer> {
  const line = getLayerLine(layer)
  const strokes = getLayerStrokes(layer).map((stroke) => {
    if (stroke.id !== line?.id) return stroke
    const { color, width = stroke.width } = change
    return { ...stroke, width, ...(color && { paint: recolored(stroke.paint, color) }) }
  })
  return buildStrokesPatch(layer, strokes)
}

function withPaintAsFill(fills: Fill[], found: Fill | undefined, paint: Fill | undefined): Fill[] {
  if (!paint) return fills.map((fill) => (fill === found ? { ...fill, visible: false } : fill))
  const { id = generateUuid(), opacity = paint.opacity ?? 1, blendMode = 'normal' } = found ?? {}
  const fill = { ...paint, id, opacity, blendMode, visible: true }
  return found ? fills.with(fills.indexOf(found), fill) : [...fills, fill]
}

/** Exchanges the paint of the first fill and the first stroke. Null where there is neither. */
export function swapFillAndStroke(layer: Layer): Partial<Layer> | null {
  const fills = fillsOf(layer)
  const found = fills.find(({ type, visible }) => visible !== false && (type === 'color' || type === 'gradient'))
  const [first, ...others] = getLayerStrokes(layer)
  if (!found && !first) return null
  const paint = found && { ...found, id: generateUuid(), visible: true }
  const stroke = first ? { ...first, paint: paint ?? first.paint, enabled: !!paint } : createStroke(paint!)
  const filled = withLayerFills(layer, withPaintAsFill(fills, found, first?.paint))
  return { ...filled, ...buildStrokesPatch({ ...layer, ...filled }, [stroke, ...others]) }
}
