import { getSchema, Mark, Node as NodeExtension, type Extensions } from '@tiptap/core'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { DOMParser as SchemaParser, DOMSerializer, type Node, type Schema } from '@tiptap/pm/model'
import { StarterKit } from '@tiptap/starter-kit'
import type { RichTextNode } from '../../../model/records.ts'
import { highlightTag } from '../highlights/highlightTag.ts'
import { documentVideo, image, type SlideButtonOptions } from './mediaNodes.ts'
import { slideBreak } from './slideBreaks.ts'
import { tables } from './tables.ts'
import { paragraphSpacing, scriptureQuote, textStyle } from './textAttributes.ts'

/** By itself, code refuses every mark, and a highlight is one. */
const kit = StarterKit.extend({
  addExtensions() {
    return this.parent!().map((extension) => {
      if (extension instanceof Mark && extension.name === 'code') return extension.extend({ excludes: 'code' })
      const isCodeBlock = extension instanceof NodeExtension && extension.name === 'codeBlock'
      return isCodeBlock ? extension.extend({ marks: 'highlightTag' }) : extension
    })
  },
})

/** All that a document can hold. */
export function documentExtensions(slideButtons: Partial<SlideButtonOptions> = {}): Extensions {
  return [
    kit.configure({ link: { openOnClick: false } }),
    TaskList,
    TaskItem.configure({ nested: true }),
    ...tables,
    textStyle,
    paragraphSpacing,
    scriptureQuote,
    highlightTag,
    slideBreak,
    image.configure(slideButtons),
    documentVideo.configure(slideButtons),
  ]
}
let schema: Schema | undefined
export const documentSchema = (): Schema => (schema ??= getSchema(documentExtensions()))

function knownNodes(node: RichTextNode): RichTextNode[] {
  const { nodes, marks } = documentSchema()
  const known = node.marks && { marks: node.marks.filter(({ type }) => marks[type]) }
  if (node.type === 'text') return node.text ? [{ ...node, ...known }] : []
  const content = (node.content ?? []).flatMap(knownNodes)
  if (nodes[node.type]) return [{ ...node, ...known, content }]
  return content.some(({ type }) => nodes[type]!.isInline) ? [{ type: 'paragraph', content }] : content
}

/**
 * Stored content as the editor can hold it. Left to itself, the editor answers one node that it doesn't know with an
 * empty document, and the next save would make that true.
 */
export function readDocumentContent(content: RichTextNode | null | undefined): Node {
  const blocks = (content?.content ?? []).flatMap(knownNodes)
  const doc = documentSchema().nodeFromJSON({ type: 'doc', content: blocks.length ? blocks : [{ type: 'paragraph' }] })
  try {
    doc.check()
    return doc
  } catch {
    // The reader of HTML puts whatever stands in a wrong place into a right one.
    const page = new DOMParser().parseFromString('', 'text/html')
    const elements = DOMSerializer.fromSchema(documentSchema()).serializeFragment(doc.content, { document: page })
    return SchemaParser.fromSchema(documentSchema()).parse(elements, { preserveWhitespace: true })
  }
}
export const contentOf = (doc: Node): RichTextNode => doc.toJSON() as RichTextNode
