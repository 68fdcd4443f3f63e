import { jsonValuesEqual } from '../../model/equality.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { StructuredText, TextStyle } from '../../text/textValue.ts'
import type { FlowBlock, FlowSpec } from './flowText.ts'
import type { PourItem } from './pourItem.ts'
import { containsReference, splitBlockByKind } from './textKinds.ts'
import { tokenizeWords } from './wordTokens.ts'

const listMarker = /^\s*(?:[•◦▪‣·*–-]|\d{1,2}[.)])\s+/
const bulletList = { enabled: true, type: 'bullet' }

/** Each letter's own style over its word's and its line's. What lies between words has none. */
export function perCharacterStyles({ content, lines }: StructuredText): (TextStyle | undefined)[] {
  const styles = Array<TextStyle | undefined>(content.length).fill(undefined)
  for (const line of lines)
    for (const word of line.words) {
      const shared = { ...line.style, ...word.style }
      if (!word.characters?.length) styles.fill(shared, word.startIndex, word.endIndex)
      for (const { index, style } of word.characters ?? [])
        if (index >= 0 && index < content.length) styles[index] = { ...shared, ...style }
    }
  return styles
}
function fromStyles(content: string, styles: readonly (TextStyle | undefined)[]): StructuredText {
  let [text, start] = [buildStructuredText(content), 0]
  for (let end = 1; end <= content.length; end++) {
    if (end < content.length && jsonValuesEqual(styles[start], styles[end])) continue
    if (Object.keys(styles[start] ?? {}).length) text = applyStyleToRange(text, { start, end }, styles[start]!)
    start = end
  }
  return text
}

export function sliceStructuredTextLines(text: StructuredText, from: number, to = text.lines.length): StructuredText {
  const lines = text.lines.slice(from, to)
  if (!lines.length) return { content: '', lines: [] }
  const [start, end] = [lines[0]!.startIndex, lines.at(-1)!.startIndex + lines.at(-1)!.text.length]
  return fromStyles(text.content.slice(start, end), perCharacterStyles(text).slice(start, end))
}

/** What every letter has is the look of the page that it came from, and would override the theme's. */
export function normalizeStructuredTextStyles(text: StructuredText): StructuredText {
  if (!text.content) return text
  const styles = perCharacterStyles(text)
  const ofLetters = styles.filter((_style, at) => text.content[at]!.trim())
  const withoutShared = (own: Record<string, unknown> = {}, all: (Record<string, unknown> | undefined)[]) =>
    Object.fromEntries(
      Object.entries(own).filter(([key, value]) => !all.every((other) => jsonValuesEqual(other?.[key], value))),
    )
  const decorations = ofLetters.map((style) => style?.textDecoration)
  const reduced = styles.map(({ textDecoration: own, ...style } = {}) => {
    const textDecoration = withoutShared(own, decorations)
    return { ...withoutShared(style, ofLetters), ...(Object.keys(textDecoration).length && { textDecoration }) }
  })
  return fromStyles(text.content, reduced)
}

export function stripListMarkers(text: StructuredText): StructuredText {
  const lines = text.lines.map(({ text: words, startIndex }) => ({
    words,
    startIndex,
    skipped: listMarker.exec(words)?.[0].length ?? 0,
  }))
  if (!lines.some(({ skipped }) => skipped)) return text
  const styles = perCharacterStyles(text)
  return fromStyles(
    lines.map(({ words, skipped }) => words.slice(skipped)).join('\n'),
    lines.flatMap(({ words, startIndex, skipped }) => [
      ...styles.slice(startIndex + skipped, startIndex + words.length),
      undefined,
    ]),
  )
}

/** Lines as the points of a list, whose bullets the box draws. */
export const asBullets = (text: string): Pick<PourItem, 'content' | 'listStyle'> => ({
  content: text
    .split('\n')
    .map((line) => line.replace(listMarker, ''))
    .join('\n'),
  listStyle: bulletList,
})

/** A text of one kind of slide as the items to pour: a list's heading and a passage's reference get boxes of their own. */
export function buildKindContentFields(kind: string, text: string, structuredText?: StructuredText): PourItem[] {
  const styled = (role: string, own: StructuredText) => ({
    role,
    content: own.content,
    structuredText: normalizeStructuredTextStyles(own),
  })
  if (kind !== 'bullets') {
    const [main, source] = splitBlockByKind(text, kind)
    if (source)
      return [
        { role: main!.layerRole, content: main!.text },
        { role: source.layerRole, content: source.text, autoCreateIfMissing: true },
      ]
    return [structuredText ? styled(main!.layerRole, structuredText) : { role: main!.layerRole, content: text }]
  }
  const lines = (structuredText?.content ?? text).split('\n')
  const first = Math.max(
    0,
    lines.findIndex((line) => listMarker.test(line)),
  )
  const heading = lines.slice(0, first).join('\n').trim()
  const isStyled = structuredText?.lines.length
  const body = isStyled
    ? styled('body', stripListMarkers(sliceStructuredTextLines(structuredText, first)))
    : { role: 'body', ...asBullets(lines.slice(first).join('\n')) }
  const head = isStyled
    ? styled('heading', sliceStructuredTextLines(structuredText, 0, first))
    : { role: 'heading', content: heading }
  return [{ ...body, listStyle: bulletList }, ...(heading ? [{ ...head, autoCreateIfMissing: true }] : [])]
}

export type BlockKind = 'reference' | 'lowerThird' | 'verse' | 'verseRange' | 'point' | 'title' | 'prose'
const mostTitleWords = 8
export function classifyBlockKind({ text, locale, structure }: FlowBlock, { role }: Pick<FlowSpec, 'role'>): BlockKind {
  if (role === 'reference' || role === 'lowerThird') return role
  const verses = structure?.verses?.length ?? 0
  if (role === 'scripture' || verses || containsReference(text)) return verses > 1 ? 'verseRange' : 'verse'
  if (role === 'point') return role
  const isShort = tokenizeWords(text, locale).length <= mostTitleWords && !/\.["”’]?\s*$/.test(text)
  return (role === 'title' || role === 'subtitle') && isShort ? 'title' : 'prose'
}
