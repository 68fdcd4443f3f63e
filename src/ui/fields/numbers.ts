export interface NumberRules {
  min?: number | undefined
  max?: number | undefined
  decimals?: number | undefined
  step?: number | undefined
}

/** Without "-0" and the traces of binary fractions. */
const roundTo = (value: number, decimals = 0): number => Number(value.toFixed(decimals)) || 0
export const formatNumber = (value: number, decimals = 0): string => String(roundTo(value, decimals))

/** As many as the step is written with. */
export const decimalsOfStep = (step: number): number => (step < 1 ? (String(step).split('.')[1]?.length ?? 2) : 0)

export const isWithin = (value: number, { min = -Infinity, max = Infinity }: NumberRules): boolean =>
  value >= min && value <= max
export const clamp = (value: number, { min = -Infinity, max = Infinity }: NumberRules) =>
  Math.min(max, Math.max(min, value))

/** A decimal comma is as good as a point. Empty text counts as 0; null is no number. */
export function readNumber(text: string): number | null {
  const plain = text.trim().replace(',', '.')
  if (!/^[-+]?(\d+\.?\d*|\.\d+)?$/.test(plain) || /^[-+]$/.test(plain)) return null
  return Number(plain)
}

/** What a finished edit means; null refuses it. Who `clamps` takes "12px" as 12, and too much as the most. */
export function readFinished(text: string, rules: NumberRules, clamps = false): number | null {
  const value = readNumber(text) ?? (clamps ? Number.parseFloat(text) : Number.NaN)
  if (!Number.isFinite(value)) return null
  return clamps || isWithin(value, rules) ? clamp(value, rules) : null
}

/** What is written while somebody types: half a number changes nothing yet. */
export function readWhileTyping(text: string, rules: NumberRules): number | null {
  const value = text.trim() ? readNumber(text) : null
  return value !== null && isWithin(value, rules) ? value : null
}

export interface StepKeys {
  shiftKey: boolean
  altKey: boolean
}
/** Shift takes ten steps at once, Alt a tenth of one, as far as the decimals show it. */
export function modifiedStep({ step = 1, decimals = 0 }: NumberRules, { shiftKey, altKey }: StepKeys): number {
  if (altKey) return Math.max(step / 10, 10 ** -decimals)
  return shiftKey ? step * 10 : step
}
export const stepped = (from: number, by: number, rules: NumberRules): number =>
  roundTo(clamp(from + by, rules), rules.decimals)
