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

type Uniforms = Record<string, number | number[]>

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

const lensUniforms = (values: Uniforms, { count }: ParamMap): Uniforms => ({
  ...values,
  // The slider begins at two, but a file may ask for one.
  u_count: Math.round(numberOf(count, 35, 1, 50)),
})

const ditherUniforms = (values: Uniforms): Uniforms => ({
  ...values,
  u_colorSteps: Math.round(Number(values['u_colorSteps'])),
})

function halftoneUniforms({ u_scale: density, u_angle: angle, ...values }: Uniforms, params: ParamMap): Uniforms {
  // A slide of the usual width has this many cells across at full density.
  const cells = isCmyk(params) ? 400 : 300
  return {
    ...values,
    u_size: 1920 / (cells * Number(density)),
    u_rotation: Number(angle) + (isCmyk(params) ? 0 : Math.PI / 4),
  }
}

/** Each parameter under its own name: `grainMixer` as `u_grainMixer`. */
function uniformsOf(type: string, params: ParamMap, options: EffectOptions): Uniforms {
  const entries = getEffectParamDefs(type)!.map((param) => [`u_${param.key}`, uniformOf(param, params, options)])
  const values: Uniforms = Object.fromEntries(entries)
  if (type === 'dither') return ditherUniforms(values)
  if (type === 'lens') return lensUniforms(values, params)
  return type === 'dot' ? halftoneUniforms(values, params) : values
}

const programs: Record<string, string> = {
  dot: dotsCode,
  lens: lensCode,
  dither: ditherCode,
  'paper-texture': paperTextureCode,
}

function updatePaperEffectUniforms(filter: ShaderFilter, type: string, params: ParamMap, options: EffectOptions): void {
  Object.assign(filter.values, uniformsOf(type, params, options))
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
  return [
    followTime(filter, options, (seconds) =>
      updatePaperEffectUniforms(filter, type, applyParamDrift(params, effect?.drift, seconds), options),
    ),
  ]
}
