import { escapeHtml, htmlElement } from '../../text/html.ts'
import { isSafeLink } from '../safeLinks.ts'

const emphasised = (text: string) =>
  escapeHtml(text)
    .replace(/\*\*(.+?)\*\*/g, '<strong>$1</strong>')
    .replace(/\*([^*]+)\*/g, '<em>$1</em>')

/** Links are cut out first, so that no star in an address becomes markup inside an attribute. */
const inline = (line: string) =>
  line
    .split(/(\[[^\]]+\]\([^)\s]+\))/)
    .map((piece) => {
      const [, words = '', href] = /^\[([^\]]+)\]\(([^)\s]+)\)$/.exec(piece) ?? []
      return isSafeLink(href) ? htmlElement('a', { href }, emphasised(words)) : emphasised(piece)
    })
    .join('')

interface Block {
  tag: string
  lines: string[]
}
function blockOf(line: string): Block {
  const [, marks, heading] = /^(#+)\s*(\S.*)$/.exec(line) ?? []
  if (marks) return { tag: `h${Math.min(marks.length + 1, 4)}`, lines: [heading!] }
  const [, sign, item] = /^([-*]|\d+[.)])\s+(.*)$/.exec(line) ?? []
  return sign ? { tag: /\d/.test(sign) ? 'ol' : 'ul', lines: [item!] } : { tag: line && 'p', lines: [line] }
}

/** A text page's small markup as HTML, in which the body can place nothing of its own. */
export function renderPageBody(body = ''): string {
  const blocks: Block[] = []
  for (const line of body.split(/\r\n?|\n/)) {
    const [block, open] = [blockOf(line.trim()), blocks.at(-1)]
    if (open?.tag === block.tag && !block.tag.startsWith('h')) open.lines.push(...block.lines)
    else blocks.push(block)
  }
  const inner = ({ tag, lines }: Block) =>
    tag.endsWith('l') ? lines.map((line) => `<li>${inline(line)}</li>`).join('') : lines.map(inline).join(' ')
  return blocks.flatMap((block) => (block.tag ? htmlElement(block.tag, {}, inner(block)) : [])).join('\n')
}
