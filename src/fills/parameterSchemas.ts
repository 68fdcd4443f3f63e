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

export const range = (
  key: string,
  label: string,
  [min, max, step]: readonly [min: number, max: number, step: number],
  initial: number,
): ManifestParamDef => ({ key, label, type: 'range', min, max, step, default: initial, tier: 'primary' })

/** From 0 to 1. */
export const share = (key: string, label: string, initial: number) => range(key, label, [0, 1, 0.01], initial)

export function select(key: string, label: string, labels: Record<string, string>, initial?: string): ManifestParamDef {
  const options = Object.entries(labels)
  return { key, label, type: 'select', options, default: initial ?? options[0]![0], tier: 'primary' }
}

export const underAllSettings = (...params: ManifestParamDef[]): ManifestParamDef[] =>
  params.map((param) => ({ ...param, tier: 'advanced' }))

/** The controls that place a picture in its frame. */
export const buildTransformParamDefs = ({ fit, scale = 1 }: { fit?: boolean; scale?: number } = {}) =>
  underAllSettings(
    range('scale', 'Scale', [0.01, 5, 0.01], scale),
    range('rotation', 'Rotation', [0, 360, 1], 0),
    range('offsetX', 'Offset X', [-1, 1, 0.01], 0),
    range('offsetY', 'Offset Y', [-1, 1, 0.01], 0),
    ...(fit ? [select('fit', 'Fit', { contain: 'Contain', cover: 'Cover' })] : []),
  )

export const defaultParamsOf = (params: readonly ManifestParamDef[]): ParamMap =>
  Object.fromEntries(params.map((param) => [param.key, param.default]))

/** A named starting point. Its `params` are laid over the defaults. */
export interface ManifestPreset {
  name: string
  /** Six hex digits each, or eight with the opacity last. */
  palette?: readonly string[]
  params: ParamMap
}

/** The colours are written one after the other, with spaces between. */
export const preset = (name: string, colors: string, params: ParamMap = {}): ManifestPreset => ({
  name,
  ...(colors && { palette: colors.split(' ') }),
  params,
})

export interface ManifestLicense {
  name: string
  /** To be shown where the look is edited. */
  notice: string
}
export const PAPER_LICENSE: ManifestLicense = {
  name: 'Apache-2.0',
  notice: 'Powered by Paper Shaders https://shaders.paper.design',
}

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
