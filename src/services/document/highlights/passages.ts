import type { Node } from '@tiptap/pm/model'
import { collectDocumentMedia, extractHighlights, type HighlightRun } from './highlightRuns.ts'
import { extractRichTextRuns, trimRuns, type RichTextRun } from './richTextRuns.ts'

/** By which the slides of a highlight or a medium are found. */
export interface SlideSourceRef {
  id: string | null
  text: string
}
/** The words between two manual breaks. */
export interface Segment {
  /** Among all segments of its highlight, blank ones too. */
  ordinal: number
  runs: RichTextRun[]
}
/** A highlight, ready to become slides. */
export interface Passage extends SlideSourceRef {
  type: string
  segments: Segment[]
  /** What stands below it in the document: its slides go before theirs. */
  followers: SlideSourceRef[]
}

export function followersOf(doc: Node, pos: number): SlideSourceRef[] {
  const media = collectDocumentMedia(doc).map(({ mediaId: id, pos: from }) => ({ id, text: '', from }))
  return [...extractHighlights({ doc }), ...media].filter(({ from }) => from > pos).toSorted((a, b) => a.from - b.from)
}

export function slideBreaksIn(doc: Node, from: number, to: number): number[] {
  const breaks: number[] = []
  doc.nodesBetween(Math.max(0, from), Math.min(to, doc.content.size), ({ type }, pos) => {
    if (type.name === 'slideBreak') breaks.push(pos)
  })
  return breaks
}

export function convertHighlightRange(doc: Node, { id, text, type, from, to }: HighlightRun): Passage {
  const starts = [from, ...slideBreaksIn(doc, from, to).map((pos) => pos + 1)]
  const segments = starts
    .map((start, ordinal) => ({ ordinal, runs: trimRuns(extractRichTextRuns(doc, start, starts[ordinal + 1] ?? to)) }))
    .filter(({ runs }) => runs.length)
  return { id, text: text.trim(), type, segments, followers: followersOf(doc, from) }
}
