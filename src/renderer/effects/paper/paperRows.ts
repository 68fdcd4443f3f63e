import type { Filter } from 'pixi.js'
import { getEffectParamDefs, mergeEffectParams } from '../../../fills/effectCatalog.ts'
import type { EffectParamDef } from '../../../fills/effectParams.ts'
import type { Fill, ParamMap } from '../../../fills/fill.ts'
import { toRgba } from '../../../fills/paletteColors.ts'
import { applyParamDrift } from '../../../fills/parameterSchemas.ts'
import type { EffectOptions } from '../../ports.ts'
import { followTime } from '../placement.ts'
import { numberOf, radiansOf, textOf, type Settings } from '../settings.ts'
import { ShaderFilter } from '../ShaderFilter.ts'
import { ditherCode } from './dither.ts'
import { cmykCode, dotsCode } from './halftone.ts'
import { lensCode } from './lens.ts'
import { paperTextureCode } from './paperTexture.ts'

/** Percent as fractions, angles in radians, switches as 0 and 1. */
function uniformOf(param: EffectParamDef, params: ParamMap, { resolveColor }: EffectOptions): number | number[] {
  const value = params[param.key]
  if (param.kind === 'toggle') return Number(typeof value === 'boolean' ? value : param.default)
  if (param.kind === 'choice') return numberOf(value, Number(param.default))
  if (param.kind === 'angle') return param.unit === 'rad' ? numberOf(value, 0) : radiansOf(value, param.default)
  if (param.kind === 'slider')
    return numberOf(value, param.default, param.min, param.max) / (param.suffix === '%' ? 100 : 1)
  const { color = value, colorRef = params[`${param.key}Ref`] } = (
    typeof value === 'object' ? (value ?? {}) : {}
  ) as Settings
  return toRgba(resolveColor(colorRef, textOf(color, param.default)))
}

const isCmyk = (params: ParamMap) => params['mode'] === 1

/** Each parameter under its own name: `grainMixer` as `uGrainMixer`. */
function uniformsOf(type: string, params: ParamMap, options: EffectOptions): Record<string, number | number[]> {
  const entries = getEffectParamDefs(type)!.map((param) => [
    `u${param.key[0]!.toUpperCase()}${param.key.slice(1)}`,
    uniformOf(param, params, options),
  ])
  // Every filter has a uniform `uScale` of its own.
  const { uScale: density, ...values } = Object.fromEntries(entries)
  if (type === 'dither') return { ...values, uColorSteps: Math.round(values.uColorSteps) }
  // The slider begins at two, but a file may ask for one.
  if (type === 'lens') return { ...values, uCount: Math.round(numberOf(params['count'], 35, 1, 50)) }
  if (type !== 'dot') return values
  // A slide of the usual width has this many cells across at full density.
  const cells = isCmyk(params) ? 400 : 300
  return { ...values, uCell: 1920 / (cells * density), uAngle: values.uAngle + (isCmyk(params) ? 0 : Math.PI / 4) }
}

const programs: Record<string, string> = {
  dot: dotsCode,
  lens: lensCode,
  dither: ditherCode,
  'paper-texture': paperTextureCode,
}

/** The filter of a halftone, lens, dither or paper texture; null for every other row. */
export function buildPaperEffectFilter({ type, effect }: Fill, options: EffectOptions): Filter[] | null {
  if (!Object.hasOwn(programs, type)) return null
  const params = mergeEffectParams(type, effect?.params)
  const [name, code] = type === 'dot' && isCmyk(params) ? ['halftone-cmyk', cmykCode] : [type, programs[type]!]
  const filter = new ShaderFilter(`paper-filter-${name}`, code, uniformsOf(type, params, options), {
    frame: options.area,
  })
  if (!Object.keys(effect?.drift ?? {}).length) return [filter]
  const advance = (seconds: number) =>
    Object.assign(filter.values, uniformsOf(type, applyParamDrift(params, effect?.drift, seconds), options))
  return [followTime(filter, options, advance)]
}
