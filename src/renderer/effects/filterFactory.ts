import { toneChannels, type Curves, type MapStop } from '../../fills/toneTables.ts'
import { createMotionBlurFilter, createRadialBlurFilter } from './blurs.ts'
import { ChromaKeyFilter } from './chromaKey.ts'
import { createCurvesLUTTexture, createGradientMapLUTTexture } from './lookupTables.ts'
import type { Frame } from './placement.ts'
import { numberOf, shareOf, type Settings } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

/** A program that changes the straight colour `c` and leaves the coverage alone. */
const recolor = (body: string, functions = '') => `${functions}
vec4 shade(vec2 uv) {
  vec4 base = tap(uv);
  vec3 c = straight(base);
  ${body}
  return covered(c, base.a);
}`

function createBrightnessContrastFilter({ brightness, contrast }: Settings): ShaderFilter {
  const code = recolor(
    'c = (c + uBrightness - 0.5) * 259.0 * (uContrast + 255.0) / (255.0 * (259.0 - uContrast)) + 0.5;',
  )
  const values = { uBrightness: numberOf(brightness, 0), uContrast: numberOf(contrast, 0, -255, 255) }
  return new ShaderFilter('brightnessContrast', code, values)
}

const hslCode = `
vec3 toHsl(vec3 c) {
  float high = max(c.r, max(c.g, c.b));
  float low = min(c.r, min(c.g, c.b));
  float d = high - low;
  float l = (high + low) * 0.5;
  if (d < 0.00001) { return vec3(0.0, 0.0, l); }
  float h = (c.r - c.g) / d + 4.0;
  if (high == c.r) { h = (c.g - c.b) / d; } else if (high == c.g) { h = (c.b - c.r) / d + 2.0; }
  return vec3(h / 6.0, d / max(1.0 - abs(2.0 * l - 1.0), 0.00001), l);
}
vec3 fromHsl(float h, float s, float l) {
  vec3 pure = saturate(abs(fract(h + vec3(0.0, 2.0, 1.0) / 3.0) * 6.0 - 3.0) - 1.0);
  return l + (pure - 0.5) * s * (1.0 - abs(2.0 * l - 1.0));
}`

function createHueSaturationFilter({ hue, saturation, lightness }: Settings): ShaderFilter {
  const body = `vec3 hsl = toHsl(c);
  c = fromHsl(hsl.x + uHue / 360.0, saturate(hsl.y * (1.0 + uSaturation)), saturate(hsl.z + uLightness));`
  const values = { uHue: numberOf(hue, 0), uSaturation: numberOf(saturation, 0), uLightness: numberOf(lightness, 0) }
  return new ShaderFilter('hueSaturation', recolor(body, hslCode), values)
}

const tableCode = `
vec3 lookUp(float level, float row) { return readMap(vec2((saturate(level) * 255.0 + 0.5) / 256.0, row)).rgb; }`

function createCurvesFilter({ curves }: Settings): ShaderFilter {
  const body = `c = vec3(lookUp(c.r, 0.375).r, lookUp(c.g, 0.625).r, lookUp(c.b, 0.875).r);
  c = vec3(lookUp(c.r, 0.125).r, lookUp(c.g, 0.125).r, lookUp(c.b, 0.125).r);`
  return new ShaderFilter('curves', recolor(body, tableCode), {}, { map: createCurvesLUTTexture(curves as Curves) })
}

function createGradientMapFilter({ stops = [], reversed, mix }: Settings): ShaderFilter {
  const code = recolor('c = mix(c, lookUp(luma(c), 0.5), uMix);', tableCode)
  const map = createGradientMapLUTTexture(stops as MapStop[], reversed === true)
  return new ShaderFilter('gradientMap', code, { uMix: shareOf(mix, 1) }, { map })
}

const levelsCode = recolor(
  `c = vec3(leveled(c.r, uLevelsR, uOutputMaxR), leveled(c.g, uLevelsG, uOutputMaxG), leveled(c.b, uLevelsB, uOutputMaxB));
  float top = uOutputMaxComposite;
  c = vec3(leveled(c.r, uLevelsComposite, top), leveled(c.g, uLevelsComposite, top), leveled(c.b, uLevelsComposite, top));`,
  `float leveled(float level, vec4 range, float top) {
  float share = clamp((level - range.x) / max(range.y - range.x, 0.0001), 1e-30, 1.0);
  return mix(range.w, top, pow(share, 1.0 / range.z));
}`,
)

const levelsSuffixes = { composite: 'Composite', red: 'R', green: 'G', blue: 'B' }

function createLevelsFilter({ levels }: Settings): ShaderFilter {
  const channels = (levels ?? {}) as Record<string, Settings | undefined>
  const values = toneChannels.flatMap((name) => {
    // Imported adjustments call the ends Min and Max.
    const { inputMin, inputMax, outputMin, outputMax, gamma, ...range } = channels[name] ?? {}
    const { inputBlack = inputMin, inputWhite = inputMax, outputBlack = outputMin, outputWhite = outputMax } = range
    const input = [numberOf(inputBlack, 0) / 255, numberOf(inputWhite, 255) / 255]
    return [
      [`uLevels${levelsSuffixes[name]}`, [...input, numberOf(gamma, 1, 0.1), numberOf(outputBlack, 0) / 255]],
      [`uOutputMax${levelsSuffixes[name]}`, numberOf(outputWhite, 255) / 255],
    ]
  })
  return new ShaderFilter('levels', levelsCode, Object.fromEntries(values))
}

const noiseCode = recolor(
  `vec2 cell = floor(placeOf(uv)) + vec2(random(vec2(uSeed, 1.0)), random(vec2(2.0, uSeed))) * 1000.0;
  float first = grain(cell);
  c += mix(vec3(first, grain(cell + 71.3), grain(cell + 157.9)), vec3(first), uMonochromatic) * uAmount;`,
  `float grain(vec2 cell) {
  float even = random(cell);
  float bell = sqrt(-2.0 * log(max(even, 0.0001))) * cos(6.2831853 * random(cell + 19.7)) * 0.3;
  return mix(even - 0.5, bell, uGaussian);
}`,
)

const createNoiseFilter = ({ amount, type = 'gaussian', monochromatic, seed }: Settings) =>
  new ShaderFilter('noise', noiseCode, {
    uAmount: numberOf(amount, 0) / 100,
    uGaussian: Number(type === 'gaussian'),
    uMonochromatic: Number(monochromatic === true),
    // The same on every screen and after every rebuild, or still grain would flicker while its layer is edited.
    uSeed: numberOf(seed, 0),
  })

const createInvertFilter = () => new ShaderFilter('invert', recolor('c = 1.0 - c;'))

const createGrayscaleFilter = () => new ShaderFilter('grayscale', recolor('c = vec3(luma(c));'))

const createThresholdFilter = ({ level }: Settings) =>
  new ShaderFilter('threshold', recolor('c = vec3(step(uThreshold, luma(c) * 255.0 + 0.5));'), {
    uThreshold: numberOf(level, 128),
  })

const createPosterizeFilter = ({ levels }: Settings) =>
  new ShaderFilter('posterize', recolor('c = floor(c * uLevels * 0.9999) / (uLevels - 1.0);'), {
    uLevels: numberOf(levels, 4, 2),
  })

const pixelateCode = `vec4 shade(vec2 uv) {
  return tap(uvOf(min((floor(placeOf(uv) / uSize) + 0.5) * uSize, max(uFrame - 0.5, placeOf(uv)))));
}`
const createPixelateFilter = ({ size }: Settings, frame?: Frame) =>
  new ShaderFilter('pixelate', pixelateCode, { uSize: numberOf(size, 4, 2) }, { frame })

const sharpenCode = recolor(`vec2 x = reach(vec2(1.0, 0.0));
  vec2 y = reach(vec2(0.0, 1.0));
  c += (c - straight((tap(uv + x) + tap(uv - x) + tap(uv + y) + tap(uv - y)) * 0.25)) * 4.0 * uAmount;`)
const createSharpenFilter = ({ amount }: Settings) =>
  new ShaderFilter('sharpen', sharpenCode, { uAmount: numberOf(amount, 1, 0, 5) })

const vignetteCode = recolor(`vec2 p = abs(placeOf(uv) / uFrame * 2.0 - 1.0);
  float away = mix(max(p.x, p.y), length(p), uRoundness);
  c *= 1.0 - uAmount * smoothstep(1.0 - uSize, 1.01 + 0.4 * uRoundness, away);`)
function createVignetteFilter({ amount, size, roundness }: Settings, frame?: Frame): ShaderFilter {
  const values = { uAmount: shareOf(amount, 0.5), uSize: shareOf(size, 0.3), uRoundness: shareOf(roundness, 1) }
  return new ShaderFilter('vignette', vignetteCode, values, { frame })
}

const vibranceCode = recolor(`float vivid = max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b));
  c = mix(vec3(luma(c)), c, (1.0 + uVibrance * (1.0 - vivid)) * (1.0 + uSaturation));`)
const createVibranceFilter = ({ vibrance, saturation }: Settings) =>
  new ShaderFilter('vibrance', vibranceCode, {
    uVibrance: numberOf(vibrance, 0) / 100,
    uSaturation: numberOf(saturation, 0) / 100,
  })

const factories = {
  invert: createInvertFilter,
  grayscale: createGrayscaleFilter,
  brightnessContrast: createBrightnessContrastFilter,
  hueSaturation: createHueSaturationFilter,
  curves: createCurvesFilter,
  levels: createLevelsFilter,
  gradientMap: createGradientMapFilter,
  threshold: createThresholdFilter,
  posterize: createPosterizeFilter,
  motionBlur: createMotionBlurFilter,
  radialBlur: createRadialBlurFilter,
  noise: createNoiseFilter,
  pixelate: createPixelateFilter,
  sharpen: createSharpenFilter,
  vignette: createVignetteFilter,
  vibrance: createVibranceFilter,
  'chroma-key': (settings) => new ChromaKeyFilter(settings),
} satisfies Record<string, (settings: Settings, frame?: Frame) => ShaderFilter>

/** Makes the filter of an adjustment by its name. The caller owns it. */
export const FilterFactory = {
  create(type: string, settings: Settings = {}, frame?: Frame): ShaderFilter {
    if (!Object.hasOwn(factories, type)) throw new Error(`Unknown filter type: ${type}`)
    return factories[type as keyof typeof factories](settings, frame)
  },
}
