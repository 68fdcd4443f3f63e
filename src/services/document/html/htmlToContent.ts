import { DOMParser as SchemaParser, type Node } from '@tiptap/pm/model'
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
