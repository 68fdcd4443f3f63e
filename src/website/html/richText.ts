import { isRecord } from '../../model/equality.ts'
import { escapeHtml, htmlElement } from '../../text/html.ts'
import { isSafeLink } from '../safeLinks.ts'

const markElements = new Map(
  Object.entries({ bold: 'strong', italic: 'em', underline: 'u', strike: 's', code: 'code' }),
)
const blockElements = new Map(Object.entries({ bulletList: 'ul', listItem: 'li', blockquote: 'blockquote' }))
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const attributeOf = ({ attrs }: Record<string, unknown>, name: string) => (isRecord(attrs) ? attrs[name] : undefined)

function withMark(html: string, mark: unknown): string {
  if (!isRecord(mark)) return html
  const href = attributeOf(mark, 'href')
  if (mark['type'] === 'link') return isSafeLink(href) ? htmlElement('a', { href }, html) : html
  const name = markElements.get(String(mark['type']))
  return name ? htmlElement(name, {}, html) : html
}

export function richTextToHtml(node: unknown): string {
  if (!isRecord(node)) return ''
  const { type, text, marks, content } = node
  if (type === 'text') return listOf(marks).reduce<string>(withMark, escapeHtml(typeof text === 'string' ? text : ''))
  if (type === 'hardBreak') return '<br>'
  if (type === 'horizontalRule') return '<hr>'
  const inner = listOf(content).map(richTextToHtml).join('')
  if (type === 'paragraph') return `<p>${inner || '<br>'}</p>`
  if (type === 'heading') {
    const level = Math.min(6, Math.max(1, Math.round(Number(attributeOf(node, 'level'))) || 2))
    return htmlElement(`h${level}`, {}, inner)
  }
  if (type === 'orderedList') {
    const start = Number(attributeOf(node, 'start'))
    return htmlElement('ol', { start: Number.isInteger(start) && start > 1 ? String(start) : undefined }, inner)
  }
  const name = blockElements.get(String(type))
  return name ? htmlElement(name, {}, inner) : inner
}
