import { liveVariablesOf, type ResolverContext, type SwatchTable } from '../fills/resolveValue.ts'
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
  enabled?: boolean
  template?: string
  source?: string
  sourceLayer?: string
  resolvedValue?: string
  hideWhenEmpty?: boolean
}
const bindingOf = (layer: Layer) => (layer.text?.dataBinding ?? null) as DataBinding | null

const followsWords = (binding: DataBinding | null): binding is DataBinding =>
  binding?.enabled !== false && (!!binding?.template || (binding?.source === 'layer' && !!binding.sourceLayer))

/** What a shape's portion follows, such as the time that is left. */
const trimReferences = ({ shape }: Layer): unknown[] =>
  ['trimStartRef', 'trimEndRef', 'trimOffsetRef'].flatMap((name) => shape?.[name] ?? [])

export const readsLiveTokens = (layer: Layer): boolean =>
  trimReferences(layer).length > 0 || followsWords(bindingOf(layer)) || liveVariablesOf([layer]).length > 0

/** The words that a text is bound to; undefined where it shows its own. */
export function boundWords(layer: Layer, context: ResolverContext, scope: unknown): string | undefined {
  const binding = bindingOf(layer)
  if (!followsWords(binding)) return undefined
  const value = binding.resolvedValue ?? rendererPorts.values.resolve({ binding, layer }, context, scope)
  if (value === null || value === undefined) return binding.hideWhenEmpty ? '' : undefined
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/** What a layer's words, colours, pictures and portions follow right now; empty for one that is bound to nothing. */
export function boundValueParts(layer: Layer, context: ResolverContext, scope: unknown): string[] {
  if (!readsLiveTokens(layer)) return []
  const values = [...trimReferences(layer), ...liveVariablesOf([layer])].map((one) =>
    rendererPorts.values.resolve(one, context, scope),
  )
  return ['bound', JSON.stringify([boundWords(layer, context, scope), values])]
}
