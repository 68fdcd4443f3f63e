import { createFill, createStroke } from '../../fills/createFill.ts'
import { isPaintFill, type Fill, type FillScope, type Stroke } from '../../fills/fill.ts'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { storedFills } from '../../renderer/layers/storedFills.ts'
import { generateUuid } from '../../model/ids.ts'
import { optionsOf } from '../../ui/fields/SelectField.tsx'
import { buildStrokesPatch, getLayerStrokes } from './strokes/strokeEdits.ts'

/** Of a text: it paints its box or its lines. */
export const isBehindLetters = ({ scope = 'glyph' }: Fill): boolean => scope !== 'glyph'

/** The paint that a person means by "the colour": of several colours the one on top, else what lies there instead. */
function mainFill(fills: readonly Fill[]): Fill | undefined {
  const paints = fills.filter((fill) => isPaintFill(fill) && fill.visible !== false && !isBehindLetters(fill))
  return paints.findLast((fill) => fill.type === 'color') ?? paints.at(-1)
}

export const isMedium = ({ type }: Fill): boolean => type === 'image' || type === 'video'

const recordOf = (layer: Layer) =>
  layer.type === 'shape' ? layer.shape : layer.type === 'vector' ? layer.vector : undefined
/** The paint of a layer, bottom first; of older files, the one kept in fields of its own. */
export const fillsOf = (layer: Layer): Fill[] => {
  const record = recordOf(layer)
  return record ? storedFills(record) : getLayerFills(layer)
}

/** What a fill or a stroke of a text lies on. */
export const textScopes = optionsOf<FillScope>({
  glyph: 'Letters',
  box: 'Text box',
  content: 'All the words',
  lines: 'Each line',
  'lines-uniform': 'Lines, equally wide',
  'lines-full': 'Lines, full width',
})

/** The picture of an image layer is no fill, so its stack holds only effects. */
export const hasFillStack = ({ type }: Layer): boolean => ['shape', 'vector', 'text', 'frame', 'image'].includes(type)

/** "transparent" where nothing fills the layer, null where something other than a colour does. */
export function getLayerColor(layer: Layer): string | null {
  const fill = mainFill(fillsOf(layer))
  if (!fill) return 'transparent'
  return fill.type === 'color' ? (fill.color ?? '#ffffff') : null
}

/** The swatch that the colour follows. */
export function getLayerColorRef(layer: Layer): SwatchRef | undefined {
  const fill = mainFill(fillsOf(layer))
  return fill?.type === 'color' ? fill.colorRef : undefined
}

/** A colour chosen by hand no longer follows the swatch that it came from. */
export function recolored({ colorRef: _chosenBefore, ...fill }: Fill, color: string, colorRef?: SwatchRef): Fill {
  return { ...fill, type: 'color', color, ...(colorRef && { colorRef }) }
}

export function withLayerColor(layer: Layer, color: string, colorRef?: SwatchRef): Partial<Layer> {
  const fills = fillsOf(layer)
  const main = mainFill(fills)
  // A colour goes behind a picture, which one click in a picker must not take away.
  const next =
    main && !isMedium(main)
      ? fills.map((fill) => (fill === main ? recolored(fill, color, colorRef) : fill))
      : [recolored(createFill('color'), color, colorRef), ...fills]
  const patch = withLayerFills(layer, next)
  if (next.some(isMedium)) return patch
  // The single fill of older files would otherwise show the old colour to whoever still reads it.
  if (patch.shape?.fill) return { shape: { ...patch.shape, fillType: 'color', fill: color } }
  return patch.vector?.fill ? { vector: { ...patch.vector, fillType: 'color', fill: color } } : patch
}

/** The line around a layer, or the one that it consists of. */
export const getLayerLine = (layer: Layer): Stroke | null =>
  getLayerStrokes(layer).find(({ enabled }) => enabled) ?? null

export interface LineChange {
  color?: string
  colorRef?: SwatchRef | undefined
  width?: number
}
export function withLayerLine(layer: Layer, change: LineChange): Partial<Layer> {
  const line = getLayerLine(layer)
  const strokes = getLayerStrokes(layer).map((stroke) => {
    if (stroke.id !== line?.id) return stroke
    const { color, width = stroke.width } = change
    return { ...stroke, width, ...(color && { paint: recolored(stroke.paint, color, change.colorRef) }) }
  })
  return buildStrokesPatch(layer, strokes)
}

/** The colour of a shape's main stroke, which is turned on, or made where there is none. Records no step. */
export function applyShapeStrokeColor(layerId: string, color: string, colorRef?: SwatchRef): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  if (!layer?.shape) return
  const [first, ...others] = layer.shape.strokes ?? []
  const paint = recolored(first?.paint ?? createFill('color'), color, colorRef)
  const width = layer.shape.strokeWidth || undefined
  const stroke = first ? { ...first, enabled: true, paint } : createStroke(paint, { ...(width && { width }) })
  state.updateLayer(layerId, { shape: { ...layer.shape, strokes: [stroke, ...others] } })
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
