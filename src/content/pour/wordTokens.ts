export interface WordToken {
  text: string
  start: number
  end: number
  /** Never broken. */
  atomic: boolean
  kind: 'word'
  /** On the later pieces of a hyphenated word. */
  softBreakBefore?: boolean
}
export interface Span {
  start: number
  end: number
}

/** References, times of day and web addresses. */
const atomicSpans =
  /(?:\b[1-3] ?)?\p{Lu}\p{L}+\.? \d+:\d+(?:[-–]\d+)?|\d+:\d\d ?[AP]M\b|(?:https?:\/\/|www\.)\S*[\w/]/gu
const bindingPrefixes = /^(?:St|Saint|Mr|Mrs|Ms|Dr|Rev|Pastor|King|Mount|de|van|von)$/
const isCapitalised = ({ text }: WordToken) => /^\p{Lu}/u.test(text)

function segmenterFor(locale: string): Intl.Segmenter {
  try {
    return new Intl.Segmenter(locale, { granularity: 'word' })
  } catch {
    return new Intl.Segmenter('en', { granularity: 'word' })
  }
}
const tokenOf = (text: string, start: number, end: number, atomic: boolean): WordToken => ({
  text: text.slice(start, end),
  start,
  end,
  atomic,
  kind: 'word',
})

function segmentWords(text: string, locale: string): WordToken[] {
  const spans = Array.from(text.matchAll(atomicSpans), (match) => [match.index, match.index + match[0].length] as const)
  const tokens: WordToken[] = []
  for (const { segment, index, isWordLike } of segmenterFor(locale).segment(text)) {
    if (!isWordLike || index < (tokens.at(-1)?.end ?? 0)) continue
    const span = spans.find(([start, end]) => index >= start && index < end)
    tokens.push(tokenOf(text, index, span ? span[1] : index + segment.length, span !== undefined))
  }
  return tokens
}

/** `rule` answers whether the two become one atomic token or one plain one; null leaves them apart. */
function merge(
  text: string,
  tokens: WordToken[],
  rule: (a: WordToken, between: string, b: WordToken) => boolean | null,
) {
  const merged: WordToken[] = []
  for (const token of tokens) {
    const last = merged.at(-1)
    const atomic = last ? rule(last, text.slice(last.end, token.start), token) : null
    if (atomic === null) merged.push(token)
    else merged[merged.length - 1] = tokenOf(text, last!.start, token.end, atomic)
  }
  return merged
}

/** Only where the writer put a soft hyphen: a guessed break would be wrong in most languages. */
function hyphenated(token: WordToken): WordToken[] {
  if (token.atomic) return [token]
  return Array.from(token.text.matchAll(/[^\u00ad]+\u00ad*/g), ({ 0: text, index }) => ({
    ...token,
    text,
    start: token.start + index,
    end: token.start + index + text.length,
    ...(index > 0 && { softBreakBefore: true }),
  }))
}

/** The pieces between which a text may be cut: names and compounds stay together. */
export function tokenizeWords(text: string, locale = 'en', hyphenate = false): WordToken[] {
  const words = segmentWords(text, locale)
  const cased = words.filter((word) => /^[\p{Lu}\p{Ll}]/u.test(word.text))
  const isTitleCase = cased.length >= 2 && cased.every(isCapitalised)
  const dashed = merge(text, words, (_a, between) => /^[-–—]$/.test(between) || null)
  const bound = merge(
    text,
    dashed,
    (a, gap, b) => (gap === ' ' && bindingPrefixes.test(a.text) && isCapitalised(b)) || null,
  )
  const named = isTitleCase
    ? bound
    : merge(text, bound, (a, gap, b) => (gap === ' ' && isCapitalised(a) && isCapitalised(b) ? a.atomic : null))
  return hyphenate ? named.flatMap(hyphenated) : named
}

/** Where the text is cut before a token: a full stop stays with the word before, an opening quote goes with the next. */
export function cutBefore(text: string, tokens: readonly WordToken[], index: number): number {
  const [before, token] = [tokens[index - 1], tokens[index]]
  if (!before) return 0
  if (!token) return text.length
  const between = text.slice(before.end, token.start)
  const lineEnd = between.lastIndexOf('\n')
  if (lineEnd >= 0) return before.end + lineEnd + 1
  return token.start - /(?<=\s)\S*$|$/.exec(between)![0].length
}

/** Each with the white space that follows it. */
export function splitSentences(text: string): Span[] {
  const ends = Array.from(
    text.matchAll(/(?<![.!?…])[.!?…]+["”’')\]]*(?:\s+|$)|[。！？]+\s*/g),
    (end) => end.index + end[0].length,
  )
  return [...ends, text.length]
    .map((end, at) => ({ start: ends[at - 1] ?? 0, end }))
    .filter(({ start, end }) => text.slice(start, end).trim())
}
