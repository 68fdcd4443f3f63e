import { createFill, createStroke } from '../../../fills/createFill.ts'
import type { Fill, Stroke } from '../../../fills/fill.ts'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import type { Layer } from '../../../layers/layer.ts'
import { getShapeStrokes, getVectorStrokes } from '../../../renderer/geometry/strokeSpec.ts'
import { getTextStrokes } from '../../../renderer/text/textStrokes.ts'
import { generateUuid } from '../../../model/ids.ts'

const holders = ['shape', 'vector', 'text', 'group', 'frame'] as const
const holderOf = ({ type }: Layer) => holders.find((name) => name === type)
export const canHaveStrokes = (layer: Layer): boolean => holderOf(layer) !== undefined
const recordOf = (layer: Layer) => layer[holderOf(layer) ?? 'shape']

/** What is drawn: the single stroke that older records keep in fields of their own is in the list, too. */
export function getLayerStrokes(layer: Layer): Stroke[] {
  if (layer.type === 'shape') return getShapeStrokes(layer)
  if (layer.type === 'vector') return getVectorStrokes(layer)
  return layer.type === 'text' ? getTextStrokes(layer) : (recordOf(layer)?.strokes ?? [])
}

const inRecord = (layer: Layer, fields: object): Partial<Layer> => ({
  [holderOf(layer) ?? 'shape']: { ...recordOf(layer), ...fields },
})

export const stackingOf = (layer: Layer): string => recordOf(layer)?.strokeStacking ?? 'concentric'
export const withStacking = (layer: Layer, strokeStacking: string) => inRecord(layer, { strokeStacking })

/** The older single stroke is turned off, or it would come back when the last of the list is deleted. */
export function buildStrokesPatch(layer: Layer, strokes: Stroke[]): Partial<Layer> {
  const { type, vector, effects } = layer
  if (type === 'vector' && vector) {
    const { stroke: _color, strokeWidth: _width, strokeOpacity: _opacity, strokeDashArray: _dash, ...kept } = vector
    return { vector: { ...kept, strokes, strokeEnabled: false } }
  }
  if (type === 'shape') return inRecord(layer, { strokes, strokeEnabled: false })
  const hasOlder = type === 'text' && effects?.strokeEnabled
  return { ...inRecord(layer, { strokes }), ...(hasOlder && { effects: { ...effects, strokeEnabled: false } }) }
}

const laterStrokeOffset = 8

/** Of a text: the strokes of its letters, or those of the box and the lines behind them. */
export type ScopeFilter = 'glyph' | 'box'
export const isInScope = ({ scope = 'glyph' }: Stroke, filter?: ScopeFilter): boolean =>
  !filter || (scope === 'glyph') === (filter === 'glyph')

/** The stroke that "Stroke" adds to the layer's list. */
export function nextStroke(layer: Layer, ofText: Partial<Stroke> = {}): Stroke {
  const painted = (color: string, fields?: Partial<Stroke>) => createStroke(createFill('color', { color }), fields)
  if (layer.type === 'text') return painted('#000000', ofText)
  if (layer.type === 'vector') return painted('#000000', { cap: 'round', join: 'round' })
  return painted('#333333', { cap: 'round', offset: getLayerStrokes(layer).length ? laterStrokeOffset : 0 })
}

interface GlyphStrokeChange {
  enabled?: boolean
  width?: number
  color?: string
  colorRef?: SwatchRef
}
/** The strokes of a text after a change of the one around its letters, which is made where there is none. */
export function setTextGlyphStroke(layer: Layer, { color, colorRef, ...fields }: GlyphStrokeChange): Stroke[] {
  const strokes = getTextStrokes(layer)
  const at = strokes.findIndex((stroke) => isInScope(stroke, 'glyph'))
  const { colorRef: _before, ...paint } = strokes[at]?.paint ?? createFill('color', { color: '#000000' })
  const painted = { ...paint, type: 'color', ...(color && { color }), ...(colorRef && { colorRef }) } as Fill
  if (at < 0) return [...strokes, createStroke(painted, fields)]
  return strokes.with(at, { ...strokes[at]!, ...fields, ...(color && { paint: painted }) })
}

export const duplicatedStroke = (strokes: readonly Stroke[], at: number): Stroke[] =>
  strokes.toSpliced(at + 1, 0, { ...structuredClone(strokes[at]!), id: generateUuid() })

export const movedStroke = (strokes: readonly Stroke[], from: number, to: number): Stroke[] =>
  strokes.toSpliced(from, 1).toSpliced(to, 0, strokes[from]!)

export const edges = ['top', 'right', 'bottom', 'left'] as const
export type Edge = (typeof edges)[number]
export const lacksAnEdge = (sides: Stroke['sides']): boolean => edges.some((edge) => sides?.[edge] === false)

/** With all edges on there is no record. */
export function withEdgeFlipped({ sides: before, ...stroke }: Stroke, flipped: Edge): Stroke {
  const sides = Object.fromEntries(edges.map((edge) => [edge, (before?.[edge] !== false) !== (edge === flipped)]))
  return { ...stroke, ...(lacksAnEdge(sides) && { sides }) } as Stroke
}
