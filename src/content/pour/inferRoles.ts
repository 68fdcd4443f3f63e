import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { normalizeRoleId, roleOfLayer } from './roles.ts'
import { containsReference } from './textKinds.ts'

export interface RoleInference {
  /** Absent for a part of the design that plays no role. */
  role?: string
  confidence: number
  reason: string
}
type Rule = [applies: boolean, role: string | null, confidence: number, reason: string]
function firstOf(rules: Rule[]): RoleInference {
  const [, role, confidence, reason] = rules.find(([applies]) => applies)!
  return { ...(role && { role }), confidence, reason }
}

const namePatterns: [RegExp, role: string][] = [
  [/\bsub-?(title|heading)\b/, 'subheading'],
  [/\b(title|heading|headline)\b/, 'heading'],
  [/\b(reference|citation|attribution)\b/, 'reference'],
  [/\b(caption|info|information)\b/, 'caption'],
  [/\b(body|lyrics|paragraph)\b/, 'body'],
  [/^date$/, 'date'],
  [/^location$/, 'location'],
  [/^(cta|call to action)$/, 'cta'],
  [/\b(logo|wordmark)\b/, 'logo'],
  [/\b(photo|picture|hero|headshot)\b/, 'media'],
]
export const roleFromName = (name = ''): string | undefined =>
  namePatterns.find(([pattern]) => pattern.test(name.toLowerCase().replaceAll('_', ' ')))?.[1]
const namedText: Record<string, [confidence: number, what: string]> = {
  subheading: [0.9, 'subtitle'],
  heading: [0.9, 'title'],
  reference: [0.9, 'reference'],
  caption: [0.85, 'information'],
  body: [0.85, 'text'],
}

const loneReference = /^\s*\(?(?:\d ?)?\p{Lu}\p{L}*(?: \p{Lu}\p{L}*)* \d+(?::\d+(?:-\d+)?)?\)?\s*$/u
const months =
  'jan(uary)?|feb(ruary)?|mar(ch)?|apr(il)?|may|june?|july?|aug(ust)?|sep(tember)?|oct(ober)?|nov(ember)?|dec(ember)?'
const date = new RegExp(
  String.raw`^\s*(\d{4}-\d\d-\d\d|\d\d?[/.-]\d\d?[/.-]\d{2,4}|(${months})\.? \d\d?,? \d{4})\s*$`,
  'i',
)
const textOf = (layer: Layer) => resolveTextContent(layer.text?.content)

function inferTextRole(layer: Layer, canvas: Size): RoleInference {
  const text = textOf(layer)
  const { length } = text
  const size = layer.text?.fontSize || 24
  const weight = layer.text?.fontWeight === 'bold' ? 700 : Number.parseInt(String(layer.text?.fontWeight), 10) || 400
  const middle = (layer.y + layer.height / 2) / canvas.height
  const suggested = roleFromName(layer.name)
  const named = suggested === 'logo' || suggested === 'media' ? undefined : suggested
  const [sure, what] = namedText[named ?? ''] ?? [0.8, 'role']
  const isQuote = /^["'“‘][^]*["'”’]$/.test(text.trim()) || text.includes('—')
  return firstOf([
    [length < 40 && loneReference.test(text), 'reference', 0.95, 'Lone scripture reference'],
    [length < 30 && date.test(text), 'caption', 0.9, 'Text is a date'],
    [named !== undefined, named ?? null, sure, `Layer name suggests ${what}`],
    [containsReference(text), 'body', 0.8, 'Contains scripture with reference'],
    [isQuote, 'body', 0.75, 'Text appears to be a quote'],
    [/^([•*-]|\d+\.)/.test(text), 'body', 0.8, 'Starts with bullet marker'],
    [size >= 60 && length < 50, 'heading', 0.85, 'Large font size with short text'],
    [size >= 40 && size < 60, 'subheading', 0.75, 'Medium-large font size'],
    [size <= 16 && length < 80, 'caption', 0.7, 'Small font size with short text'],
    [weight >= 700 && size >= 36, 'heading', 0.7, 'Bold with large font'],
    [size >= 36 && middle < 0.35, 'heading', 0.65, 'Large text in top third of canvas'],
    [size <= 18 && middle > 0.75, 'caption', 0.65, 'Small text near bottom of canvas'],
    [length > 200, 'body', 0.8, 'Long text content'],
    [true, 'body', 0.5, 'Default for text layer'],
  ])
}

const coverageOf = (layer: Layer, canvas: Size) => (layer.width * layer.height || 0) / (canvas.width * canvas.height)
function isInCorner({ x, y }: Layer, canvas: Size, share: number): boolean {
  const isNearEdge = (place: number) => place < share || place > 1 - share
  return isNearEdge(x / canvas.width) && isNearEdge(y / canvas.height)
}

function inferImageRole(layer: Layer, canvas: Size): RoleInference {
  const named = roleFromName(layer.name)
  const coverage = coverageOf(layer, canvas)
  const isDesign = /background|bg|texture|overlay|grain|noise|watermark/i.test(layer.name)
  return firstOf([
    [named === 'logo', 'logo', 0.95, 'Layer name suggests logo'],
    [named === 'media', 'media', 0.9, 'Layer name suggests photo'],
    [isDesign, null, 0.95, 'Layer name suggests design element — unroled'],
    [coverage > 0.9 && layer.x <= 10 && layer.y <= 10, null, 0.95, 'Covers entire canvas — design element'],
    [layer.zIndex === 0 && coverage > 0.3, null, 0.6, 'Image at lowest z-index with large coverage — design element'],
    [coverage < 0.05 && isInCorner(layer, canvas, 0.2), 'logo', 0.75, 'Small image in corner'],
    [true, 'media', 0.5, 'Default for image layer'],
  ])
}

export const isImageLike = (layer: Layer): boolean =>
  layer.type === 'image' ||
  (layer.type !== 'text' && getLayerFills(layer).some(({ type }) => type === 'image' || type === 'video'))

export function inferLayerRole(layer: Layer, canvas: Size | null | undefined): RoleInference {
  if (!canvas?.width || !canvas.height)
    return { role: 'body', confidence: 0.1, reason: 'Canvas dimensions unavailable' }
  if (layer.role) return { role: normalizeRoleId(layer.role), confidence: 1, reason: 'User-assigned role' }
  const { type } = layer
  if (type === 'text') return inferTextRole(layer, canvas)
  if (type === 'image' || (type === 'shape' && isImageLike(layer))) return inferImageRole(layer, canvas)
  const isVector = type === 'vector'
  const isMark = isVector && coverageOf(layer, canvas) < 0.1 && isInCorner(layer, canvas, 0.25)
  return firstOf([
    [isVector && roleFromName(layer.name) === 'logo', 'logo', 0.9, 'Layer name suggests logo'],
    [isMark, 'logo', 0.7, 'Small vector in corner'],
    [isVector, null, 0.4, 'Vector layer — design element'],
    [type === 'shape', null, 0.4, 'Shape layer — design element'],
    [type === 'group', null, 0.3, 'Group layer — design element'],
    [type === 'adjustment', null, 0.3, 'Adjustment layer — design element'],
    [true, 'body', 0.3, 'Unknown layer type'],
  ])
}

function isList(text: string): boolean {
  const lines = text.split('\n').flatMap((line) => line.trim() || [])
  return lines.length >= 2 && lines.every((line) => /^([•*-]\s|\d+\.)/.test(line))
}
export type SlideKind = 'image' | 'scripture' | 'bullets' | 'quote' | 'title' | 'generic'
export function inferSlideKind(layers: readonly Layer[]): SlideKind | undefined {
  const boxes = layers.filter((layer) => layer.type === 'text' && layer.visible !== false)
  const texts = boxes.map((layer) => textOf(layer).trim())
  if (!texts.some(Boolean) && layers.some(isImageLike)) return 'image'
  if (!boxes.length) return undefined
  if (texts.some(containsReference)) return 'scripture'
  if (texts.some(isList)) return 'bullets'
  if (texts.some((text) => /^["“‘][^]*["”’]$|\s[—–~-]\s+\S/.test(text))) return 'quote'
  const roles = boxes.map(roleOfLayer)
  if (roles.includes('reference')) return 'scripture'
  return roles.includes('heading') && texts.every((text) => text.length < 80) ? 'title' : 'generic'
}
