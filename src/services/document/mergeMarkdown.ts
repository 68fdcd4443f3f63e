import { Mark, type Node } from '@tiptap/pm/model'
import type { RichTextNode } from '../../model/records.ts'
import { extractHighlights } from './highlights/highlightRuns.ts'
import { restoreImportedHighlightTypes } from './highlights/highlightTag.ts'
import { documentToMarkdown, markdownToDocumentNode } from './markdown.ts'

const markdownOf = (block: Node): string =>
  documentToMarkdown({ type: 'doc', content: [block.toJSON() as RichTextNode] })
const isBlank = (block: Node) => block.type.name === 'paragraph' && !markdownOf(block).trim()
/** What Markdown says of a node or a mark; the rest is known only to the document. */
const writtenAttributes = ['level', 'checked', 'src', 'alt', 'title', 'mediaId', 'assetHash', 'sourceUrl']
const writtenMarks = ['bold', 'italic', 'strike', 'code', 'underline', 'link', 'highlightTag']

/** How many entries two lists share at their start and at their end. */
function sharedEnds(a: ArrayLike<unknown>, b: ArrayLike<unknown>): { start: number; end: number } {
  const most = Math.min(a.length, b.length)
  let [start, end] = [0, 0]
  while (start < most && a[start] === b[start]) start++
  while (end < most - start && a[a.length - 1 - end] === b[b.length - 1 - end]) end++
  return { start, end }
}

const lettersOf = (block: Node): Node[] =>
  block.children.flatMap((node) =>
    node.isText ? Array.from(node.text!, (letter) => node.type.schema.text(letter, node.marks)) : node,
  )
const highlightOf = (letter: Node | undefined) => letter?.marks.find(({ type }) => type.name === 'highlightTag')

/** Each letter takes font, size, colour and highlight id from the letter that stood in its place. */
function carryMarks(old: Node, next: Node): Node[] {
  const [before, now] = [lettersOf(old), lettersOf(next)]
  const { start, end } = sharedEnds(
    before.map((one) => one.text),
    now.map((one) => one.text),
  )
  const formerAt = (at: number) => {
    if (at >= now.length - end) return at - now.length + before.length
    return Math.min(at, Math.max(start, before.length - end) - 1)
  }
  return now.map((letter, at) => {
    const place = Math.max(0, formerAt(at))
    const marks = [
      ...letter.marks,
      ...(before[place]?.marks ?? []).filter(({ type }) => !writtenMarks.includes(type.name)),
    ]
    const own = highlightOf(letter)
    const known = own && [place, place + 1, place - 1].map((near) => highlightOf(before[near])).find(Boolean)
    const withId = known ? known.type.create({ ...known.attrs, type: own.attrs['type'] as string }) : own
    return letter.mark(Mark.setFrom(marks.map((mark) => (mark === own ? withId! : mark))))
  })
}

function mergeBlock(old: Node, next: Node): Node {
  const kept = Object.entries(old.attrs).filter(([name]) => name in next.attrs && !writtenAttributes.includes(name))
  const attrs = { ...next.attrs, ...Object.fromEntries(kept) }
  if (next.type.spec.code) return next
  if (next.isTextblock && old.isTextblock) return next.type.create(attrs, carryMarks(old, next))
  if (old.type !== next.type) return next
  const merged = next.type.create(attrs, mergeBlocks(old, next))
  return merged.type.validContent(merged.content) ? merged : next
}

/** For each new block the old one that reads the same, wherever it was moved to; -1 where there is none. */
function findUnchanged(old: readonly Node[], next: readonly Node[], isTop: boolean): number[] {
  const written = next.map(markdownOf)
  const known = new Set(written)
  const keys: (string | null)[] = old.map((block) => {
    const key = markdownOf(block)
    // Reading tidies white space, so a block that nobody touched can come back a little different.
    return known.has(key) || !isTop ? key : markdownToDocumentNode(key).children.map(markdownOf).join('\n\n')
  })
  let last = 0
  return written.map((key) => {
    const at = keys.includes(key, last) ? keys.indexOf(key, last) : keys.indexOf(key)
    if (at >= 0) [keys[at], last] = [null, at]
    return at
  })
}

/** An edited block is the likest of those that lay between its neighbours. */
function findEdited(old: readonly Node[], next: readonly Node[], unchanged: readonly number[]): number[] {
  const partners = [...unchanged]
  const candidates = next.flatMap((block, at) => {
    if (unchanged[at]! >= 0) return []
    const from = unchanged.findLast((one, index) => one >= 0 && index < at) ?? -1
    const to = unchanged.find((one, index) => one > from && index > at) ?? old.length
    return old.slice(from + 1, to).map((one, offset) => {
      const { start, end } = sharedEnds(markdownOf(one), markdownOf(block))
      return { at, oldAt: from + 1 + offset, likeness: start + end }
    })
  })
  for (const { at, oldAt } of candidates.sort((a, b) => b.likeness - a.likeness))
    if (partners[at]! < 0 && !partners.includes(oldAt)) partners[at] = oldAt
  return partners
}

function mergeBlocks(oldParent: Node, nextParent: Node): Node[] {
  const old: Node[] = []
  // Markdown has no empty paragraphs, and they are what keeps two highlights apart.
  const blanksBefore: Node[][] = [[]]
  for (const block of oldParent.children)
    if (isBlank(block)) blanksBefore.at(-1)!.push(block)
    else blanksBefore[old.push(block)] = []
  const next = nextParent.children.filter((block) => !isBlank(block))
  const unchanged = findUnchanged(old, next, oldParent.type.name === 'doc')
  const partners = findEdited(old, next, unchanged)
  for (let at = 0; at < old.length - 1; at++)
    if (!partners.includes(at) && !blanksBefore[at + 1]!.length) blanksBefore[at + 1] = blanksBefore[at]!
  const merged = next.flatMap((block, at) => {
    const known = old[partners[at]!]
    if (!known) return [block]
    return [...blanksBefore[partners[at]!]!, unchanged[at]! >= 0 ? known : mergeBlock(known, block)]
  })
  const all = [...merged, ...blanksBefore.at(-1)!]
  return all.length ? all : [...nextParent.children]
}

/** The document after its Markdown was edited. What Markdown can't say stays, and highlights keep their slides. */
export function mergeMarkdownIntoDocument(doc: Node, markdown: string): Node {
  const next = doc.type.schema.nodeFromJSON(markdownToDocumentNode(markdown).toJSON())
  const merged = doc.type.create(doc.attrs, mergeBlocks(doc, next))
  const placed = new Set(extractHighlights({ doc: merged }).map(({ id }) => id))
  const saved = extractHighlights({ doc }).filter(({ id, origin }) => origin === 'imported' || !placed.has(id))
  return restoreImportedHighlightTypes(merged, saved, { namesTypes: true })
}
