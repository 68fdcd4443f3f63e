import type { MultilingualValue, TextValue } from './textValue.ts'

interface LanguageTexts {
  values?: Record<string, string>
  locked?: Record<string, boolean>
}

const without = <T>(record: Record<string, T> | undefined, key: string): Record<string, T> =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([name]) => name !== key))
const isEmpty = (record: object | undefined) => !record || Object.keys(record).length === 0

/** Older values hold the texts without `values` around them. */
const textsOf = (literal: MultilingualValue): LanguageTexts =>
  typeof literal.values === 'object' ? (literal as LanguageTexts) : { values: literal as Record<string, string> }

/** Without `lock` the language stays locked or unlocked, as it was. */
function withLanguage(texts: LanguageTexts, language: string, text: string, lock?: boolean): LanguageTexts {
  const { locked: before, ...rest } = texts
  const locked = lock === undefined ? before : { ...without(before, language), ...(lock && { [language]: true }) }
  return { ...rest, values: { ...texts.values, [language]: text }, ...(!isEmpty(locked) && { locked: locked! }) }
}

export interface LanguageTextOptions {
  /** Of a text that has no languages yet. */
  primaryLanguage: string
  /** Keeps translations from replacing the text. */
  lock?: boolean
}
/** What is filled from outside stays as it is. */
export function setTextValueLanguage(
  value: TextValue | null | undefined,
  language: string,
  text: string,
  { primaryLanguage, lock }: LanguageTextOptions,
): TextValue | null | undefined {
  if (value === null || value === undefined || typeof value === 'string') {
    const values = value ? { [primaryLanguage]: value } : {}
    return { literal: withLanguage({ values }, language, text, lock) as MultilingualValue }
  }
  if ('literal' in value)
    return { ...value, literal: withLanguage(textsOf(value.literal), language, text, lock) as MultilingualValue }
  if (!('swatchId' in value)) return value
  return { ...value, overrides: withLanguage((value.overrides ?? {}) as LanguageTexts, language, text, lock) }
}

const hasLanguage = ({ values, locked }: LanguageTexts, language: string) =>
  language in (values ?? {}) || language in (locked ?? {})

/** The value itself when it has no text in that language. */
export function removeTextValueLanguage<T extends TextValue | null | undefined>(value: T, language: string): T {
  if (typeof value !== 'object' || value === null) return value
  if ('literal' in value) {
    const { locked: before, values, ...rest } = textsOf(value.literal)
    if (!hasLanguage({ values, locked: before } as LanguageTexts, language)) return value
    const locked = without(before, language)
    const literal = { ...rest, values: without(values, language), ...(!isEmpty(locked) && { locked }) }
    return { ...value, literal }
  }
  const overrides = ('overrides' in value ? value.overrides : undefined) as LanguageTexts | undefined
  if (!overrides || !hasLanguage(overrides, language)) return value
  const [values, locked] = [without(overrides.values, language), without(overrides.locked, language)]
  const { overrides: _removed, ...reference } = value as { overrides?: unknown }
  const kept = { ...(!isEmpty(values) && { values }), ...(!isEmpty(locked) && { locked }) }
  return { ...reference, ...(!isEmpty(kept) && { overrides: kept }) } as T
}
