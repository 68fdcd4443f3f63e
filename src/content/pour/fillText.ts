import { createFill } from '../../fills/createFill.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { followLinkedWords } from '../../layers/textBinding.ts'
import type { Size } from '../../layers/mask.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { TextFlow } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { chunkHighlightTextToBox, flowTextIntoSlots, type FlowSpec } from './flowText.ts'
import { hasPlate, quietestText, withRoomForText } from './makeRoom.ts'
import {
  applyPourItemToLayer,
  bindingOf,
  fitTextAfterFill,
  isLiveBound,
  refersToVariables,
  withWords,
  type DataBinding,
  type PourItem,
} from './pourItem.ts'
import { areRolesCompatible, normalizeRoleId, roleFamilyOf, roleOfLayer } from './roles.ts'
import { spreadItems } from './spreadItems.ts'
import { textFitsBox } from './textFit.ts'
import { describeTextSlot, inReadingOrder, type Measurer, type TextEngine } from './textSlots.ts'

export interface FillableVariant {
  layers: Layer[]
  canvasSize?: Size
  languageCode?: string
}
export interface FillOptions {
  engine: TextEngine
  textFlows?: readonly TextFlow[] | undefined
  /** Words without a box are left out, unless the variant has no box at all. */
  noAutoCreate?: boolean | undefined
  /** "targeted" empties only the unfilled boxes of `targetedRoles`. */
  clearUnfilled?: string | boolean | undefined
  targetedRoles?: ReadonlySet<string> | undefined
}

const note = (message: string) => console.log(`[themes:merge] ${message}`)
const areaOf = ({ width, height }: Layer) => width * height
/** From the clock, so that the boxes of two sessions don't share an id. */
let boxNumber = Date.now()

/** Boxes of an item's own role are handed out first: a near match must not take the box that a later item is made for. */
function assignBoxes(items: readonly PourItem[], boxes: readonly Layer[]): Map<PourItem, Layer> {
  const assigned = new Map<PourItem, Layer>()
  const free = new Set(boxes)
  const passes: ((box: Layer, item: PourItem) => boolean)[] = [
    (box, item) => box.id === item.targetLayerId,
    (box, item) => !item.targetLayerId && roleOfLayer(box) === normalizeRoleId(item.role) && roleOfLayer(box) !== '',
    (box, item) => !item.targetLayerId && !isLiveBound(box) && areRolesCompatible(roleOfLayer(box), item.role),
    (box, item) => !item.targetLayerId && !isLiveBound(box) && !roleOfLayer(box),
  ]
  for (const matches of passes)
    for (const item of items) {
      const found = assigned.has(item) ? [] : [...free].filter((box) => matches(box, item))
      const box = found.find((one) => !isLiveBound(one)) ?? found[0]
      if (box && free.delete(box)) assigned.set(item, box)
    }
  const first = items[0]!
  const [largest] = [...free].filter((box) => !isLiveBound(box)).sort((a, b) => areaOf(b) - areaOf(a))
  if (!largest || assigned.has(first) || first.targetLayerId) return assigned
  note(
    `relaxed fallback — role "${first.role}" placed in differently-roled text box "${largest.id}" rather than leaving the slide blank`,
  )
  return assigned.set(first, largest)
}

function plainBox({ role }: PourItem, canvas: Size | undefined): Layer {
  const [width, height] = canvas ? [Math.round(canvas.width * 0.8), Math.round(canvas.height * 0.4)] : [1536, 320]
  const [x, y] = canvas
    ? [Math.round((canvas.width - width) / 2), Math.round((canvas.height - height) / 2)]
    : [192, 380]
  const spec = { name: 'Text', roleId: role, x, y, width, height, zIndex: 1000, content: '', fontSize: 64 }
  return { ...createDefaultTextLayer(spec), id: `auto-plain-${++boxNumber}` }
}

const sideBoxHeight = 80
/** In the look of the main text: below all that is written where there is room, else above it. */
function sideBox({ role }: PourItem, anchor: Layer, written: readonly Layer[], canvasHeight = 1080): Layer {
  const below = Math.max(...[anchor, ...written].map(({ y, height }) => y + height))
  const above = Math.min(...[anchor, ...written].map(({ y }) => y)) - sideBoxHeight
  const lowest = canvasHeight - sideBoxHeight
  const { fontFamily, fontSize, align = 'center', fills } = anchor.text!
  const glyphFills = fills?.filter(({ scope = 'glyph' }) => scope === 'glyph')
  const box = createDefaultTextLayer({
    name: role === 'reference' ? 'Reference' : 'Attribution',
    roleId: role,
    x: anchor.x,
    y: below <= lowest || above < 0 ? Math.min(below, lowest) : above,
    width: anchor.width,
    height: sideBoxHeight,
    zIndex: nextZIndex([anchor, ...written]),
    content: '',
    fontSize: Math.max(18, Math.round((fontSize || 48) * 0.5)),
    align,
  })
  const paint = glyphFills?.length ? structuredClone(glyphFills) : [createFill('color', { color: '#ffffff' })]
  const text = { ...box.text!, fontFamily, fills: paint, textFit: 'scale-down' }
  return { ...box, id: `auto-${role}-${++boxNumber}`, text }
}

function makeBox(item: PourItem, written: readonly Layer[], canvas: Size | undefined): Layer {
  const [anchor] = written
  if (!item.autoCreateIfMissing)
    note(
      anchor
        ? `no matching or compatible text box for role "${item.role}" — auto-created a box instead of dropping the content`
        : `no text box available for role "${item.role}" — created a default text layer so the slide is not blank`,
    )
  return anchor ? sideBox(item, anchor, written, canvas?.height) : plainBox(item, canvas)
}

/** The variant with the items in its boxes. Boxes that get nothing are emptied; words that find no box get a new one. */
export function fillTextIntoLayers<V extends FillableVariant>(
  variant: V,
  given: readonly PourItem[],
  options: FillOptions,
): V {
  if (!given.length) return variant
  const { textFlows, clearUnfilled, targetedRoles } = options
  const { languageCode: language, canvasSize } = variant
  const engine: TextEngine = { ...options.engine, fit: (layer) => options.engine.fit(layer, language) }
  const boxes = variant.layers.filter((layer) => layer.type === 'text' && layer.text)
  const isOnlyChrome = boxes.length > 0 && boxes.every(isLiveBound)
  const canvasHeight = canvasSize?.height ?? 1080
  const items = spreadItems(given, boxes, { measure: engine.measure, language, textFlows, canvasHeight })
  const assigned = isOnlyChrome ? new Map<PourItem, Layer>() : assignBoxes(items, boxes)
  const filled = new Map(Array.from(assigned, ([item, box]) => [box, applyPourItemToLayer(box, item, engine)]))
  const written = items.flatMap((item) => filled.get(assigned.get(item)!) ?? [])
  const added: Layer[] = []
  for (const item of items.filter((one) => !assigned.has(one) && !one.targetLayerId)) {
    if (isOnlyChrome)
      note(`template has only live-bound chrome — leaving role "${item.role}" unplaced rather than inventing a box`)
    else if (options.noAutoCreate && boxes.length)
      note(`stage layout has no slot for role "${item.role || 'unroled'}" — dropped rather than drawn over the card`)
    else added.push(applyPourItemToLayer(makeBox(item, [...written, ...added], canvasSize), item, engine))
  }
  const isEmptied = (layer: Layer) =>
    boxes.includes(layer) &&
    !isLiveBound(layer) &&
    (clearUnfilled !== 'targeted' || targetedRoles?.has(roleOfLayer(layer)))
  const layers = variant.layers.map(
    (layer) => filled.get(layer) ?? (isEmptied(layer) ? withWords(layer, { content: '' }) : layer),
  )
  const complete = added.reduce((all, box) => withAddedBox(all, box, canvasSize, engine), layers)
  return { ...variant, layers: followLinkedWords(complete) }
}

/** Where a button ends the slide, a further text would lie against it: it goes above, in the look of the small texts. */
function withAddedBox(layers: Layer[], box: Layer, canvas: Size | undefined, engine: TextEngine): Layer[] {
  const quiet = quietestText(layers)
  if (!canvas || !quiet || !layers.some((layer) => layer.text?.content && hasPlate(layer))) return [...layers, box]
  const { fontFamily, fontSize, fontWeight = 400, lineHeight = 1.3, align = 'center', fills = [] } = quiet.text!
  const { fittedFontSize: _fitted, ...words } = box.text!
  const text = { ...words, fontFamily, fontSize, fontWeight, lineHeight, align, fills: structuredClone(fills) }
  const placed = withRoomForText(layers, { ...box, text }, canvas)
  return placed.with(-1, fitTextAfterFill(placed.at(-1)!, engine))
}

/**
 * The same words into every variant. An item that names a box of the primary variant finds, in a variant without that
 * box, one of the same role. A variant that doesn't change stays the same object.
 */
export function substituteAssignmentsIntoAllVariants<V extends FillableVariant>(
  variants: Readonly<Record<string, V>>,
  primaryKey: string,
  items: readonly PourItem[],
  options: FillOptions,
): Record<string, V> {
  const entries = Object.entries(variants).map(([key, variant]) => {
    const own = items.map((item) => {
      const { targetLayerId, ...untargeted } = item
      if (!targetLayerId || variant.layers.some(({ id }) => id === targetLayerId)) return item
      const target = variants[primaryKey]?.layers.find(({ id }) => id === targetLayerId)
      return target ? { ...untargeted, role: roleOfLayer(target) || item.role } : item
    })
    const filled = fillTextIntoLayers(variant, own, options)
    return [key, jsonValuesEqual(filled.layers, variant.layers) ? variant : filled] as const
  })
  return Object.fromEntries(entries)
}

/** Running text in pieces of which none is taller than the layer. */
export function splitTextToFitLayer(text: string, layer: Layer, measure: Measurer, role = 'body'): string[] {
  const words = text.replace(/\s+/g, ' ').trim()
  return words ? chunkHighlightTextToBox(words, describeTextSlot(layer, role), role, measure) : []
}
/** Whole lines of a list, as many as fit with their bullets; at least one each time. */
export function splitLinesToFitLayer(text: string, layer: Layer, measure: Measurer, role = 'body'): string[] {
  const slot = describeTextSlot(layer, role)
  const { bulletChar = '•' } = (layer.text?.['listStyle'] ?? {}) as { bulletChar?: string }
  const fits = (lines: string[]) =>
    textFitsBox(
      lines.map((line) => (line.trim() ? `${bulletChar} ${line}` : line)).join('\n'),
      slot,
      slot.fontSize,
      measure,
    )
  const groups: string[][] = []
  for (const line of text.trim() ? text.split('\n') : [])
    if (groups.length && fits([...groups.at(-1)!, line])) groups.at(-1)!.push(line)
    else groups.push([line])
  return groups.map((lines) => lines.join('\n'))
}

/** Bound texts with their values in them. One that shares its role with other boxes flows over all of them. */
export function reflowBoundText<V extends FillableVariant>(
  variant: V,
  resolve: (content: string, binding: DataBinding | undefined) => string | null | undefined,
  options: { engine: TextEngine; forceShrinkToFloor?: boolean },
): V {
  const { engine, forceShrinkToFloor = true } = options
  const written = new Map<Layer, Layer>()
  for (const layer of variant.layers) {
    const content = layer.text && resolveTextContent(layer.text.content)
    if (content === undefined || written.has(layer) || !(refersToVariables(content) || bindingOf(layer)?.enabled))
      continue
    const text = resolve(content, bindingOf(layer)) ?? ''
    const role = roleFamilyOf(roleOfLayer(layer))
    const boxes =
      role === 'other'
        ? [layer]
        : variant.layers.filter((box) => box.text && !written.has(box) && roleFamilyOf(roleOfLayer(box)) === role)
    const slots = inReadingOrder(boxes.map((box) => describeTextSlot(box, role, variant.languageCode)))
    const flow: FlowSpec = {
      id: `flow-${role}`,
      role,
      members: slots.map(({ slotKey }) => slotKey),
      overflow: 'shrink',
      breakAt: 'word',
      split: 'capacity',
    }
    const shares =
      boxes.length > 1
        ? flowTextIntoSlots({ text, locale: variant.languageCode ?? 'en' }, flow, slots, engine.measure, {
            forceShrinkToFloor,
          }).perBox
        : null
    for (const box of boxes) {
      const own = shares ? shares[describeTextSlot(box, role).slotKey]! : text
      written.set(box, fitTextAfterFill({ ...box, text: { ...box.text!, content: own } }, engine))
    }
  }
  const layers = variant.layers.map((layer) => written.get(layer) ?? layer)
  return jsonValuesEqual(layers, variant.layers) ? variant : { ...variant, layers }
}
