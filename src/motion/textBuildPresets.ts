import type { EasingName } from './easings.ts'
import type { TextBuildCharacteristics } from './resolved.ts'

export interface TextBuildPreset {
  name: string
  durationMs: number
  staggerMs: number
  easing: EasingName
  characteristics: TextBuildCharacteristics
  holdMs?: number
  outDurationMs?: number
  distanceEm?: number
}

const fadeIn = (capMs?: number): NonNullable<TextBuildCharacteristics['fade']> => ({ from: 0, ...(capMs && { capMs }) })
const rise = (distanceEm: number) => ({ direction: 'up', distanceEm })

const presets: TextBuildPreset[] = [
  { name: 'none', durationMs: 0, staggerMs: 0, easing: 'linear', characteristics: { granularity: 'block' } },
  {
    name: 'fade',
    durationMs: 500,
    staggerMs: 0,
    easing: 'easeOutCubic',
    characteristics: { granularity: 'block', fade: fadeIn() },
  },
  {
    name: 'rise-line',
    durationMs: 650,
    staggerMs: 120,
    easing: 'easeOutQuint',
    distanceEm: 1.2,
    characteristics: { granularity: 'line', mask: 'line', move: rise(1.2), fade: fadeIn(140) },
  },
  {
    name: 'rise-word',
    durationMs: 520,
    staggerMs: 60,
    easing: 'easeOutCubic',
    distanceEm: 0.6,
    characteristics: { granularity: 'word', move: rise(0.6), fade: fadeIn(300) },
  },
  {
    name: 'pop-word',
    durationMs: 420,
    staggerMs: 60,
    easing: 'easeOutBack',
    characteristics: { granularity: 'word', fade: fadeIn(160), scale: { from: 0.6 } },
  },
  {
    name: 'cascade-char',
    durationMs: 380,
    staggerMs: 24,
    easing: 'easeOutCubic',
    distanceEm: 0.4,
    characteristics: { granularity: 'char', move: rise(0.4), fade: fadeIn(240) },
  },
  {
    name: 'tracking-char',
    durationMs: 900,
    staggerMs: 0,
    easing: 'easeOutQuint',
    distanceEm: 0.25,
    characteristics: {
      granularity: 'char',
      move: { direction: 'from-center', distanceEm: 0.25 },
      fade: { ...fadeIn(500), easing: 'easeOutCubic' },
    },
  },
]
export const textBuildPresetTable: ReadonlyMap<string, TextBuildPreset> = new Map(
  presets.map((preset) => [preset.name, preset]),
)

export const easingOptions: { value: EasingName; label: string }[] = [
  { value: 'linear', label: 'Even' },
  { value: 'easeOutCubic', label: 'Soft' },
  { value: 'easeOutQuint', label: 'Swift' },
  { value: 'easeOutBack', label: 'Bouncy' },
  { value: 'easeInOutCubic', label: 'Smooth' },
]
export type TimingControl = { key: string; label: string } & (
  | {
      kind: 'slider'
      min: number
      max: number
      step: number
      suffix: 's' | 'ms' | 'em' | '%/s'
      decimals: number
      default: number
    }
  | { kind: 'select'; options: typeof easingOptions; default: string }
)

/** What an editor offers for a preset's timing. */
export function textBuildTimingControls(preset: TextBuildPreset): TimingControl[] {
  const slider = (
    key: string,
    label: string,
    [min, max, step]: [number, number, number],
    suffix: 's' | 'ms' | 'em',
    decimals: number,
    value: number | undefined,
  ): TimingControl[] =>
    value === undefined ? [] : [{ key, label, kind: 'slider', min, max, step, suffix, decimals, default: value }]
  return [
    ...slider('durationMs', 'Duration', [50, 3000, 50], 's', 2, preset.durationMs),
    ...slider('staggerMs', 'Stagger', [0, 400, 5], 'ms', 0, preset.staggerMs),
    ...slider('riseEm', 'Distance', [0.25, 3, 0.05], 'em', 2, preset.distanceEm),
    ...slider('holdMs', 'Hold', [0, 20_000, 100], 's', 1, preset.holdMs),
    ...slider('outDurationMs', 'Fall back', [0, 3000, 50], 's', 2, preset.outDurationMs),
    { key: 'easing', label: 'Easing', kind: 'select', options: easingOptions, default: preset.easing },
  ]
}
