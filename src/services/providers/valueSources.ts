import type { ItemBinding, Providers, ValueSource } from './records.ts'

export const MISSING_VALUE = '--'
const tokens = /\{([^{}:]+):([^{}]+)\}/g

/** Puts values in the place of "{provider:variable}". */
export const fillProviderTokens = (
  template: string,
  lookup: (providerId: string, variableId: string) => string | null | undefined,
): string =>
  template.replace(
    tokens,
    (_token, providerId: string, variableId: string) => lookup(providerId, variableId) ?? MISSING_VALUE,
  )

/** The variable's value when there is one, else the feedback's. */
export function boundValue(providers: Providers, { providerId, variableId = '', feedbackId = '' }: ItemBinding) {
  const provider = providers.get(providerId)
  return provider?.variables.get(variableId)?.value ?? provider?.feedbackValues.get(feedbackId)?.value
}

export function valueOfSource(providers: Providers, source: ValueSource | null | undefined): unknown {
  if (source?.type === 'static') return source.value
  if (source?.type === 'binding') return boundValue(providers, source.binding)
  if (source?.type !== 'template') return undefined
  return fillProviderTokens(source.template, (providerId, variableId) =>
    (boundValue(providers, { providerId, variableId }) as string | number | undefined)?.toString(),
  )
}

export function providersOfSource(source: ValueSource | null | undefined): string[] {
  if (source?.type === 'binding') return [source.binding.providerId]
  return source?.type === 'template' ? [...source.template.matchAll(tokens)].map(([, providerId]) => providerId!) : []
}

export interface FeedbackCondition {
  providerId: string
  feedbackId?: string
  variableId?: string
  operator: string
  value: unknown
}
export type ConditionLookup = (providerId: string, feedbackId?: string, variableId?: string) => unknown

export function evaluateFeedbackCondition(condition: FeedbackCondition, lookup: ConditionLookup): boolean {
  const { providerId, feedbackId, variableId, operator, value: wanted } = condition
  const value = lookup(providerId, feedbackId, variableId)
  if (value === undefined || value === null) return false
  if (operator === 'equals') return value === wanted
  if (operator === 'notEquals') return value !== wanted
  if (operator === 'contains') return typeof value === 'string' && typeof wanted === 'string' && value.includes(wanted)
  if (typeof value !== 'number' || typeof wanted !== 'number') return false
  return operator === 'greaterThan' ? value > wanted : operator === 'lessThan' && value < wanted
}
