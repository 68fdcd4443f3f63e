export interface ReadingPair {
  leader: string
  all: string
}
export interface Reading {
  pairs: ReadingPair[]
  detectedLeaderLabel?: string
  detectedAllLabel?: string
}

const labelled = /^\s*(\p{L}+(?: \d)?)\s*:(.*)$/u
const joinLines = (above: string, below: string) => (above ? `${above}\n${below}` : below)

/** "Leader: …" and "All: …". A line without a label goes on from the one above; a third voice is left out. */
export function parseLabelPrefixedLines(lines: readonly string[]): Reading {
  const labels: string[] = []
  const pairs: ReadingPair[] = []
  let voice = -1
  for (const line of lines) {
    const [, label, rest = line] = labelled.exec(line) ?? []
    const before = voice
    if (label) voice = labels.findIndex((known) => known.toLowerCase() === label.toLowerCase())
    if (label && voice < 0) voice = labels.push(label) - 1
    if (voice === 0 && before !== 0) pairs.push({ leader: '', all: '' })
    const side = (['leader', 'all'] as const)[voice]
    if (side && rest.trim()) pairs.at(-1)![side] = joinLines(pairs.at(-1)![side], rest.trim())
  }
  const [leader, all] = labels
  return { pairs, ...(leader && { detectedLeaderLabel: leader }), ...(all && { detectedAllLabel: all }) }
}

/** Only quoted cells: the commas of a sentence are no columns. */
const quotedRow = /^"((?:[^"]|"")*)"\s*,\s*"((?:[^"]|"")*)"$/
function cellsOf(line: string): string[] {
  const quoted = quotedRow.exec(line.trim())
  return quoted ? quoted.slice(1).map((cell) => cell.replaceAll('""', '"')) : line.split('\t')
}

/** Labelled lines, two columns of a spreadsheet, or lines that take turns. */
export function parseReading(text: string): Reading {
  const lines = text.split(/\r?\n/).filter((line) => line.trim())
  const prefixed = parseLabelPrefixedLines(lines)
  if (prefixed.detectedAllLabel) return prefixed
  const rows = lines.map(cellsOf)
  if (rows.some((cells) => cells.length > 1))
    return { pairs: rows.map(([leader = '', all = '']) => ({ leader: leader.trim(), all: all.trim() })) }
  const leaders = lines.filter((_line, index) => index % 2 === 0)
  return { pairs: leaders.map((leader, index) => ({ leader: leader.trim(), all: lines[2 * index + 1]?.trim() ?? '' })) }
}

/** In the two fields an empty line stands between slides, and a dash for a voice that is silent. */
const silence = '—'
export const joinPairs = (pairs: readonly ReadingPair[]): { call: string; response: string } => ({
  call: pairs.map(({ leader }) => leader || silence).join('\n\n'),
  response: pairs.map(({ all }) => all || silence).join('\n\n'),
})
export function splitPairs(call = '', response = ''): ReadingPair[] {
  const [leaders = [], answers = []] = [call, response].map((text) =>
    text.split(/\n\s*\n/).map((part) => (part.trim() === silence ? '' : part.trim())),
  )
  const count = Math.max(leaders.length, answers.length)
  const pairs = Array.from({ length: count }, (_, index) => ({
    leader: leaders[index] ?? '',
    all: answers[index] ?? '',
  }))
  return pairs.filter(({ leader, all }) => leader || all)
}
