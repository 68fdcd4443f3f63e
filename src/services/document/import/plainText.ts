import type { RichTextNode } from '../../../model/records.ts'

const textNodes = (text: string): RichTextNode[] => (text ? [{ type: 'text', text }] : [])

/** An empty line ends a paragraph. */
export function plainTextToContent(text: string): RichTextNode {
  const blocks = text
    .replace(/\r\n?/g, '\n')
    .split(/\n{2,}/)
    .map((block) => block.replace(/^\n+|\n+$/g, ''))
  const linesOf = (block: string) =>
    block.split('\n').flatMap((line, at) => [...(at ? [{ type: 'hardBreak' }] : []), ...textNodes(line)])
  return {
    type: 'doc',
    content: blocks.filter(Boolean).map((block) => ({ type: 'paragraph', content: linesOf(block) })),
  }
}

/** One paragraph for each line, directives as they are written. */
export const chordProToContent = (text: string): RichTextNode => ({
  type: 'doc',
  content: text.split(/\r?\n/).map((line) => ({ type: 'paragraph', content: textNodes(line.trim() && line) })),
})
