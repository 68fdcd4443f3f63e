import { parseBody, styleOf } from '../html/htmlElements.ts'
import { detectHighlightType } from './detectHighlightType.ts'
import { createHighlightId } from './highlightTypes.ts'

export interface Rgba {
  r: number
  g: number
  b: number
  a: number
}
function parseCssColor(text: string): Rgba | null {
  const color = text.trim().toLowerCase()
  if (color === 'transparent') return { r: 0, g: 0, b: 0, a: 0 }
  const listed = /^rgba?\((.*)\)$/.exec(color)?.[1]
  if (listed) {
    const [r = NaN, g = NaN, b = NaN, a = NaN] = listed.split(',').map(Number.parseFloat)
    return Number.isNaN(r + g + b) ? null : { r, g, b, a: Number.isNaN(a) ? 1 : a }
  }
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/.exec(color)?.[1]
  if (!digits) return null
  const pairs = (digits.length === 3 ? digits.replace(/./g, '$&$&') : digits).match(/../g)!
  const [r = 0, g = 0, b = 0, a = 255] = pairs.map((pair) => Number.parseInt(pair, 16))
  return { r, g, b, a: a / 255 }
}

const whiteLuma = 0.93
const faintestAlpha = 0.05
const lumaOf = ({ r, g, b }: Rgba) => (0.299 * r + 0.587 * g + 0.114 * b) / 255
export function isNearWhite(text: string): boolean {
  const color = parseCssColor(text)
  return color !== null && (color.a <= faintestAlpha || lumaOf(color) >= whiteLuma)
}
function isGreyHighlight(text: string): boolean {
  if (/^((light|dark)?gr[ae]y|silver|gainsboro)$/.test(text)) return true
  const color = parseCssColor(text)
  if (!color || color.a <= faintestAlpha) return false
  const { r, g, b } = color
  return Math.max(r, g, b) - Math.min(r, g, b) <= 16 && lumaOf(color) >= 0.3 && lumaOf(color) < whiteLuma
}

/** Browsers write these into what is copied, for text that has no colour behind it. */
const noColors = new Set(['', 'white', 'initial', 'inherit', 'unset', 'none'])
function normalizeHighlightColor(text: string | null | undefined): string | null {
  const color = (text ?? '').trim().toLowerCase()
  return noColors.has(color) || isNearWhite(color) ? null : color
}

export const wordHighlightPrefix = 'docx-hl-'
function highlightColorOf(element: Element): string | null {
  const inline = normalizeHighlightColor(styleOf(element).get('background-color'))
  if (element.localName !== 'mark') return inline
  const wordClass = [...element.classList].find((name) => name.startsWith(wordHighlightPrefix))
  if (wordClass) return wordClass.slice(wordHighlightPrefix.length).toLowerCase()
  return inline ?? normalizeHighlightColor(element.getAttribute('data-color')) ?? '__default_mark__'
}

interface ColoredRun {
  color: string
  elements: Element[]
}
function groupColoredRuns(body: Element): ColoredRun[] {
  const runs: ColoredRun[] = []
  let open: ColoredRun | null = null
  const visit = (node: ChildNode) => {
    if (node instanceof Text && node.data.trim()) open = null
    if (!(node instanceof Element)) return
    if (node.matches('hr, img, [data-highlight-type]')) return void (open = null)
    const color = highlightColorOf(node)
    if (color) {
      if (open?.color !== color) runs.push((open = { color, elements: [] }))
      return void open.elements.push(node)
    }
    if (node.localName === 'table') open = null
    node.childNodes.forEach(visit)
  }
  body.childNodes.forEach(visit)
  return runs
}

/** Colours of a word processor's highlighter become highlight tags; grey ones become presenter notes. */
export function convertColoredHighlights(html: string): string {
  if (!html.trim()) return html
  const body = parseBody(html)
  for (const { color, elements } of groupColoredRuns(body)) {
    const text = elements.map(({ textContent }) => textContent).join('\n')
    const highlightType = isGreyHighlight(color) ? 'note' : (detectHighlightType(text)?.primaryType ?? 'slide')
    const highlightId = createHighlightId()
    for (const element of elements) {
      const mark = body.ownerDocument.createElement('mark')
      Object.assign(mark.dataset, { highlightType, highlightId, highlightOrigin: 'imported' })
      mark.append(...element.childNodes)
      element.replaceWith(mark)
    }
  }
  return body.innerHTML
}
