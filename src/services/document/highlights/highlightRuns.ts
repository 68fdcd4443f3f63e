import type { Mark, Node } from '@tiptap/pm/model'
import { escapeHtml } from '../html/escapeHtml.ts'
import { isSlideMakingHighlight, normalizeHighlightText } from './highlightTypes.ts'

export interface Range {
  from: number
  to: number
}
/** One highlighted passage, however many paragraphs and styles it spans. */
export interface HighlightRun extends Range {
  text: string
  html: string
  type: string
  id: string | null
  origin: string
}
export interface DocumentMedia {
  mediaId: string
  kind: 'image' | 'video'
  src: string
  assetHash?: string
  name?: string
  sourceUrl?: string
}

const inlineTags: Record<string, string> = { bold: 'strong', italic: 'em', underline: 'u', strike: 's', code: 'code' }
const runToInlineHtml = (text: string, marks: readonly Mark[]): string =>
  marks.reduce((html, { type }) => {
    const tag = inlineTags[type.name]
    return tag ? `<${tag}>${html}</${tag}>` : html
  }, escapeHtml(text))

const breakNodes = new Set(['slideBreak', 'horizontalRule'])
/** Their edges don't count as a gap either, or every item of a highlighted list would be a highlight of its own. */
const wrapperNodes = new Set(['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem', 'blockquote'])
const widestGap = 2

function joinRuns(kept: HighlightRun | undefined, run: HighlightRun, skipped: readonly number[]): boolean {
  if (kept?.type !== run.type || kept.origin !== run.origin) return false
  const gap = run.from - kept.to - skipped.filter((pos) => pos >= kept.to && pos < run.from).length
  if (gap > widestGap) return false
  kept.text += gap > 0 ? `\n${run.text}` : run.text
  kept.html += gap > 0 ? `<br>${run.html}` : run.html
  kept.to = run.to
  return true
}

function readRuns(doc: Node): HighlightRun[] {
  const runs: HighlightRun[] = []
  let skipped: number[] = []
  doc.descendants((node, pos) => {
    if (breakNodes.has(node.type.name)) skipped.push(pos)
    if (wrapperNodes.has(node.type.name)) skipped.push(pos, pos + node.nodeSize - 1)
    const mark = node.isText && node.marks.find(({ type }) => type.name === 'highlightTag')
    if (!mark) return
    const { type, hid, origin } = mark.attrs as Record<string, string | null>
    const run = {
      text: node.text!,
      html: runToInlineHtml(node.text!, node.marks),
      type: type || 'body',
      from: pos,
      to: pos + node.nodeSize,
      id: hid || null,
      origin: origin || 'imported',
    }
    if (!joinRuns(runs.at(-1), run, skipped)) runs.push(run)
    skipped = skipped.filter((later) => later >= run.to)
  })
  return runs
}

const runsOfDocument = new WeakMap<Node, HighlightRun[]>()
/** In document order. Several ask after each key, so a document is walked once. */
export function extractHighlights({ doc }: { doc: Node }): readonly HighlightRun[] {
  if (!runsOfDocument.has(doc)) runsOfDocument.set(doc, readRuns(doc))
  return runsOfDocument.get(doc)!
}
export const highlightAt = (doc: Node, pos: number): HighlightRun | undefined =>
  extractHighlights({ doc }).findLast(({ from, to }) => from <= pos && pos <= to)

const highlightSignature = ({ type, text }: HighlightRun): string => `${type} ${normalizeHighlightText(text)}`
export const highlightKey = (run: HighlightRun): string => (run.id ? `id:${run.id}` : `sig:${highlightSignature(run)}`)

const filled = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined)
/** Null for other nodes, and for media that no slide could be found by. */
export function mediaOfNode({ type, attrs }: Node): DocumentMedia | null {
  const kind = type.name === 'image' ? 'image' : type.name === 'documentVideo' ? 'video' : null
  const [mediaId, src] = [filled(attrs['mediaId']), filled(attrs['src'])]
  if (!kind || !mediaId || !src) return null
  const [assetHash, sourceUrl] = [filled(attrs['assetHash']), filled(attrs['sourceUrl'])]
  const name = filled(attrs['title']) ?? filled(attrs['alt'])
  return { mediaId, kind, src, ...(assetHash && { assetHash }), ...(name && { name }), ...(sourceUrl && { sourceUrl }) }
}
export function collectDocumentMedia(doc: Node): (DocumentMedia & { pos: number })[] {
  const found: (DocumentMedia & { pos: number })[] = []
  doc.descendants((node, pos) => {
    const media = mediaOfNode(node)
    if (media) found.push({ ...media, pos })
    return !node.isTextblock
  })
  return found
}

export interface OwnerNotes {
  ownerId: string | null
  ownerText: string
  notes: string
}
/** A note belongs to the nearest passage above it that makes slides. */
export function collectHighlightNotes(runs: readonly HighlightRun[]): OwnerNotes[] {
  const notes = new Map<HighlightRun, string[]>()
  let owner: HighlightRun | undefined
  for (const run of runs.toSorted((a, b) => a.from - b.from)) {
    if (isSlideMakingHighlight(run)) owner = run
    else if (owner && run.type === 'note' && run.text.trim())
      notes.set(owner, [...(notes.get(owner) ?? []), run.text.trim()])
  }
  return Array.from(notes, ([{ id, text }, texts]) => ({ ownerId: id, ownerText: text, notes: texts.join('\n\n') }))
}
