export type Declarations = Map<string, string>

/** In a page of its own, where no script runs and nothing is fetched. */
export const parseBody = (html: string): HTMLElement => new DOMParser().parseFromString(html, 'text/html').body

export function parseDeclarations(text: string): Declarations {
  const pairs = text.split(';').flatMap((declaration): [string, string][] => {
    const [, property, value] = /^\s*([\w-]+)\s*:\s*(\S[^]*?)\s*(?:!important\s*)?$/.exec(declaration) ?? []
    return property && value ? [[property.toLowerCase(), value]] : []
  })
  return new Map(pairs)
}
/** As written: the browser's own reading would respell colours and drop what it doesn't know. */
export const styleOf = (element: Element): Declarations => parseDeclarations(element.getAttribute('style') ?? '')
export const styleText = (declarations: Iterable<[string, string]>): string =>
  Array.from(declarations, ([property, value]) => `${property}:${value}`).join(';')

export const unwrap = (element: Element): void => element.replaceWith(...element.childNodes)
export function retag(element: Element, tag: string): Element {
  const next = element.ownerDocument.createElement(tag)
  next.append(...element.childNodes)
  const style = element.getAttribute('style')
  if (style) next.setAttribute('style', style)
  element.replaceWith(next)
  return next
}
