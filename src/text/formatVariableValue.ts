export interface ValueFormatOptions {
  locale?: string
  currency?: string
  nowMs?: number
}
const ordinalSuffixes: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }
const clockTime = { hour: 'numeric', minute: '2-digit' } as const

const formats: Record<string, (value: number, options: ValueFormatOptions) => string> = {
  number: String,
  comma: (value, { locale }) => value.toLocaleString(locale),
  currency: (value, { locale, currency = 'USD' }) => value.toLocaleString(locale, { style: 'currency', currency }),
  percent: (value) => `${value}%`,
  ordinal: (value) =>
    `${value}${ordinalSuffixes[new Intl.PluralRules('en', { type: 'ordinal' }).select(value)] ?? 'th'}`,
  countdown(value) {
    const seconds = Math.max(0, Math.floor(value))
    return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  },
  relative(value, { nowMs = Date.now() }) {
    const minutes = Math.round((value - nowMs) / 60_000)
    if (minutes === 0) return 'just now'
    return minutes > 0 ? `in ${minutes} min` : `${-minutes} min ago`
  },
  time: (value, { locale }) => new Date(value).toLocaleTimeString(locale, clockTime),
  date: (value, { locale }) => new Date(value).toLocaleDateString(locale),
  datetime: (value, { locale }) => new Date(value).toLocaleString(locale),
}

/** A live value as a text shows it. What is no number stays as it is, whatever the kind. */
export function formatVariableValue(
  value: string | number | null | undefined,
  kind?: unknown,
  options: ValueFormatOptions = {},
): string {
  const plain = String(value ?? '')
  const format = typeof kind === 'string' && Object.hasOwn(formats, kind) ? formats[kind] : undefined
  return format && plain.trim() && Number.isFinite(Number(plain)) ? format(Number(plain), options) : plain
}
