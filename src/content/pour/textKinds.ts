/** A book, a chapter and a verse, anywhere in a text. */
export const containsReference = (text: string): boolean => /\p{Lu}\p{L}+\s+\d+:\d+/u.test(text)

const book = String.raw`(?:\b[1-3] ?)?(?:Song of )?\p{Lu}\p{L}+\.?`
const trailingReference = new RegExp(
  String.raw`(${book} +\d+(:\d+(?: ?[-–,] ?\d+(?::\d+)?)*)?(?: \([A-Z]{2,6}\)| [A-Z]{2,6})?)[)\]”’]?\.?\s*$`,
  'u',
)
function findTrailingReference(text: string): { reference: string; passage: string; position: 'trailing' } | null {
  const tail = Math.max(0, text.length - 120)
  const match = trailingReference.exec(text.slice(tail))
  if (!match) return null
  let end = tail + match.index
  while (end > 0 && /[\s([“‘]/.test(text[end - 1]!)) end--
  const isOnOwnLine = text.slice(end, tail + match.index).includes('\n')
  const hasVerse = match[2] !== undefined
  if (!isOnOwnLine && !hasVerse && !/[.!?"”’—–-]/.test(text[end - 1] ?? '')) return null
  while (end > 0 && /[\s—–-]/.test(text[end - 1]!)) end--
  const passage = text.slice(0, end).trim()
  return passage ? { reference: match[1]!.replace(/\s+/g, ' '), passage, position: 'trailing' } : null
}

/** A name of a few words behind a dash, after the quotation has ended or on a line of its own. */
const attribution = /(?:(?<=[.!?"”’])[ \t]*|\n[ \t]*)[—–~-]{1,2}[ \t]*(\p{Lu}[^\n]{0,60})$/u

export interface BlockPart {
  layerRole: string
  text: string
  preserveFormatting?: boolean
}
export function splitBlockByKind(text: string, kind: string): BlockPart[] {
  const withSource = (body: string, source: string) => [
    { layerRole: 'body', text: body.trim() },
    { layerRole: 'reference', text: source.trim() },
  ]
  const found = kind === 'scripture' ? findTrailingReference(text) : null
  if (found) return withSource(found.passage, found.reference)
  const quoted = kind === 'quote' ? attribution.exec(text.trimEnd()) : null
  if (quoted?.index) return withSource(text.slice(0, quoted.index), quoted[1]!)
  if (kind === 'title') return [{ layerRole: 'heading', text }]
  const keepsLines = ['bullets', 'lyrics', 'liturgy'].includes(kind)
  return [{ layerRole: 'body', text, ...(keepsLines && { preserveFormatting: true }) }]
}

/** A heading in at most `count` parts: by its lines, else at a colon or a dash. */
export function splitHeadingParts(heading: string, count: number): string[] {
  const text = heading.trim()
  if (count <= 1 || !text) return [text]
  const lines = text.split('\n').flatMap((line) => line.trim() || [])
  if (lines.length > count) return [...lines.slice(0, count - 1), lines.slice(count - 1).join(' ')]
  if (lines.length > 1) return lines
  // Not the colon of "John 3:16" or "10:30".
  const parts = /^(.+?:)(?!\d|\/\/)(.+)$/.exec(text) ?? /^(.+?) [—–] (.+)$/.exec(text)
  return parts ? [parts[1]!.trim(), parts[2]!.trim()] : [text]
}
