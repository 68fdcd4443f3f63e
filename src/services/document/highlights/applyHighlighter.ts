import type { Editor } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { addSlideBreak } from '../editor/slideBreaks.ts'
import { collectBlockKinds, detectHighlightType, type Detection } from './detectHighlightType.ts'
import { highlightAt, type HighlightRun, type Range } from './highlightRuns.ts'
import { resolveHighlightId, withIntent } from './highlightTag.ts'
import { highlightTypeOfRole, type HighlightType } from './highlightTypes.ts'
import { slideBreaksIn } from './passages.ts'

/** From its first letter to its last: a click on a paragraph also selects the way into the next one. */
function wordsIn({ doc }: Transaction, { from, to }: Range): Range | null {
  let words: Range | null = null
  doc.nodesBetween(from, to, ({ text }, pos) => {
    const start = Math.max(from, pos)
    const part = text?.slice(start - pos, to - pos)
    if (part?.trim()) words = { from: words?.from ?? start + part.search(/\S/), to: start + part.trimEnd().length }
  })
  return words
}

/** Highlights of one type that meet become one. Who marks one passage after the other means a slide for each. */
function keepApart(tr: Transaction, range: Range): void {
  const isTagged = (pos: number) => tr.before.rangeHasMark(pos, pos + 1, tr.doc.type.schema.marks['highlightTag']!)
  const hasBreak = (from: number, to: number) => slideBreaksIn(tr.doc, from, to).length > 0
  const run = highlightAt(tr.doc, range.from + 1)
  if (!run || run.type === 'note') return
  if (run.to > range.to && !isTagged(range.to - 1) && !hasBreak(range.to, range.to + 3)) addSlideBreak(tr, range.to)
  if (run.from < range.from && !isTagged(range.from) && !hasBreak(range.from - 3, range.from))
    addSlideBreak(tr, range.from)
}

function erase(tr: Transaction, { from, to }: Range): void {
  tr.removeMark(from, to, tr.doc.type.schema.marks['highlightTag'])
  for (const pos of slideBreaksIn(tr.doc, from, to).toReversed()) tr.delete(pos, pos + 1)
}

/** Marks the selection with a tool. Answers what the plain slide tool recognised it as. */
export function applyHighlighterSelection({ state, view }: Editor, tool: HighlightType): Detection | null {
  const { tr, doc, schema, selection } = state
  const range = wordsIn(tr, selection)
  if (!range) return null
  const { from, to } = range
  const detection =
    tool === 'slide'
      ? detectHighlightType(doc.textBetween(from, to, '\n', '\n'), collectBlockKinds(doc, from, to))
      : null
  const type = detection?.primaryType ?? tool
  if (tool === 'remove') erase(tr, selection)
  else {
    const hid = resolveHighlightId(state, 'highlightTag', range, type)
    keepApart(tr.addMark(from, to, schema.mark('highlightTag', { type, hid, origin: 'user' })), range)
  }
  const marked = { from: tr.mapping.map(from), to: tr.mapping.map(to) }
  tr.setSelection(TextSelection.create(tr.doc, marked.to))
  view.dispatch(withIntent(tr, { kind: 'settle', ...(tool !== 'remove' && { range: marked }) }))
  return detection
}

/** Gives a whole highlight the kind of a slide role; it keeps its id. */
export function retagHighlight({ state, view }: Editor, run: HighlightRun, role: string): void {
  const mark = state.schema.mark('highlightTag', { type: highlightTypeOfRole(role), hid: run.id, origin: 'user' })
  view.dispatch(withIntent(state.tr.addMark(run.from, run.to, mark), { kind: 'settle', range: run, role }))
}
