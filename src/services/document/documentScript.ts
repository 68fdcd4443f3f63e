import type { RichTextNode } from '../../model/records.ts'

/** What a linked document said when its slides were made: the project holds no other copy of it. */
export interface DocumentScript {
  content: RichTextNode
  highlights: { highlightId: string | null; from: number; to: number }[]
}
const imagePlaceholder = '[Image]'
const blockTypes = new Set(['paragraph', 'heading', 'codeBlock'])

/** Counts positions as the editor does. Pictures are left out: their addresses don't last. */
class DocumentWalker {
  pos = 0
  raw: DocumentScript['highlights'] = []

  walk(node: RichTextNode): RichTextNode {
    if (node.type === 'image')
      return this.walk({ type: 'paragraph', content: [{ type: 'text', text: imagePlaceholder }] })
    if (node.type === 'text') {
      const from = this.pos
      this.pos += node.text?.length ?? 0
      const mark = node.marks?.find(({ type }) => type === 'highlightTag')
      if (mark) this.raw.push({ highlightId: (mark.attrs?.['hid'] as string | undefined) ?? null, from, to: this.pos })
      return node
    }
    this.pos++
    if (!node.content && !blockTypes.has(node.type)) return node
    const content = node.content?.map((child) => this.walk(child))
    this.pos++
    return { ...node, ...(content && { content }) }
  }
}

export function buildDocumentScript({ content = [] }: RichTextNode): DocumentScript {
  const walker = new DocumentWalker()
  return { content: { type: 'doc', content: content.map((node) => walker.walk(node)) }, highlights: walker.raw }
}

/** With a line feed between lines and between blocks. */
export function plainTextOf(node: RichTextNode): string {
  if (node.type === 'hardBreak') return '\n'
  const children = node.content ?? []
  return node.text ?? children.map(plainTextOf).join(blockTypes.has(node.type) ? '' : '\n')
}
