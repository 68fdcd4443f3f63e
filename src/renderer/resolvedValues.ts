import type { ResolverContext, SwatchTable } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import { rendererPorts } from './ports.ts'

/** Components hold layers of their own, and nothing that is drawn follows them. */
const valueParts = (prefix: string, swatches: SwatchTable = {}): string[] =>
  Object.keys(swatches)
    .sort()
    .filter((id) => swatches[id]!.kind !== 'component')
    .flatMap((id) => {
      const { value, modes, roleSlot, roleSlots } = swatches[id]!
      return [prefix, id, JSON.stringify([value, modes, roleSlots ?? roleSlot])]
    })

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
    context.brandKits ? JSON.stringify(context.brandKits) : '',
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
  return [
    binding.template ? 'bound' : 'sourced',
    typeof value === 'string' ? value : value === null || value === undefined ? '' : JSON.stringify(value),
  ]
}
