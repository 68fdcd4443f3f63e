import { chunkHighlightTextToBox } from '../../../content/pour/flowText.ts'
import type { PourItem } from '../../../content/pour/pourItem.ts'
import { roleOfLayer } from '../../../content/pour/roles.ts'
import { splitBlockByKind } from '../../../content/pour/textKinds.ts'
import { describeTextSlot, type Measurer } from '../../../content/pour/textSlots.ts'
import type { Layer } from '../../../layers/layer.ts'

import { bulletMarker } from './detectHighlightType.ts'
import { runsToStructuredText, sliceRuns, textOfRuns, trimRuns, type RichTextRun } from './richTextRuns.ts'

/** The words of one slide. */
export interface Chunk {
  items: PourItem[]
  /** Where they begin in the document. */
  pos: number
}

/** The box that running text goes into: the largest that is meant for it, else the largest without a role. */
export function findBodyBox(layers: readonly Layer[]): Layer | undefined {
  const boxes = layers.filter(({ text }) => text).toSorted((a, b) => b.width * b.height - a.width * a.height)

  return boxes.find((box) => roleOfLayer(box) === 'body') ?? boxes.find((box) => !roleOfLayer(box))
}

function itemOf(role: string, runs: readonly RichTextRun[]): PourItem {
  const structuredText = runsToStructuredText(runs)
  return { role, content: textOfRuns(runs), ...(structuredText && { structuredText }) }
}

/** Chunks come back with other white space, so they are found again by counting their letters. */
function cutRuns(runs: readonly RichTextRun[], chunks: readonly string[]): RichTextRun[][] {
  const letters = Array.from(textOfRuns(runs).matchAll(/\S/g), ({ index }) => index)
  let taken = 0
  const starts = chunks.map((chunk) => {
    const start = letters[taken] ?? Infinity
    taken += chunk.replace(/\s/g, '').length
    return start
  })
  return starts
    .map((start, at) => trimRuns(sliceRuns(runs, start, starts[at + 1] ?? Infinity)))
    .filter((part) => part.length)
}

function withoutMarkers(runs: readonly RichTextRun[]): RichTextRun[] {
  const isLineStart = (at: number) => !at || runs[at - 1]!.text.endsWith('\n')
  return runs.map((run, at) =>
    isLineStart(at) ? { ...run, text: run.text.replace(bulletMarker, '') || run.text } : run,
  )
}

/** What is cut to fit, and what each of its slides shows beside it. */
function splitPassage(
  type: string,
  runs: readonly RichTextRun[],
  shared?: string,
): { body: RichTextRun[]; beside: PourItem[] } {
  if (type === 'bullets') {
    const first = Math.max(
      0,
      runs.findIndex(({ isListItem }) => isListItem),
    )
    const heading = trimRuns(runs.slice(0, first))
    return { body: withoutMarkers(runs.slice(first)), beside: heading.length ? [itemOf('heading', heading)] : [] }
  }
  const [words, source] = splitBlockByKind(textOfRuns(runs), type)
  const content = source?.text ?? shared
  const beside = content ? [{ role: 'reference', content, autoCreateIfMissing: true }] : []
  return { body: source ? sliceRuns(runs, 0, words!.text.length) : [...runs], beside }
}

/** The reference at a passage's end, which the parts before a break show too. */
export const sourceOfPassage = (
  type: string,
  segments: readonly { runs: readonly RichTextRun[] }[],
): string | undefined =>
  type === 'bullets' || segments.length < 2
    ? undefined
    : splitBlockByKind(segments.map(({ runs }) => textOfRuns(runs)).join(' '), type)[1]?.text

/** Where slides that hold these words cut the runs, as positions in the document. */
export const cutsOfSlides = (runs: readonly RichTextRun[], texts: readonly string[]): number[] =>
  cutRuns(runs, texts)
    .slice(1)
    .map((part) => part[0]!.pos)

/** A subtitle has a slide of its own, where a title's second line would be too small to read. */
export const textRoleOf = (type: string): string => (/^(sub)?title$/.test(type) ? 'heading' : 'body')

/** Without a box to measure against, everything stays on one slide. */
export function buildChunkedHighlightAssignments(
  type: string,
  runs: readonly RichTextRun[],
  { box, measure, source }: { box: Layer | undefined; measure: Measurer; source?: string | undefined },
): Chunk[] {
  const role = textRoleOf(type)
  // A key point is one thought: it shrinks to fit instead of running on.
  if (role !== 'body' || type === 'key_point') return [{ items: [itemOf(role, runs)], pos: runs[0]!.pos }]
  const { body, beside } = splitPassage(type, runs, source)
  const text = textOfRuns(body)
  const texts = box ? chunkHighlightTextToBox(text, describeTextSlot(box, 'body'), type, measure) : [text]
  const list = type === 'bullets' && { listStyle: { enabled: true, type: 'bullet' }, preserveFormatting: true }
  return cutRuns(body, texts.length ? texts : [text]).map((part) => ({
    items: [{ ...itemOf('body', part), ...list }, ...beside],
    pos: part[0]!.pos,
  }))
}
