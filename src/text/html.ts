const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Safe as an element's text and as a quoted attribute. */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (sign) => entities[sign]!)

export type Attributes = Record<string, string | undefined>

/** `inner` is HTML already; without it the element has no end tag. Attributes without a value are left out. */
export function htmlElement(name: string, attributes: Attributes, inner?: string): string {
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined ? '' : ` ${key}="${escapeHtml(value)}"`,
  )
  return `<${name}${written.join('')}>${inner === undefined ? '' : `${inner}</${name}>`}`
}
