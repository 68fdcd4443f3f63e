import type { Node } from '@tiptap/pm/model'
import { marked } from 'marked'
import type { RichTextNode } from '../../model/records.ts'
import { escapeAttribute } from './html/escapeHtml.ts'
import { htmlToDocumentNode } from './html/htmlToContent.ts'

type TextMark = NonNullable<RichTextNode['marks']>[number]
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const fences: Record<string, string> = { bold: '**', italic: '*', strike: '~~', code: '`' }

function markToMarkdown(text: string, { type, attrs = {} }: TextMark): string {
  // Stars beside a space would be read as stars.
  if (fences[type]) return text.replace(/\S(?:[^]*\S)?/, (words) => `${fences[type]}${words}${fences[type]}`)
  if (type === 'underline') return `<u>${text}</u>`
  if (type === 'link') return `[${text}](${textOf(attrs['href']).replace(/[() ]/g, escape)})`
  if (type !== 'highlightTag') return text
  return `<mark data-highlight-type="${escapeAttribute(textOf(attrs['type']) || 'slide')}">${text}</mark>`
}

const escapeText = (text: string) => text.replace(/[\\`*_[\]<~]|&(?=#?\w+;)/g, '\\$&')
/** So that a line which happens to begin like a list or a heading stays a line. */
const escapeLineStarts = (text: string) =>
  text.replace(/^(\s*)([#>+=-])/gm, '$1\\$2').replace(/^(\s*\d+)([.)])(?=\s)/gm, '$1\\$2')

const mediaAttributes = {
  src: 'src',
  alt: 'alt',
  title: 'title',
  mediaId: 'data-media-id',
  assetHash: 'data-asset-hash',
  sourceUrl: 'data-source-url',
}
/** As HTML where Markdown has no room for what a slide is found by. */
function mediaToMarkdown({ type, attrs = {} }: RichTextNode): string {
  if (type === 'image' && !attrs['mediaId']) return `![${escapeText(textOf(attrs['alt']))}](${textOf(attrs['src'])})`
  const given = Object.entries(mediaAttributes).filter(([key]) => attrs[key])
  const written = given.map(([key, name]) => `${name}="${escapeAttribute(textOf(attrs[key]))}"`).join(' ')
  return type === 'image' ? `<img ${written}>` : `<video data-document-video ${written}></video>`
}

const markOrder = ['code', 'italic', 'bold', 'strike', 'underline', 'link', 'highlightTag']
function inlineToMarkdown(node: RichTextNode): string {
  if (node.type === 'hardBreak') return '\\\n'
  if (node.type === 'slideBreak') return '<span data-slide-break></span>'
  if (node.type !== 'text') return mediaToMarkdown(node)
  const marks = (node.marks ?? []).toSorted((a, b) => markOrder.indexOf(a.type) - markOrder.indexOf(b.type))
  const text = marks.some(({ type }) => type === 'code') ? node.text! : escapeText(node.text!)
  return marks.reduce(markToMarkdown, text)
}
/** Pieces that differ only in what Markdown can't say are one: "**a****b**" would be read as stars. */
function joinAlike(content: readonly RichTextNode[]): RichTextNode[] {
  const lookOf = (node: RichTextNode) => node.type === 'text' && inlineToMarkdown({ ...node, text: 'x' })
  return content.reduce<RichTextNode[]>((joined, node) => {
    const last = joined.at(-1)
    const isAlike = last?.type === 'text' && lookOf(last) === lookOf(node)
    return isAlike ? joined.with(-1, { ...last, text: last.text! + node.text! }) : [...joined, node]
  }, [])
}
const inline = ({ content = [] }: RichTextNode) => escapeLineStarts(joinAlike(content).map(inlineToMarkdown).join(''))
const blocks = ({ content = [] }: RichTextNode) => content.map(blockToMarkdown).filter(Boolean).join('\n\n')

function list({ content = [] }: RichTextNode, prefixOf: (item: RichTextNode, at: number) => string, indent?: number) {
  const line = (item: RichTextNode, at: number) => {
    const prefix = prefixOf(item, at)
    return prefix + blocks(item).replace(/\n(?=.)/g, `\n${' '.repeat(indent ?? prefix.length)}`)
  }
  return content.map(line).join('\n')
}

function table({ content = [] }: RichTextNode): string {
  const cell = (node: RichTextNode) =>
    blocks(node)
      .replace(/\\?\n+/g, ' ')
      .replaceAll('|', '\\|')
  const rows = content.map((row) => (row.content ?? []).map(cell))
  if (!rows.length) return ''
  const width = Math.max(...rows.map((row) => row.length))
  const line = (cells: string[], empty = '') =>
    `| ${Array.from({ length: width }, (_, at) => cells[at] ?? empty).join(' | ')} |`
  return rows
    .map((row) => line(row))
    .toSpliced(1, 0, line([], '---'))
    .join('\n')
}

const blockWriters: Record<string, (node: RichTextNode) => string> = {
  heading: (node) => `${'#'.repeat(Math.min(6, Math.max(1, Number(node.attrs?.['level']) || 1)))} ${inline(node)}`,
  paragraph: inline,
  bulletList: (node) => list(node, () => '- '),
  taskList: (node) => list(node, ({ attrs }) => (attrs?.['checked'] ? '- [x] ' : '- [ ] '), 2),
  orderedList: (node) => list(node, (_item, at) => `${at + 1}. `),
  blockquote: (node) => blocks(node).replace(/^.*$/gm, (line) => `> ${line}`.trimEnd()),
  codeBlock: ({ content = [] }) => `\`\`\`\n${content.map(({ text }) => text).join('')}\n\`\`\``,
  horizontalRule: () => '---',
  table,
  image: mediaToMarkdown,
  documentVideo: mediaToMarkdown,
}
const blockToMarkdown = (node: RichTextNode): string => (blockWriters[node.type] ?? blocks)(node)
export const documentToMarkdown = blocks

export const markdownToDocumentNode = (text: string): Node =>
  htmlToDocumentNode(marked.parse(text, { async: false }).replace(/\n<\/code><\/pre>/g, '</code></pre>'))
