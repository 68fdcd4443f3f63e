import type { Layer, TextRecord } from '../../layers/layer.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { isLiveBound, wordFields, type PourItem } from './pourItem.ts'
import { textRolesOf } from './roleSchemas.ts'
import { isAttributionRole, roleOfLayer } from './roles.ts'
import { splitBlockByKind } from './textKinds.ts'

/** A text with the role that decides which box it goes into. */
interface Words {
  layer: Layer
  role: string
}

const hasLetters = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' : !!value && Object.values(value).some(hasLetters)
/** Words in any language count, and so does whatever fills the text from outside. */
export function hasWords({ text }: Layer): boolean {
  if (!text) return false
  return Boolean(text['dataBinding'] || text['songLines']) || hasLetters(text.content)
}
const isPlain = ({ text }: Layer) =>
  typeof text!.content === 'string' && !text!['dataBinding'] && !text!['songLines'] && !text!['sectionId']

const headingLetters = 80
const rolesBySize: Record<string, string[]> = {
  title: ['heading', 'subheading'],
  scripture: ['body', 'reference'],
  quote: ['body', 'reference'],
  lyrics: ['body'],
  event: ['heading', 'date'],
  'call-and-response': ['call', 'response'],
}
/**
 * Texts that nobody gave a role take those that their size suggests: on a title slide the largest is the title. A guess
 * that was made of one layer alone counts only where it is a safe one.
 */
function withRoles(texts: readonly Layer[], designRole: string): Words[] {
  const isKnown = (layer: Layer) => Boolean(layer.role) || (layer.roleConfidence ?? 1) >= 0.9
  const known = new Map(texts.map((layer) => [layer, isKnown(layer) ? roleOfLayer(layer) : '']))
  const taken = new Set(known.values())
  const free = (rolesBySize[designRole] ?? ['heading', 'body']).filter((role) => !taken.has(role))
  const unnamed = texts.filter((layer) => !known.get(layer)).sort((a, b) => b.text!.fontSize - a.text!.fontSize)
  for (const layer of unnamed) {
    if (free[0] === 'heading' && resolveTextContent(layer.text!.content).length > headingLetters) free.shift()
    known.set(layer, free.shift() ?? 'body')
  }
  return texts.map((layer) => ({ layer, role: known.get(layer)! }))
}

/** Some designs stack a text on itself for its shadow or outline: the words are there once. */
function foldStackedDuplicateText(texts: readonly Layer[]): Layer[] {
  const isTwin = (a: Layer, b: Layer) =>
    a.role === b.role &&
    hasLetters(a.text!.content) &&
    JSON.stringify(a.text!.content) === JSON.stringify(b.text!.content) &&
    Math.abs(a.x - b.x) <= a.width / 4 &&
    Math.abs(a.y - b.y) <= Math.max(a.height, b.height) / 4
  return texts.filter((layer, at) => {
    if (!texts.slice(0, at).some((other) => isTwin(layer, other))) return true
    console.log('[themes:merge] folding stacked duplicate text layer', { id: layer.id, role: layer.role })
    return false
  })
}

function itemOf(group: readonly Words[]): PourItem {
  const { layer, role } = group[0]!
  const { structuredText, listStyle, revealBy } = layer.text!
  const content = group.map((words) => resolveTextContent(words.layer.text!.content).trim()).join('\n')
  const { textBuild, buildStep } = layer
  const clicks = group.length === 1 && { ...(buildStep && { buildStep }), ...(revealBy !== undefined && { revealBy }) }
  const item = { role, content, listStyle, ...(textBuild && { textBuild }), ...clicks }
  // Styles that were kept for other words, as of another language, would bring those back.
  const isStyled = group.length === 1 && structuredText?.content === layer.text!.content
  if (isPlain(layer)) return { ...item, ...(isStyled && { structuredText: structuredText! }) }
  const fields = ['content', 'direction', ...wordFields].map((field) => [field, layer.text![field]])
  return { ...item, verbatim: Object.fromEntries(fields) as Partial<TextRecord> }
}

/** A slide's words as items for a template: those of one role as one text, the main one first. */
export function buildPourItemsFromLayers(
  template: readonly Layer[],
  texts: readonly Layer[],
  designRole = 'generic',
): PourItem[] {
  const groups = new Map<unknown, Words[]>()
  for (const words of withRoles(foldStackedDuplicateText(texts.filter(hasWords)), designRole)) {
    const key = isPlain(words.layer) ? words.role : words
    groups.set(key, [...(groups.get(key) ?? []), words])
  }
  const [mainRole, secondRole] = textRolesOf(designRole)
  const rank = ({ role, verbatim }: PourItem) =>
    verbatim?.['dataBinding'] ? 3 : role === mainRole ? 0 : isAttributionRole(role) ? 2 : 1
  const [main, ...others] = [...groups.values()].map(itemOf).sort((a, b) => rank(a) - rank(b))
  if (!main) return []
  const isSplittable = secondRole && !main.verbatim && !others.some(({ role }) => isAttributionRole(role))
  const hasSideBox = template.some((box) => isAttributionRole(roleOfLayer(box)) && !isLiveBound(box))
  const [body, source] = isSplittable && hasSideBox ? splitBlockByKind(main.content, designRole) : []
  if (!source) return [main, ...others]
  const { structuredText: _styled, ...plain } = main
  return [{ ...plain, content: body!.text }, ...others, { role: secondRole!, content: source.text }]
}
