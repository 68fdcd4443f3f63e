import { DOMParser as SchemaParser, type Node } from '@tiptap/pm/model'
import type { RichTextNode } from '../../../model/records.ts'
import { documentSchema } from '../editor/documentSchema.ts'
import { convertColoredHighlights } from '../highlights/coloredHighlights.ts'
import { cleanPastedHtml } from './cleanPastedHtml.ts'
import { parseBody } from './htmlElements.ts'
import { inlineStyleSheet } from './styleSheets.ts'

const checkboxOf = (item: Element) =>
  item.querySelector(':scope > input[type=checkbox], :scope > p > input[type=checkbox]')

function markTaskLists(body: Element): void {
  for (const list of body.querySelectorAll('ul')) {
    const items = [...list.children]
    if (!items.length || !items.every(checkboxOf)) continue
    list.dataset['type'] = 'taskList'
    for (const item of items) {
      const checkbox = checkboxOf(item)!
      const words = list.ownerDocument.createElement('div')
      item.setAttribute('data-type', 'taskItem')
      item.setAttribute('data-checked', String(checkbox.hasAttribute('checked')))
      checkbox.remove()
      words.append(...item.childNodes)
      item.append(words)
    }
  }
}

/** What another program wrote, with its styles as marks and its colours as highlights. */
export const tidyForeignHtml = (html: string): string =>
  convertColoredHighlights(cleanPastedHtml(inlineStyleSheet(html)))

/** Whatever the document's schema doesn't know is left out, and its words stay. */
export function htmlToDocumentNode(html: string): Node {
  const body = parseBody(html)
  markTaskLists(body)
  return SchemaParser.fromSchema(documentSchema()).parse(body)
}

const blockTags = 'p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, hr, pre, table'
const contentOf = (html: string) => (htmlToDocumentNode(html).toJSON() as RichTextNode).content ?? []

/** Null for an element that is no block. */
export const htmlBlockToNode = (element: Element): RichTextNode | null =>
  (element.matches(blockTags) && contentOf(element.outerHTML)[0]) || null

/** `inherited`: the marks of what it lies in. */
export function htmlInlineToNodes(node: ChildNode, inherited: RichTextNode['marks'] = []): RichTextNode[] {
  const holder = document.createElement('p')
  holder.append(node.cloneNode(true))
  const [paragraph] = contentOf(holder.outerHTML)
  const withInherited = (one: RichTextNode) => ({ ...one, marks: [...inherited, ...(one.marks ?? [])] })
  return (paragraph?.content ?? []).map((one) => (inherited.length ? withInherited(one) : one))
}

export const htmlListItemToNode = (item: Element): RichTextNode =>
  contentOf(`<ul>${item.outerHTML}</ul>`)[0]!.content![0]!
