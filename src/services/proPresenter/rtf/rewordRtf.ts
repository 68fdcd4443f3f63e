import { parseSimpleRtf, readFontTable, RtfScan, type RtfPiece } from './parseSimpleRtf.ts'

const symbols: Record<string, string> = { '\\': '\\\\', '{': '\\{', '}': '\\}', '\n': '\\\n', '\t': '\\tab ' }
const escapeFor = (text: string, { fallbackCount }: RtfPiece): string =>
  text.replace(
    /[\\{}]|[^ -~]/g,
    (unit) => symbols[unit] ?? `\\u${(unit.charCodeAt(0) << 16) >> 16}${'?'.repeat(fallbackCount) || ' '}`,
  )

/** A control word would take a letter that follows it for its own. */
const join = (before: string, after: string): string =>
  /(?<!\\)(\\\\)*\\[a-z]+(-?\d+)?$/i.test(before.slice(-40)) && /^[\w -]/.test(after)
    ? `${before} ${after}`
    : before + after

/** The letters of `old` that are no longer there, and those that came in their place. */
function differenceOf(old: string, now: string, isSame: (a: string, b: string) => boolean) {
  const shorter = Math.min(old.length, now.length)
  let [start, end] = [0, 0]
  while (start < shorter && isSame(old[start]!, now[start]!)) start++
  while (end < shorter - start && isSame(old.at(-1 - end)!, now.at(-1 - end)!)) end++
  return { start, end: old.length - end, letters: now.slice(start, now.length - end) }
}

function replaceIn(rtf: string, { text, pieces }: RtfScan, from: number, to: number, letters: string): string {
  const cut = pieces.filter((piece) => piece.to > from && piece.from < to)
  if (!cut.length) {
    const [before, after] = [pieces.findLast((piece) => piece.to <= from), pieces.find((piece) => piece.from >= to)]
    // At the start of a line the new letters look like those behind them, elsewhere like those before them.
    const startsLine = after && text[after.from] !== '\n' && (!before || text[from - 1] === '\n')
    const beside = startsLine ? after : before!
    const at = startsLine ? beside.start : beside.end
    return join(join(rtf.slice(0, at), escapeFor(letters, beside)), rtf.slice(at))
  }
  const [first, last] = [cut[0]!, cut.at(-1)!]
  const inserted = text.slice(first.from, from) + letters + text.slice(to, last.to)
  let written = join(rtf.slice(0, first.start), escapeFor(inserted, first))
  for (const [at, { end }] of cut.entries()) written = join(written, rtf.slice(end, cut[at + 1]?.start))
  return written
}

/**
 * The same document with the words `now` in place of `old`: every letter that stays keeps its look, also what no reader
 * here knows. Undefined when that can't be done. Letters that are shown in capitals may be small in the document.
 */
export function rewordRtf(
  source: Uint8Array,
  old: string,
  now: string,
  { inCapitals = false } = {},
): Uint8Array | undefined {
  const shown = (text: string) => (inCapitals ? text.toUpperCase() : text)
  const holds = (document: Uint8Array, words: string) => shown(parseSimpleRtf(document).text) === shown(words.trim())
  const rtf = new TextDecoder().decode(source)
  if (!old.trim() || !rtf.startsWith('{\\rtf') || !holds(source, old)) return undefined
  if (old === now) return source
  const scan = new RtfScan(rtf, readFontTable(rtf))
  const { start, end, letters } = differenceOf(scan.text.trim(), now.trim(), (a, b) => shown(a) === shown(b))
  const lead = scan.text.length - scan.text.trimStart().length
  const isSmall = inCapitals && /\p{Ll}/u.test(scan.text)
  const typed = isSmall ? letters.toLowerCase() : letters
  const written = new TextEncoder().encode(replaceIn(rtf, scan, lead + start, lead + end, typed))
  return holds(written, now) ? written : undefined
}
