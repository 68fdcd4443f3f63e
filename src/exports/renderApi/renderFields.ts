import { fillTemplate, type ResolveScope } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { resolveLocalizedText } from '../../text/resolveText.ts'
import type { TextValue } from '../../text/textValue.ts'
import type { FileContent } from './renderFile.ts'
import { isSlide, roleOf, type StoredSlide } from './slideForRole.ts'

/** A text that names "{api.title}" shows what a request gives as its field "title". */
const requestProvider = 'api'
const slideProvider = 'slide'

export interface RenderField {
  name: string
  type: 'text'
  /** Of the slides that show it. */
  roles: string[]
  /** What stands there when a request says nothing. */
  fallback: string
}
interface Binding {
  template?: unknown
  fallback?: unknown
}
const bindingOf = (layer: Layer) => (layer.text?.['dataBinding'] ?? {}) as Binding
const templateOf = (layer: Layer): string | null => {
  const { template } = bindingOf(layer)
  return layer.type === 'text' && typeof template === 'string' && template ? template : null
}
const fieldsIn = (template: string): string[] =>
  Array.from(template.matchAll(/\{([^{}.:]+)[.:]([^{}]+)\}/g))
    .filter(([, provider]) => provider === requestProvider)
    .map(([, , name]) => name!)

function fallbackOf(layer: Layer, activeLanguage: string): string {
  const { fallback } = bindingOf(layer)
  if (typeof fallback === 'string' && fallback) return fallback
  return resolveLocalizedText(layer.text?.content as TextValue | undefined, { activeLanguage })
}

const layersOf = (slide: StoredSlide): Layer[] =>
  [slide.layers, ...Object.values(slide.variants ?? {}).map((variant) => variant?.layers)].flatMap((list) => list ?? [])

/** What a request can fill in, in order of first appearance. */
export function listRenderFields({ slides = [] }: FileContent): RenderField[] {
  const fields = new Map<string, RenderField>()
  for (const slide of slides.filter(isSlide)) {
    for (const layer of layersOf(slide)) {
      for (const name of fieldsIn(templateOf(layer) ?? '')) {
        const field = fields.get(name) ?? { name, type: 'text', roles: [], fallback: '' }
        fields.set(name, field)
        if (!field.roles.includes(roleOf(slide))) field.roles.push(roleOf(slide))
        field.fallback ||= fallbackOf(layer, slide.primaryLanguage ?? 'en')
      }
    }
  }
  return Array.from(fields.values())
}

type Variables = Map<string, { value: unknown }>
function toVariables(values: unknown): Variables {
  const entries = typeof values === 'object' && values !== null ? Object.entries(values) : []
  return new Map(entries.map(([name, value]) => [name, { value: value as unknown }]))
}
export const createRequestScope = (fields: Record<string, string>, slideVariables: unknown): ResolveScope => ({
  providers: new Map([
    [requestProvider, { variables: toVariables(fields) }],
    [slideProvider, { variables: toVariables(slideVariables) }],
  ]),
})

/** A field that a request leaves empty empties its text. The engine would show what stands for a missing value. */
export const emptyTexts = (layers: readonly Layer[], scope: ResolveScope): Layer[] =>
  layers.map((layer) => {
    const template = templateOf(layer)
    if (template === null || fillTemplate(template, scope) !== '') return layer
    const { structuredText: _words, dataBinding: _binding, ...text } = layer.text!
    return { ...layer, text: { ...text, content: '' } }
  })

export interface FieldReport {
  name: string
  status: 'filled' | 'fallback' | 'unknown'
  value: string
}
/** Which fields of the slide the request filled, and which of its names the file doesn't know. */
export function reportFields(
  known: readonly RenderField[],
  given: Record<string, string>,
  role: string,
): FieldReport[] {
  const names = new Set(known.map(({ name }) => name))
  const isGiven = (name: string) => Object.hasOwn(given, name)
  return [
    ...known
      .filter(({ roles }) => roles.includes(role))
      .map(({ name, fallback }): FieldReport => {
        return isGiven(name)
          ? { name, status: 'filled', value: given[name]! }
          : { name, status: 'fallback', value: fallback }
      }),
    ...Object.keys(given)
      .filter((name) => !names.has(name))
      .map((name): FieldReport => ({ name, status: 'unknown', value: given[name]! })),
  ]
}
