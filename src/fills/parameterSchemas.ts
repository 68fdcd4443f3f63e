import type { ParamDrift, ParamMap } from './fill.ts'

/** One control of a generator or a warp, as its manifest describes it. */
export interface ManifestParamDef {
  key: string
  label: string
  type: 'range' | 'select'
  min?: number
  max?: number
  step?: number
  options?: (readonly [value: string, label: string])[]
  default: number | string
  tier: 'primary' | 'advanced'
}

const range = (key: string, label: string, min: number, max: number, step: number, initial: number) =>
  ({ key, label, type: 'range', min, max, step, default: initial, tier: 'advanced' }) as const

/** The controls that place a picture in its frame. */
export const buildTransformParamDefs = ({ fit }: { fit?: boolean } = {}): ManifestParamDef[] => [
  range('scale', 'Scale', 0.01, 5, 0.01, 1),
  range('rotation', 'Rotation', 0, 360, 1, 0),
  range('offsetX', 'Offset X', -1, 1, 0.01, 0),
  range('offsetY', 'Offset Y', -1, 1, 0.01, 0),
  ...(fit
    ? [
        {
          key: 'fit',
          label: 'Fit',
          type: 'select' as const,
          options: [['contain', 'Contain'] as const, ['cover', 'Cover'] as const],
          default: 'contain',
          tier: 'advanced' as const,
        },
      ]
    : []),
]

/**
 * Numbers that swing about their stored value while time passes, by `amount` of it; about 0 by `amount` itself. The same
 * map comes back when nothing drifts: whoever draws compares it to see whether there is anything new.
 */
export function applyParamDrift<T extends ParamMap>(
  params: T,
  drift: Readonly<Record<string, ParamDrift>> | null | undefined,
  timeSeconds: number,
): T {
  const moved = Object.entries(drift ?? {}).flatMap(([key, { amount, period }]) => {
    const value = params[key]
    if (typeof value !== 'number' || !(amount > 0) || !(period > 0)) return []
    const reach = amount * (Math.abs(value) || 1)
    return [[key, value + reach * Math.sin((2 * Math.PI * timeSeconds) / period)]]
  })
  return moved.length ? { ...params, ...Object.fromEntries(moved) } : params
}
