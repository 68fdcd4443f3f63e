import { CrossHatchFilter, CRTFilter, EmbossFilter, GodrayFilter, OldFilmFilter } from 'pixi-filters'
import type { Filter } from 'pixi.js'
import { getEffectDefaultParams, mergeEffectParams } from '../../fills/effectCatalog.ts'
import type { Fill } from '../../fills/fill.ts'
import { applyParamDrift } from '../../fills/parameterSchemas.ts'
import type { EffectOptions } from '../ports.ts'
import { createGaussianBlur, createZoomBlur, gaussianCode } from './blurs.ts'
import { followTime } from './placement.ts'
import { numberOf, radiansOf } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

/** Answers a parameter of the row as a number. */
type Read = (key: string) => number
type Builder = (read: Read, options: EffectOptions) => Filter[]

const centerOf = (read: Read) => [read('centerX') / 100, read('centerY') / 100]
const sharp = <Kind extends Filter>(filter: Kind): Kind => Object.assign(filter, { resolution: 'inherit' })
/** Never 0: that gives no grain, but darkens the whole picture. */
const seedAt = (seconds: number) => ((Math.floor(seconds * 24) + 1) * 0.618034) % 1

const brightsCode = `vec4 shade(vec2 uv) {
  vec4 base = tap(uv);
  return base * smoothstep(uThreshold - 0.02, uThreshold + 0.02, luma(straight(base)));
}`
const bloomCode = `vec4 shade(vec2 uv) {
  vec4 base = tap(uv);
  vec4 bloom = readMap(uv) * uBloomScale;
  return covered(straight(saturate(vec4(base.rgb * uBrightness, base.a) + bloom)), saturate(base.a + bloom.a));
}`

const bloom: Builder = (read) => {
  const brights = new ShaderFilter('bloom-brights', brightsCode, { uThreshold: read('threshold') / 100 })
  const values = { uBloomScale: read('bloomScale') / 100, uBrightness: read('brightness') / 100 }
  return [new ShaderFilter('bloom', bloomCode, values, { map: [brights, ...createGaussianBlur(read('blur'))] })]
}

/** Moves what lies within `uRadius` of the centre; `share` is 1 there and 0 at the rim. */
const bend = (moved: string) => `vec4 shade(vec2 uv) {
  vec2 away = placeOf(uv) - uCenter * uFrame;
  float share = saturate(1.0 - length(away) / max(uRadius, 0.001));
  return tap(uvOf(uCenter * uFrame + ${moved}));
}`

const bulgePinch: Builder = (read, { area: frame }) => {
  const values = { uCenter: [0.5, 0.5], uRadius: read('radius'), uStrength: read('strength') / 100 }
  const code = bend('away * (1.0 - 0.75 * uStrength * smoothstep(0.0, 1.0, share))')
  return values.uStrength ? [new ShaderFilter('bulge-pinch', code, values, { frame })] : []
}

const twist: Builder = (read, { area: frame }) => {
  const values = { uCenter: centerOf(read), uRadius: read('radius'), uAngle: radiansOf(read('twist')) }
  return values.uAngle
    ? [new ShaderFilter('twist', bend('turned(away, share * share * uAngle)'), values, { frame })]
    : []
}

const splitCode = `vec4 shade(vec2 uv) {
  vec4 red = tap(uv - reach(uOffset));
  vec4 green = tap(uv);
  vec4 blue = tap(uv + reach(uOffset));
  return vec4(red.r, green.g, blue.b, max(green.a, max(red.a, blue.a)));
}`

const rgbSplit: Builder = (read) => {
  const [reach, angle] = [read('amount'), radiansOf(read('angle'))]
  const uOffset = [reach * Math.cos(angle), reach * Math.sin(angle)]
  return reach > 0 ? [new ShaderFilter('rgb-split', splitCode, { uOffset }, { reach })] : []
}

const tiltShiftCode = `${gaussianCode}
vec4 shade(vec2 uv) {
  float away = abs(turned(placeOf(uv) - vec2(0.5, uFocus) * uFrame, -uAngle).y);
  return gaussian(uv, uDirection, 0.5 * uBlur * smoothstep(0.0, max(uGradient, 0.001), away));
}`

const tiltShift: Builder = (read, { area: frame }) => {
  const [uBlur, uGradient] = [read('blur'), read('gradient')]
  const band = { uBlur, uGradient, uFocus: read('focus') / 100, uAngle: radiansOf(read('bandAngle')) }
  const pass = (uDirection: number[]) =>
    new ShaderFilter('tilt-shift', tiltShiftCode, { uDirection, ...band }, { frame })
  return uBlur > 0 ? [pass([1, 0]), pass([0, 1])] : []
}

const zoomBlur: Builder = (read, { area }) => {
  const values = { uAmount: read('strength') / 250, uCenter: centerOf(read), uInnerRadius: read('innerRadius') }
  return values.uAmount > 0 ? [createZoomBlur(values, area)] : []
}

const godray: Builder = (read, options) => {
  const [gain, lacunarity, speed] = [read('gain') / 100, read('lacunarity') / 100, read('speed') / 100]
  const filter = new GodrayFilter({ parallel: true, angle: read('angle'), gain, lacunarity })
  filter.resolution = 0.5
  return [followTime(filter, options, (seconds) => (filter.time = seconds * speed * 2))]
}

const crt: Builder = (read, options) => {
  const filter = new CRTFilter({
    curvature: read('curvature'),
    lineWidth: read('lineWidth'),
    lineContrast: read('lineContrast') / 100,
    noise: read('noise') / 100,
    vignetting: read('vignetting') / 100,
  })
  const advance = (seconds: number) =>
    Object.assign(filter, { time: seconds * read('speed') * 0.1, seed: seedAt(seconds) })
  return [followTime(sharp(filter), options, advance)]
}

const oldFilm: Builder = (read, options) => {
  const shares = ['sepia', 'noise', 'scratch', 'scratchDensity', 'vignetting'].map((key) => [key, read(key) / 100])
  const fixed = { noiseSize: 1, scratchWidth: 1, vignettingAlpha: 1, vignettingBlur: 0.3 }
  const filter = new OldFilmFilter({ ...fixed, ...Object.fromEntries(shares) })
  return [followTime(sharp(filter), options, (seconds) => (filter.seed = seedAt(seconds)))]
}

const builders = new Map<string, Builder>([
  ['advanced-bloom', bloom],
  ['bulge-pinch', bulgePinch],
  ['twist', twist],
  ['rgb-split', rgbSplit],
  ['tilt-shift', tiltShift],
  ['zoom-blur', zoomBlur],
  ['cross-hatch', () => [sharp(new CrossHatchFilter())]],
  ['emboss', (read) => [sharp(new EmbossFilter(read('strength')))]],
  ['godray', godray],
  ['crt', crt],
  ['old-film', oldFilm],
])

/** The filters of a row that lights, bends or ages what lies below it; null for every other row. */
export function buildLayerEffectFilter({ type, effect }: Fill, options: EffectOptions): Filter[] | null {
  const build = builders.get(type)
  if (!build) return null
  const seconds = options.stillT ?? options.clock?.time ?? 0
  const params = applyParamDrift(mergeEffectParams(type, effect?.params), effect?.drift, seconds)
  const defaults = getEffectDefaultParams(type) ?? {}
  return build((key) => numberOf(params[key], numberOf(defaults[key], 0)), options)
}
