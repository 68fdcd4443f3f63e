/** One control of an effect. */
export type EffectParamDef = {
  key: string
  label: string
  /** "advanced" ones show after "All settings". */
  tier?: 'primary' | 'advanced'
  /** Shown only while each of these other parameters has this value. */
  when?: Readonly<Record<string, number | boolean | string>>
} & (
  | {
      kind: 'slider'
      min: number
      max: number
      step: number
      suffix: string
      default: number
      /** 100 for a fraction that is shown in percent. */
      shownTimes?: number
    }
  | { kind: 'angle'; default: number; /** Stored in degrees otherwise. */ unit?: 'rad' }
  | { kind: 'choice'; options: readonly [value: string | number, label: string][]; default: string | number }
  | { kind: 'color'; default: string }
  | { kind: 'toggle'; default: boolean }
)

export const slider = (
  key: string,
  label: string,
  [min, max, step = 1]: readonly [min: number, max: number, step?: number],
  initial: number,
  suffix = '',
) => ({ kind: 'slider' as const, key, label, min, max, step, suffix, default: initial })

export const percent = (key: string, label: string, initial: number, max = 100) =>
  slider(key, label, [0, max], initial, '%')
export const signed = (key: string, label: string, initial = 0) => slider(key, label, [-100, 100], initial)
export const pixels = (key: string, label: string, initial: number, max = 100) =>
  slider(key, label, [0, max], initial, 'px')

const plain =
  <Kind extends string, Value>(kind: Kind) =>
  (key: string, label: string, initial: Value) => ({ kind, key, label, default: initial })
export const angle = plain<'angle', number>('angle')
export const color = plain<'color', string>('color')
export const toggle = plain<'toggle', boolean>('toggle')

/** The first of the labels by value is chosen at first. */
export function choice(key: string, label: string, labels: Record<string, string>) {
  const options = Object.entries(labels)
  return { kind: 'choice' as const, key, label, options, default: options[0]![0] }
}

export const advanced = (param: EffectParamDef): EffectParamDef => ({ ...param, tier: 'advanced' })

/** A choice that is stored as a number: the labels count up from `first`. */
export function numberedChoice(key: string, label: string, labels: string[], initial: number, first = 0) {
  const options = labels.map((text, index): [number, string] => [first + index, text])
  return { kind: 'choice' as const, key, label, options, default: initial }
}

export const isParamShown = ({ when = {} }: EffectParamDef, values: Readonly<Record<string, unknown>>): boolean =>
  Object.entries(when).every(([key, wanted]) => values[key] === wanted)
