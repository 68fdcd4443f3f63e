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
function splitPassage(type: string, runs: readonly RichTextRun[]): { body: RichTextRun[]; beside: PourItem[] } {
  if (type === 'bullets') {
    const first = Math.max(
      0,
      runs.findIndex(({ isListItem }) => isListItem),
    )
    const heading = trimRuns(runs.slice(0, first))
    return { body: withoutMarkers(runs.slice(first)), beside: heading.length ? [itemOf('heading', heading)] : [] }
  }
  const [words, source] = splitBlockByKind(textOfRuns(runs), type)
  if (!source) return { body: [...runs], beside: [] }
  const reference = { role: 'reference', content: source.text, autoCreateIfMissing: true }
  return { body: sliceRuns(runs, 0, words!.text.length), beside: [reference] }
}

const headingRoles: Record<string, string> = { title: 'heading', subtitle: 'subheading', key_point: 'heading' }
export const textRoleOf = (type: string): string => headingRoles[type] ?? 'body'

/** Without a box to measure against, everything stays on one slide. */
export function buildChunkedHighlightAssignments(
  type: string,
  runs: readonly RichTextRun[],
  { box, measure }: { box: Layer | undefined; measure: Measurer },
): Chunk[] {
  const role = textRoleOf(type)
  if (role !== 'body') return [{ items: [itemOf(role, runs)], pos: runs[0]!.pos }]
  const { body, beside } = splitPassage(type, runs)
  const text = textOfRuns(body)
  const texts = box ? chunkHighlightTextToBox(text, describeTextSlot(box, 'body'), type, measure) : [text]
  const list = type === 'bullets' && { listStyle: { enabled: true, type: 'bullet' }, preserveFormatting: true }
  return cutRuns(body, texts.length ? texts : [text]).map((part) => ({
    items: [{ ...itemOf('body', part), ...list }, ...beside],
    pos: part[0]!.pos,
  }))
}
