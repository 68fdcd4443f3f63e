import { generateUuid } from '../model/ids.ts'
import { getEffectDefaultParams } from './effectCatalog.ts'
import type { Fill, FillType, ParamMap, RepeaterSettings, Stroke } from './fill.ts'
import { defaultWarpSettings, getWarpManifest } from './warpManifests.ts'

export const REPEATER_DEFAULTS: Readonly<RepeaterSettings> = Object.freeze({
  layout: 'grid',
  count: 6,
  columns: 3,
  rows: 3,
  spacing: { x: 120, y: 120 },
  radius: 150,
  radiusStep: 0,
  rings: 1,
  startAngle: 0,
  sweep: 360,
  orientToCenter: false,
  offsetIndex: 0,
  composite: 'below',
  step: { scale: 0, rotation: 0 },
  opacity: { start: 1, end: 1 },
  jitter: { position: 0, scale: 0, rotation: 0, opacity: 0 },
  seed: 1,
  clipToSource: false,
})

const glow = (position: 'inner' | 'outer'): Partial<Fill> => ({
  glow: { color: '#ffffff', size: 10, intensity: 50, spread: 0, position, source: 'edge', blendMode: 'screen' },
})
const gradientMap = () => ({
  stops: [
    { position: 0, color: '#000000' },
    { position: 1, color: '#ffffff' },
  ],
  reversed: false,
})
const straightCurve = () => [
  { input: 0, output: 0 },
  { input: 255, output: 255 },
]
const fullLevels = { inputBlack: 0, inputWhite: 255, gamma: 1, outputBlack: 0, outputWhite: 255 }

/** Each entry makes new records, so that no two fills share one. */
const records: Record<string, () => Partial<Fill>> = {
  color: () => ({ color: '#ffffff' }),
  gradient: () => ({
    gradient: {
      enabled: true,
      type: 'linear',
      angle: 0,
      colorStops: [
        { offset: 0, color: '#ffffff', opacity: 1 },
        { offset: 1, color: '#000000', opacity: 1 },
      ],
    },
  }),
  image: () => ({ image: { src: '', fit: 'cover' } }),
  video: () => ({ video: { src: '', fit: 'cover', playbackMode: 'loop', muted: true } }),
  repeat: () => ({
    color: '#ffffff',
    repeat: {
      source: { kind: 'primitive', primitive: { kind: 'line', width: 8, gap: 8 } },
      tiling: { mode: 'grid', spacing: { x: 100, y: 100 }, offset: 0, angle: 0, scale: 100 },
    },
  }),
  'brightness-contrast': () => ({ brightnessContrast: { brightness: 0, contrast: 0 } }),
  'hue-saturation': () => ({ hueSaturation: { hue: 0, saturation: 0, lightness: 0 } }),
  levels: () => ({ levels: { composite: { ...fullLevels } } }),
  curves: () => ({ curves: { composite: straightCurve() } }),
  blur: () => ({ blur: { radius: 5 } }),
  'gradient-map': () => ({ gradientMap: gradientMap() }),
  vibrance: () => ({ vibrance: { vibrance: 25, saturation: 0 } }),
  threshold: () => ({ threshold: { level: 128 } }),
  posterize: () => ({ posterize: { levels: 4 } }),
  noise: () => ({ noise: { amount: 10, type: 'gaussian', monochromatic: true } }),
  pixelate: () => ({ pixelate: { size: 8 } }),
  sharpen: () => ({ sharpen: { amount: 50 } }),
  vignette: () => ({ vignette: { amount: 50, size: 50, roundness: 50 } }),
  'motion-blur': () => ({ motionBlur: { angle: 0, distance: 10 } }),
  'radial-blur': () => ({ radialBlur: { amount: 20, centerX: 0.5, centerY: 0.5 } }),
  'bevel-emboss': () => ({
    bevelEmboss: {
      style: 'inner',
      depth: 100,
      size: 5,
      soften: 0,
      angle: 120,
      altitude: 30,
      direction: 'up',
      highlightColor: '#ffffff',
      highlightOpacity: 0.75,
      highlightBlendMode: 'screen',
      shadowColor: '#000000',
      shadowOpacity: 0.75,
      shadowBlendMode: 'multiply',
    },
  }),
  glow: () => glow('outer'),
  'outer-glow': () => glow('outer'),
  'inner-glow': () => glow('inner'),
  outline: () => ({ outline: { color: '#000000', thickness: 3 } }),
  repeater: () => ({ repeater: structuredClone(REPEATER_DEFAULTS) as RepeaterSettings }),
}

/** Start values of effect rows that the effect catalogue doesn't describe. */
const fallbackParams: Record<string, () => ParamMap> = {
  levels: () => ({ ...fullLevels }),
  curves: () => ({ composite: straightCurve() }),
  'gradient-map': () => gradientMap(),
  'inner-shadow': () => ({ color: '#000000', blur: 4, offsetX: 2, offsetY: 2 }),
  'outer-glow': () => ({ color: '#ffffff', size: 10, intensity: 50 }),
  'inner-glow': () => ({ color: '#ffffff', size: 10, intensity: 50 }),
  stroke: () => ({ color: '#000000', width: 1, position: 'outside' }),
  exposure: () => ({ exposure: 0, offset: 0, gamma: 1 }),
}

const isEffectFillType = (type: FillType) => !['color', 'gradient', 'image', 'video', 'repeat'].includes(type)

/** A fill with its type's defaults. `overrides` replace whole sub-records: a gradient given without stops has none. */
export function createFill(type: FillType, overrides: Partial<Fill> = {}): Fill {
  const warp = getWarpManifest(type)
  return {
    id: generateUuid(),
    type,
    visible: true,
    opacity: 1,
    blendMode: 'normal',
    ...(warp ? { warp: defaultWarpSettings(warp) } : records[type]?.()),
    ...(isEffectFillType(type) && {
      effect: { type, params: fallbackParams[type]?.() ?? getEffectDefaultParams(type) ?? {} },
    }),
    ...overrides,
  }
}

export const createStroke = (paint: Fill, fields: Partial<Stroke> = {}): Stroke => ({
  id: generateUuid(),
  enabled: true,
  paint,
  opacity: 1,
  width: 2,
  offset: 0,
  dash: null,
  placement: 'behind',
  ...fields,
})
