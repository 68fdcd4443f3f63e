import { generateUuid } from '../../services/projectFolder/model/ids.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import type { TextValue } from '../../text/textValue.ts'
import type { Layer, TextRecord } from '../layer.ts'
import type { Size } from '../mask.ts'
import { normalizeTextRole, textRoleFamily, textRolesOf } from './textRoles.ts'

/** What of a text is its words; the rest is how the box looks. */
const wordFields = [
  'structuredText',
  'dataBinding',
  'songLines',
  'sectionId',
  'sectionName',
  'listStyle',
  'direction',
] as const
/** A text with the role that decides which box it goes into. */
interface Words {
  layer: Layer
  role: string
}
export interface PourOptions {
  designRole?: string | undefined
  canvas: Size
  /** Makes a text fit its box. */
  fitText: (layer: Layer) => Layer
}

const largestFirst = (a: Layer, b: Layer) => (b.text?.fontSize ?? 0) - (a.text?.fontSize ?? 0)
const areaOf = ({ width, height }: Layer) => width * height

const hasLetters = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' : !!value && Object.values(value).some(hasLetters)
/** Words in any language count, and so does whatever fills the text from outside. */
export function hasWords(layer: Layer): boolean {
  const { text } = layer
  if (!text) return false
  if (text['dataBinding'] || text['songLines']) return true
  return hasLetters(text.content) || hasLetters(text.structuredText?.content)
}

const headingLetters = 80
const isLong = ({ text }: Layer) => resolveTextContent(text?.content).length > headingLetters

/** Texts without a role take those that their size suggests: on a title slide the largest is the title. */
function withRoles(texts: readonly Layer[], designRole = 'generic'): Words[] {
  const known = new Map(texts.map((layer) => [layer.id, normalizeTextRole(layer.role ?? layer.inferredRole)]))
  const taken = new Set(known.values())
  const free = textRolesOf(designRole).filter((role) => role && !taken.has(role)) as string[]
  const unnamed = texts.filter((layer) => !known.get(layer.id)).toSorted(largestFirst)
  for (const layer of unnamed) {
    if (free[0] === 'heading' && isLong(layer)) free.shift()
    known.set(layer.id, free.shift() ?? 'body')
  }
  return texts.map((layer) => ({ layer, role: known.get(layer.id)! }))
}

const sameWords = (a: Words, b: Words) =>
  a.role === b.role &&
  hasLetters(a.layer.text!.content) &&
  JSON.stringify(a.layer.text!.content) === JSON.stringify(b.layer.text!.content)
const lieOnEachOther = (a: Layer, b: Layer) =>
  Math.abs(a.x - b.x) <= a.width / 4 && Math.abs(a.y - b.y) <= Math.max(a.height, b.height) / 4

/** Some designs stack a text on itself for its shadow or outline: the words are there once. */
const withoutStacked = (words: readonly Words[]): Words[] =>
  words.filter(
    (one, at) => !words.slice(0, at).some((other) => sameWords(one, other) && lieOnEachOther(one.layer, other.layer)),
  )

function fillBox(box: Layer, source: Layer): Layer {
  const { content } = source.text!
  const text: TextRecord = { ...box.text!, content }
  for (const field of wordFields) {
    if (source.text![field] === undefined) delete text[field]
    else text[field] = structuredClone(source.text![field]) as never
  }
  return { ...box, text, ...(source.textBuild && { textBuild: source.textBuild }) }
}
function emptyBox(box: Layer): Layer {
  const { structuredText: _styled, dataBinding: _bound, songLines: _lines, ...text } = box.text!
  return { ...box, text: { ...text, content: '' } as TextRecord }
}

/** Null for texts in several languages or filled from outside: those can't become one. */
function joinTexts(first: TextRecord, second: TextRecord): TextValue | null {
  const isPlain = (text: TextRecord) =>
    typeof text.content === 'string' && !text['dataBinding'] && !text['songLines'] && !text['sectionId']
  return isPlain(first) && isPlain(second)
    ? `${resolveTextContent(first.content)}\n${resolveTextContent(second.content)}`
    : null
}

type Boxes = Map<string, { box: Layer; words: Words | null }>
function findBox(boxes: Boxes, { role }: Words, isFirst: boolean): Layer | undefined {
  const free = [...boxes.values()].filter((one) => !one.words).map((one) => one.box)
  const roleOf = (box: Layer) => normalizeTextRole(box.role ?? box.inferredRole)
  return (
    free.find((box) => roleOf(box) === role) ??
    free.find((box) => textRoleFamily(roleOf(box)) === textRoleFamily(role)) ??
    free.find((box) => !roleOf(box)) ??
    // Rather in another box than a slide without its words.
    (isFirst ? free.toSorted((a, b) => areaOf(b) - areaOf(a))[0] : undefined)
  )
}

/** Words that no box is left for: below those of the same kind, else in a box of their own under the first one. */
function placeRest(filled: Map<string, Layer>, boxes: Boxes, rest: readonly Words[], canvas: Size): Layer[] {
  const added: Layer[] = []
  for (const words of rest) {
    const family = textRoleFamily(words.role)
    const known = [...boxes.values()].findLast((one) => one.words && textRoleFamily(one.words.role) === family)
    const box = known && filled.get(known.box.id)!
    const joined = box && joinTexts(box.text!, words.layer.text!)
    if (joined) {
      const { structuredText: _styled, ...text } = box.text!
      filled.set(box.id, { ...box, text: { ...text, content: joined } as TextRecord })
      continue
    }
    const anchor = added.at(-1) ?? [...filled.values()].find((one) => hasWords(one))
    added.push(anchor ? sideBox(words, anchor, canvas) : structuredClone(words.layer))
  }
  return added
}
function sideBox({ layer, role }: Words, anchor: Layer, canvas: Size): Layer {
  const height = Math.min(80, canvas.height)
  const fontSize = Math.max(18, Math.round((anchor.text!.fontSize || 48) / 2))
  const { fittedFontSize: _fitted, ...look } = anchor.text!
  const box: Layer = {
    ...structuredClone(anchor),
    id: generateUuid(),
    name: layer.name,
    role,
    y: Math.min(anchor.y + anchor.height, canvas.height - height),
    height,
    text: { ...structuredClone(look), fontSize, fontWeight: 400, textFit: 'scale-down' } as TextRecord,
  }
  delete box.templateProvenance
  return fillBox(box, layer)
}

/** It shows a clock, a name or another live value, and goes on doing so. */
const isLive = ({ text }: Layer) => {
  const { content } = text!
  const binding = text!['dataBinding'] as { enabled?: boolean } | undefined
  return binding?.enabled === true || (typeof content === 'object' && ('binding' in content || 'variable' in content))
}

/** The template's layers with the slide's words in their boxes. No words are left out. */
export function pourWords(template: readonly Layer[], texts: readonly Layer[], options: PourOptions): Layer[] {
  const boxes: Boxes = new Map(
    template
      .filter((layer) => layer.text && !isLive(layer))
      .map((box) => [box.id, { box, words: null as Words | null }]),
  )
  const rest: Words[] = []
  const all = withoutStacked(withRoles(texts.filter(hasWords), options.designRole))
  all.forEach((words, at) => {
    const box = findBox(boxes, words, at === 0)
    if (box) boxes.set(box.id, { box, words })
    else rest.push(words)
  })
  const filled = new Map(
    [...boxes.values()].map(({ box, words }) => [box.id, words ? fillBox(box, words.layer) : emptyBox(box)] as const),
  )
  const added = placeRest(filled, boxes, rest, options.canvas)
  const fit = (layer: Layer) => (hasWords(layer) ? options.fitText(layer) : layer)
  return [...template.map((layer) => fit(filled.get(layer.id) ?? layer)), ...added.map(fit)]
}
