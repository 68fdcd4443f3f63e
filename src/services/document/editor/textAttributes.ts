/*
 * Keeps text styling, paragraph spacing and the source of a quotation as attributes that are read
 * from HTML and written back to it. Two small builders make the attributes, one for inline style
 * properties and one for plain HTML attributes; null means unset in both.
 */
import { Extension, Mark, type Attribute } from '@tiptap/core'

/** An attribute that is one property of the inline style. */
const styleAttribute = (key: string, property: string): Attribute => ({
  default: null,
  parseHTML: (element) => element.style.getPropertyValue(property) || null,
  // Each attribute gives its own style string; Tiptap joins them into one when the element is
  // rendered.
  renderHTML: (attributes) => (attributes[key] ? { style: `${property}: ${String(attributes[key])}` } : {}),
})
/**
 * The CSS name comes from the key: marginTop gives margin-top, and color stays as it is.
 */
const styleAttributes = (...keys: string[]) =>
  Object.fromEntries(
    keys.map((key) => [
      key,
      styleAttribute(
        key,
        key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
      ),
    ]),
  )
/** From the attribute's key to its name in HTML; written only when set. */
export const htmlAttributes = (names: Record<string, string>): Record<string, Attribute> =>
  Object.fromEntries(
    Object.entries(names).map(([key, name]): [string, Attribute] => [
      key,
      {
        default: null,
        // An empty attribute counts as unset, just like a missing one.
        parseHTML: (element) => element.getAttribute(name) || null,
        renderHTML: (attributes) => (attributes[key] ? { [name]: attributes[key] as string } : {}),
      },
    ]),
  )

export const textStyle = Mark.create({
  name: 'textStyle',
  addAttributes: () => styleAttributes('fontFamily', 'fontSize', 'color'),
  parseHTML: () => [
    {
      tag: 'span',
      consuming: false,
      // In a parse rule null accepts the element and false rejects it, so a span without these
      // three styles gets no mark.
      getAttrs: ({ style }) => (style.fontFamily || style.fontSize || style.color ? null : false),
    },
  ],
  renderHTML: ({ HTMLAttributes }) => ['span', HTMLAttributes, 0],
})

export const paragraphSpacing = Extension.create({
  name: 'paragraphSpacing',
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading'],
      attributes: styleAttributes('textAlign', 'lineHeight', 'marginTop', 'marginBottom', 'marginLeft', 'textIndent'),
    },
  ],
})

export const scriptureQuote = Extension.create({
  name: 'scriptureQuote',
  addGlobalAttributes: () => [
    {
      types: ['blockquote'],
      attributes: htmlAttributes({
        scriptureTranslation: 'data-scripture-translation',
        scriptureReference: 'data-scripture-reference',
      }),
    },
  ],
})
