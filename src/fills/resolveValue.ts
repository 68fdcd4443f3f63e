import type { Swatch, SwatchRef } from './swatchRef.ts'

export type ResolvableSwatch = Pick<Swatch, 'value'> &
  Partial<Pick<Swatch, 'kind' | 'modes' | 'roleSlot' | 'roleSlots'>>
export type SwatchTable = Readonly<Record<string, ResolvableSwatch>>

/** Values behind swatch references, themes and languages while a layer list is drawn. */
export interface ResolverContext {
  activeLanguage?: string
  primaryLanguage?: string
  activeBrandId?: string | null
  /** Absent for the default mode. */
  activeMode?: string
  activeThemeId?: string | null
  /** By theme, brand and swatch id. */
  themeSwatches?: Readonly<Record<string, SwatchTable>>
  projectSwatches?: SwatchTable
  brandSwatches?: Readonly<Record<string, SwatchTable>>
  /** By brand: which of its swatches fills a role such as "colors.accent". */
  brandKits?: Readonly<Record<string, unknown>>
}
/** What is live in this window: values by the provider that publishes them, and their id there. */
export interface ResolveScope {
  providers: ReadonlyMap<string, { variables: ReadonlyMap<string, { value: unknown }> }>
}

type Fields = Record<string, unknown>
const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const own = (holder: unknown, key: string): unknown =>
  isFields(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined

export const roleSlotsOf = ({ roleSlots, roleSlot }: Pick<ResolvableSwatch, 'roleSlot' | 'roleSlots'>): string[] =>
  roleSlots ?? (roleSlot ? [roleSlot] : [])

function findBrandRole(role: string, brandId: string, { brandKits, brandSwatches }: ResolverContext) {
  const entry = role.split('.').reduce<unknown>(own, brandKits?.[brandId])
  // Logos and photos hold their reference beside other fields.
  const id = own(own(entry, 'assetRef') ?? entry, 'swatchId')
  return typeof id === 'string' ? own(brandSwatches?.[brandId], id) : undefined
}

/** The swatch that a reference means now; null when there is none. */
export function findSwatch(reference: SwatchRef, context: ResolverContext): ResolvableSwatch | null {
  const { activeBrandId, activeThemeId, themeSwatches, brandSwatches, projectSwatches } = context
  let found: unknown
  if ('themeRole' in reference)
    found = Object.values(themeSwatches?.[activeThemeId ?? ''] ?? {}).find((swatch) =>
      roleSlotsOf(swatch).includes(reference.themeRole),
    )
  else if ('brandRole' in reference)
    found = findBrandRole(reference.brandRole, reference.brandId ?? activeBrandId ?? '', context)
  else {
    const lent = reference.source === 'brand' ? brandSwatches?.[reference.brandId ?? activeBrandId ?? ''] : undefined
    found = own(lent ?? projectSwatches, reference.swatchId)
  }
  return (found as ResolvableSwatch | undefined) ?? null
}

function valueOfSwatch(reference: SwatchRef, context: ResolverContext): unknown {
  const swatch = findSwatch(reference, context)
  const value = own(swatch?.modes, context.activeMode ?? '') ?? swatch?.value ?? null
  const changed = 'swatchId' in reference ? reference.overrides?.values : undefined
  return changed && isFields(value) ? { ...value, values: { ...(value['values'] as object), ...changed } } : value
}

export interface Variable {
  providerId: string
  variableId: string
}
const isVariable = (value: unknown): value is Variable =>
  typeof own(value, 'providerId') === 'string' && typeof own(value, 'variableId') === 'string'
/** Undefined when nobody publishes it; null is a value. */
const liveValue = ({ providerId, variableId }: Variable, scope: ResolveScope | undefined): unknown =>
  scope?.providers.get(providerId)?.variables.get(variableId)?.value

const asText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''

const templateTokens = /\{([^{}.:]+)[.:]([^{}]+)\}/g
/** Puts live values into "{provider.variable}"; null when one is missing, since half a sentence must not be shown. */
export function fillTemplate(template: string, scope: ResolveScope | undefined): string | null {
  let isComplete = true
  const text = template.replace(templateTokens, (_token, providerId: string, variableId: string) => {
    const value = liveValue({ providerId, variableId }, scope)
    if (value === undefined) isComplete = false
    return asText(value)
  })
  return isComplete ? text : null
}

const isSwatchRef = (reference: Fields): boolean =>
  ['swatchId', 'themeRole', 'brandRole'].some((key) => typeof reference[key] === 'string')

/**
 * The value behind any reference that a layer can hold; null when nothing resolves. Files of other projects are looked
 * for on the disk by whoever loads them: here such a reference gives what stands in for them.
 */
export function resolveValueRef(reference: unknown, context: ResolverContext = {}, scope?: ResolveScope): unknown {
  if (!isFields(reference)) return null
  if ('literal' in reference) return reference['literal'] ?? null
  if (isSwatchRef(reference)) return valueOfSwatch(reference as SwatchRef, context)
  const { binding, variable } = reference
  const fallback = reference['fallback'] ?? own(binding, 'fallback') ?? null
  const template = own(binding, 'template')
  if (typeof template === 'string') return fillTemplate(template, scope) ?? fallback
  const live = [binding, own(binding, 'provider'), variable, reference].find(isVariable)
  return (live && liveValue(live, scope)) ?? fallback
}

/** The colour to paint: that of the reference, else the one beside it. */
export function resolveColorRef(
  reference: unknown,
  literal: string,
  context?: ResolverContext,
  scope?: ResolveScope,
): string {
  const value = reference ? resolveValueRef(reference, context, scope) : null
  return typeof value === 'string' && value ? value : literal
}

/**
 * Every reference that a record holds, however deep. Cached by record: whoever changes one makes a new one, in which all
 * the others stay.
 */
const referencesIn = new WeakMap<object, readonly Fields[]>()
const none: readonly Fields[] = []
function collectReferences(record: object): readonly Fields[] {
  const known = referencesIn.get(record)
  if (known) return known
  const found: Fields[] = []
  if (isFields(record) && (isSwatchRef(record) || isVariable(record) || 'template' in record)) found.push(record)
  for (const value of Object.values(record))
    if (typeof value === 'object' && value !== null) found.push(...collectReferences(value))
  referencesIn.set(record, found.length ? found : none)
  return found
}
const collectSwatchRefs = (record: object): SwatchRef[] =>
  collectReferences(record).filter(isSwatchRef) as unknown as SwatchRef[]
/**
 * What the swatches behind these records look like now; empty for records that follow none. A swatch that they don't use
 * changes nothing here, so it has nothing drawn anew.
 */
export function followedValues(records: readonly object[], context: ResolverContext): string {
  const references = records.flatMap(collectSwatchRefs)
  return references.length ? JSON.stringify(references.map((reference) => resolveValueRef(reference, context))) : ''
}
/** Whether the picture changes with values that are live in this window. */
export const fillsUseLiveValues = (fills: readonly object[]): boolean =>
  fills.some((fill) => collectReferences(fill).some((reference) => !isSwatchRef(reference)))

function variablesNamedBy(reference: Fields): Variable[] {
  if (isVariable(reference)) return [{ providerId: reference.providerId, variableId: reference.variableId }]
  const { template } = reference
  if (typeof template !== 'string') return []
  return [...template.matchAll(templateTokens)].map((token) => ({ providerId: token[1]!, variableId: token[2]! }))
}
/** The live values that these records follow, each once. */
export function liveVariablesOf(records: readonly object[]): Variable[] {
  const all = records.flatMap(collectReferences).flatMap(variablesNamedBy)
  return all.length ? [...new Map(all.map((one) => [`${one.providerId}:${one.variableId}`, one])).values()] : all
}
