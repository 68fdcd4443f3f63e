import { pollOptionKeys } from '../../content/components/questionSlots.ts'
import type { OptionId } from '../../content/quickCreate/kindState.ts'
import { generateUuid } from '../../model/ids.ts'

export interface TriviaRow extends Record<OptionId, string> {
  key: string
  /** Null until the row has a slide. */
  slideId: string | null
  prompt: string
  correct: OptionId
  correctOptions: OptionId[]
  seconds: number
}
export const usualSeconds = 15
const leastCells = 5
export const isOptionId = (letter: unknown): letter is OptionId => pollOptionKeys.includes(letter as OptionId)

const splitCsvLine = (line: string): string[] =>
  Array.from(
    `,${line}`.matchAll(/,\s*(?:"((?:[^"]|"")*)"\s*(?=,|$)|([^,]*))/g),
    ([, quoted, plain]) => quoted?.replaceAll('""', '"') ?? plain!,
  )
const filledLines = (text: string) =>
  text
    .replace(/^\uFEFF/, '')
    .split(/\r?\n/)
    .filter((line) => line.trim())
const lettersOf = (cell = '') =>
  cell
    .split(';')
    .map((letter) => letter.trim().toLowerCase())
    .filter(Boolean)

export function triviaRowOf(cells: readonly string[]): TriviaRow {
  const [prompt = '', a = '', b = '', c = '', d = '', letters, time] = cells.map((cell) => cell.trim())
  const [correct = 'a', ...more] = new Set(lettersOf(letters).filter(isOptionId))
  const seconds = Number.isFinite(Number(time)) && Number(time) > 0 ? Number(time) : usualSeconds
  return {
    key: generateUuid(),
    slideId: null,
    prompt,
    a,
    b,
    c,
    d,
    correct,
    correctOptions: [correct, ...more],
    seconds,
  }
}

/** Question, A, B, C, D, and if wanted Correct and Seconds. A line that can't be used is named, and the others are taken. */
export function parseTriviaCsv(text: string): { rows: TriviaRow[]; errors: string[] } {
  const [rows, errors]: [TriviaRow[], string[]] = [[], []]
  for (const [at, cells] of filledLines(text).map(splitCsvLine).entries()) {
    const say = (fault: string) => errors.push(`Line ${at + 1}: ${fault}`)
    const question = cells[0]!.trim()
    if (at === 0 && question.toLowerCase() === 'question') continue
    if (!question) say('missing a question — row skipped.')
    else if (cells.length < leastCells)
      say(`expected question, A, B, C, D — found ${cells.length} column${cells.length === 1 ? '' : 's'} — row skipped.`)
    else {
      const wrong = lettersOf(cells[leastCells]).filter((letter) => !isOptionId(letter))
      if (wrong.length) say(`"${wrong.join(';')}" isn't A-D for Correct — ignored.`)
      rows.push(triviaRowOf(cells))
    }
  }
  return { rows, errors }
}

export const parsePastedTriviaRows = (text: string): TriviaRow[] =>
  filledLines(text)
    .map((line) => line.split(line.includes('\t') ? '\t' : ','))
    .filter((cells) => cells.length >= leastCells)
    .map(triviaRowOf)
