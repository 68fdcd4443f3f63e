import { getRotatedBounds, layerBox } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { TextFlow } from '../../model/records.ts'
import { roleOfLayer, textBoxesOfRole } from './roles.ts'

export interface MeasuredStyle {
  fontFamily: string
  fontSize: number
  fontWeight?: number
  lineHeight: number
  letterSpacing: number
  textCase?: string
}
export interface Measured {
  /** Never less than the widest word. */
  inkWidth: number
  inkHeight: number
  lines: number
}
/** Wraps a text to a box's width. */
export type Measurer = (text: string, style: MeasuredStyle, box: { w: number; h: number }) => Measured
/** What needs fonts, handed in by whoever has them. */
export interface TextEngine {
  measure: Measurer
  /** A text layer with the size at which its words in the language fit its box, where it lets them shrink. */
  fit: (layer: Layer, language?: string) => Layer
}

/** A text layer seen as a box that words flow into. */
export interface TextSlot extends MeasuredStyle {
  slotKey: string
  role: string
  x: number
  y: number
  width: number
  height: number
  marginL: number
  marginR: number
  marginT: number
  marginB: number
  dir: 'ltr' | 'rtl'
  script?: string
}

const rightToLeftScripts = ['Arab', 'Hebr', 'Syrc', 'Thaa', 'Nkoo', 'Adlm']
function scriptOf(language: string): string | undefined {
  try {
    return new Intl.Locale(language).maximize().script
  } catch {
    return undefined
  }
}
const finite = (value: number) => (Number.isFinite(value) ? value : 0)

export function describeTextSlot(layer: Layer, role: string, language = 'en'): TextSlot {
  const { text } = layer
  const inset = (text?.['inset'] ?? {}) as Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>
  const { x, y } = getRotatedBounds(layerBox(layer), layer.rotation || 0, layer.pivotOverride)
  const fontWeight = text?.fontWeight === 'bold' ? 700 : Number(text?.fontWeight)
  const textCase = text?.['textCase']
  const script = scriptOf(language)
  const ofLanguage = rightToLeftScripts.includes(script ?? '') ? 'rtl' : 'ltr'
  return {
    slotKey: layer.id,
    role,
    x,
    y,
    width: finite(layer.width),
    height: finite(layer.height),
    marginL: inset.left ?? 0,
    marginR: inset.right ?? 0,
    marginT: inset.top ?? 0,
    marginB: inset.bottom ?? 0,
    fontSize: text?.fontSize || 16,
    lineHeight: text?.lineHeight || 1.2,
    letterSpacing: text?.letterSpacing ?? 0,
    fontFamily: typeof text?.fontFamily === 'string' ? text.fontFamily : 'Inter',
    ...(fontWeight > 0 && { fontWeight }),
    ...(typeof textCase === 'string' && textCase !== 'none' && { textCase }),
    dir: text?.direction === 'ltr' || text?.direction === 'rtl' ? text.direction : ofLanguage,
    ...(script && { script }),
  }
}

export const usableBox = (slot: TextSlot): { w: number; h: number } => ({
  w: Math.max(0, slot.width - slot.marginL - slot.marginR),
  h: Math.max(0, slot.height - slot.marginT - slot.marginB),
})
/** The length of line, in pixels, that the box holds at its own size. */
export function slotCapacity(slot: TextSlot): number {
  const { w, h } = usableBox(slot)
  return h > 0 ? w * Math.max(1, Math.floor(h / (slot.fontSize * slot.lineHeight))) : 0
}
export const measureInSlot = (text: string, slot: TextSlot, measure: Measurer, fontSize = slot.fontSize): Measured =>
  measure(text, { ...slot, fontSize }, usableBox(slot))

/** From top to bottom; boxes side by side in the direction of their language. */
export const inReadingOrder = (slots: readonly TextSlot[]): TextSlot[] =>
  slots.toSorted((a, b) => {
    const isSameRow = Math.abs(a.y - b.y) < Math.min(a.height, b.height) / 2
    return isSameRow ? (a.dir === 'rtl' ? b.x - a.x : a.x - b.x) : a.y - b.y
  })

/**
 * How a slide's text flows name a box: "body#1" is its second body box. Unlike a layer's id this still holds after another
 * template was put on the slide.
 */
export const flowKeyOf = (layer: Layer, layers: readonly Layer[]): string =>
  `${roleOfLayer(layer)}#${layers.filter((one) => one.type === layer.type && roleOfLayer(one) === roleOfLayer(layer)).indexOf(layer)}`
/** The boxes that the keys name, each once; a position that is gone means the last box. */
export function boxesOfFlowKeys(keys: readonly string[], boxes: readonly Layer[]): Layer[] {
  const named = keys.map((key) => {
    const position = Number.parseInt(key.split('#')[1] ?? '', 10)
    return boxes.find(({ id }) => id === key) ?? boxes[Math.max(0, Math.min(position, boxes.length - 1))]
  })
  return [...new Set(named.filter((box) => box !== undefined))]
}

/** Flows that name boxes by their layers' ids, as they hold for a slide whose layers got new ones. */
export function withFlowKeys(flows: readonly TextFlow[], variants: readonly { layers: Layer[] }[]): TextFlow[] {
  const keyOf = (key: string) => {
    const layers = variants.find((variant) => variant.layers.some(({ id }) => id === key))?.layers ?? []
    const named = layers.find(({ id }) => id === key)
    return named ? flowKeyOf(named, layers) : key
  }
  return flows.map((flow) => ({
    ...flow,
    members: flow.members.map(keyOf),
    ...(flow.excluded && { excluded: flow.excluded.map(keyOf) }),
  }))
}

/** The boxes that a person took out of the flows. */
export const boxesLeftOut = (layers: readonly Layer[], flows: readonly TextFlow[] = []): Layer[] =>
  flows.flatMap(({ role, excluded = [] }) => boxesOfFlowKeys(excluded, textBoxesOfRole(layers, role)))
