import { XMLParser } from 'fast-xml-parser'

export interface XmlElement {
  /** With its prefix. */
  tag: string
  attributes: Record<string, string | undefined>
  children: XmlElement[]
  text: string
}
export type Maybe = XmlElement | undefined
type Parsed = Record<string, unknown>

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  parseTagValue: false,
  trimValues: false,
  htmlEntities: true,
})

function elementOf(tag: string, content: Parsed[], attributes: unknown = {}): XmlElement {
  const children = content.flatMap(({ ':@': own, ...node }) => {
    const [name, inside] = Object.entries(node)[0]!
    return Array.isArray(inside) ? elementOf(name, inside, own) : []
  })
  const text = content.map((node) => (node['#text'] as string | undefined) ?? '').join('')
  return { tag, attributes: attributes as XmlElement['attributes'], children, text }
}

/** The root element. */
export const parseXml = (source: string): Maybe =>
  elementOf('', parser.parse(source) as Parsed[]).children.find(({ tag }) => !tag.startsWith('?'))

export const childrenOf = (parent: Maybe, tag: string): XmlElement[] =>
  parent?.children.filter((child) => child.tag === tag) ?? []

/** The first element at the end of a way down. */
export const find = (from: Maybe, ...tags: string[]): Maybe =>
  tags.reduce((parent, tag) => parent?.children.find((child) => child.tag === tag), from)

/** From the first of the elements that has it: each takes what it lacks from the next. */
export const inherited = (elements: readonly Maybe[], ...tags: string[]): Maybe =>
  elements.map((element) => find(element, ...tags)).find(Boolean)
export const inheritedValue = (elements: readonly Maybe[], name: string): string | undefined =>
  elements.map((element) => element?.attributes[name]).find((value) => value !== undefined)

export function numberOf(element: Maybe, name: string, otherwise = 0): number {
  const value = parseFloat(element?.attributes[name] ?? '')
  return Number.isFinite(value) ? value : otherwise
}
export const isOn = (value: string | undefined): boolean => value === '1' || value === 'true'
export const isOff = (value: string | undefined): boolean => value === '0' || value === 'false'

/** Shares are written in thousandths of a percent, in strict decks as "50%"; angles in sixty-thousandths of a degree. */
export function shareOf(element: Maybe, name: string, otherwise = 0): number {
  const whole = element?.attributes[name]?.trim().endsWith('%') ? 100 : 100_000
  return numberOf(element, name, otherwise * whole) / whole
}
export const degreesOf = (element: Maybe, name: string): number => numberOf(element, name) / 60_000
