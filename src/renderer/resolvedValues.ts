import type { Layer } from '../layers/layer.ts'
import type { ResolverContext } from './engine/types.ts'
import { rendererPorts } from './ports.ts'

type Values = Record<string, { value: unknown }> | undefined

const valueParts = (prefix: string, values: Values): string[] =>
  Object.keys(values ?? {})
    .sort()
    .flatMap((id) => [prefix, id, JSON.stringify(values![id]?.value)])

const stamps = new WeakMap<ResolverContext, string>()

/** Changes with every brand, mode, theme or swatch value, so that a re-themed slide never keeps an old colour. */
export function resolverStamp(context: ResolverContext): string {
  let stamp = stamps.get(context)
  if (stamp !== undefined) return stamp
  const brands = context.brandSwatches ?? {}
  stamp = [
    `brand:${context.activeBrandId ?? ''}`,
    `mode:${context.activeMode ?? ''}`,
    `theme:${context.activeThemeId ?? ''}`,
    `lang:${context.activeLanguage ?? ''}/${context.primaryLanguage ?? ''}`,
    ...valueParts('ts', context.themeSwatches?.[context.activeThemeId ?? '']),
    ...valueParts('ps', context.projectSwatches),
    ...Object.keys(brands)
      .sort()
      .flatMap((brand) => valueParts(`bs|${brand}`, brands[brand])),
  ].join('|')
  stamps.set(context, stamp)
  return stamp
}

interface DataBinding {
  template?: string
  source?: string
  sourceLayer?: string
  resolvedValue?: string
}
const bindingOf = (layer: Layer) => (layer.text?.dataBinding ?? null) as DataBinding | null

/** What a shape's portion follows, such as the time that is left. */
const trimReferences = ({ shape }: Layer): unknown[] =>
  ['trimStartRef', 'trimEndRef', 'trimOffsetRef'].flatMap((name) => shape?.[name] ?? [])

export const readsLiveValues = (layer: Layer): boolean => {
  if (trimReferences(layer).length) return true
  const binding = bindingOf(layer)
  return !!binding?.template || (binding?.source === 'layer' && !!binding.sourceLayer)
}

/** What a bound text or shape shows right now; empty for a layer that is bound to nothing. */
export function boundValueParts(layer: Layer, context: ResolverContext, scope: unknown): string[] {
  if (!readsLiveValues(layer)) return []
  const trims = trimReferences(layer)
  if (trims.length) return ['trims', ...trims.map((one) => String(rendererPorts.values.resolve(one, context, scope)))]
  const binding = bindingOf(layer)!
  const value = binding.resolvedValue ?? rendererPorts.values.resolve({ binding, layer }, context, scope)
  return [binding.template ? 'bound' : 'sourced', typeof value === 'string' ? value : JSON.stringify(value ?? '')]
}
