import {
  advanced,
  angle,
  choice,
  color,
  percent,
  pixels,
  signed,
  slider,
  toggle,
  type EffectParamDef,
} from './effectParams.ts'
import type { Fill, ParamMap } from './fill.ts'
import {
  ditherParams,
  halftoneParams,
  legacyHalftoneDefaults,
  lensParams,
  paperTextureParams,
} from './imageEffectParams.ts'
import { warpManifests } from './warpManifests.ts'

export const EFFECT_GROUP_LABELS = {
  color: 'Color',
  blur: 'Blur',
  light: 'Light & Depth',
  stylize: 'Stylize',
  distort: 'Distort',
  retro: 'Retro & Glitch',
  generate: 'Generate',
} as const
export type EffectGroup = keyof typeof EFFECT_GROUP_LABELS

export interface EffectCatalogEntry {
  type: string
  label: string
  group: EffectGroup
  /** The others are listed under "More effects…". */
  tier: 'essential' | 'more'
  /** The types of layers that it is offered for; all when absent. */
  appliesTo?: readonly string[]
  /** Empty for the rows that have an editor of their own: levels, curves, gradient map, warps and the repeater. */
  params: readonly EffectParamDef[]
  /** The field of the row that its filter reads, where that is not `effect.params`. */
  record?: keyof Fill
}

const entryOf =
  (tier: EffectCatalogEntry['tier']) =>
  (group: EffectGroup, type: string, label: string, params: EffectParamDef[] = [], record?: keyof Fill) => ({
    type,
    label,
    group,
    tier,
    params,
    ...(record && { record }),
  })
const [essential, more] = [entryOf('essential'), entryOf('more')]

const center = [advanced(percent('centerX', 'Center X', 50)), advanced(percent('centerY', 'Center Y', 50))]
const fraction = (key: string, label: string) => advanced(slider(key, label, [0, 1, 0.01], 0.5))
const [noise, vignetting, speed] = [
  percent('noise', 'Noise', 30),
  percent('vignetting', 'Vignette', 30),
  percent('speed', 'Speed', 30),
]

/** What replaces the paint below it needs a layer that has paint of its own. */
const overOwnPaint = (entry: EffectCatalogEntry): EffectCatalogEntry => ({
  ...entry,
  appliesTo: ['text', 'shape', 'vector', 'frame', 'image'],
})
const warp = (group: EffectGroup, type: keyof typeof warpManifests) =>
  overOwnPaint(more(group, type, warpManifests[type].label))

/** Only what is drawn stands here: the menus are made of it. */
const catalog: readonly EffectCatalogEntry[] = [
  essential(
    'color',
    'brightness-contrast',
    'Brightness / Contrast',
    [signed('brightness', 'Brightness'), signed('contrast', 'Contrast')],
    'brightnessContrast',
  ),
  essential(
    'color',
    'hue-saturation',
    'Hue / Saturation',
    [slider('hue', 'Hue', [-180, 180], 0, '°'), signed('saturation', 'Saturation'), signed('lightness', 'Lightness')],
    'hueSaturation',
  ),
  more(
    'color',
    'vibrance',
    'Vibrance',
    [signed('vibrance', 'Vibrance', 25), signed('saturation', 'Saturation')],
    'vibrance',
  ),
  more('color', 'levels', 'Levels', [], 'levels'),
  more('color', 'curves', 'Curves', [], 'curves'),
  more('color', 'gradient-map', 'Gradient Map', [], 'gradientMap'),
  more('color', 'invert', 'Invert'),
  more('color', 'threshold', 'Threshold', [slider('level', 'Level', [0, 255], 128)], 'threshold'),
  more('color', 'posterize', 'Posterize', [slider('levels', 'Levels', [2, 32], 4)], 'posterize'),
  essential('blur', 'blur', 'Blur', [pixels('radius', 'Radius', 5)], 'blur'),
  more(
    'blur',
    'motion-blur',
    'Motion Blur',
    [angle('angle', 'Angle', 0), pixels('distance', 'Distance', 10, 200)],
    'motionBlur',
  ),
  more(
    'blur',
    'radial-blur',
    'Radial Blur',
    [slider('amount', 'Amount', [0, 100], 20), fraction('centerX', 'Center X'), fraction('centerY', 'Center Y')],
    'radialBlur',
  ),
  more('blur', 'zoom-blur', 'Zoom Blur', [
    percent('strength', 'Strength', 25),
    ...center,
    advanced(pixels('innerRadius', 'Clear Center', 0, 1000)),
  ]),
  more('blur', 'tilt-shift', 'Tilt Shift', [
    pixels('blur', 'Blur', 12),
    percent('focus', 'Focus', 50),
    advanced(pixels('gradient', 'Falloff', 200, 1000)),
    advanced(angle('bandAngle', 'Angle', 0)),
  ]),
  more('blur', 'sharpen', 'Sharpen', [percent('amount', 'Amount', 50, 500)], 'sharpen'),
  essential(
    'light',
    'glow',
    'Glow',
    [
      color('color', 'Color', '#ffffff'),
      choice('position', 'Position', { outer: 'Outer', inner: 'Inner' }),
      pixels('size', 'Size', 10),
      percent('intensity', 'Intensity', 50),
      advanced(percent('spread', 'Spread', 0)),
    ],
    'glow',
  ),
  more(
    'light',
    'bevel-emboss',
    'Bevel & Emboss',
    [
      choice('style', 'Style', { inner: 'Inner', outer: 'Outer', emboss: 'Emboss', pillow: 'Pillow' }),
      pixels('size', 'Size', 5),
      percent('depth', 'Depth', 100, 1000),
      advanced(pixels('soften', 'Soften', 0, 16)),
      advanced(angle('angle', 'Angle', 120)),
    ],
    'bevelEmboss',
  ),
  essential(
    'light',
    'vignette',
    'Vignette',
    [percent('amount', 'Amount', 50), percent('size', 'Size', 50), percent('roundness', 'Roundness', 50)],
    'vignette',
  ),
  more('light', 'advanced-bloom', 'Bloom', [
    percent('threshold', 'Threshold', 50),
    percent('bloomScale', 'Strength', 100, 300),
    advanced(percent('brightness', 'Brightness', 100, 200)),
    pixels('blur', 'Blur', 8),
  ]),
  more('light', 'godray', 'Light Rays', [
    slider('angle', 'Angle', [-60, 60], 30, '°'),
    percent('gain', 'Strength', 50),
    advanced(percent('lacunarity', 'Density', 250, 500)),
    speed,
  ]),
  essential(
    'stylize',
    'outline',
    'Outline',
    [
      color('color', 'Color', '#000000'),
      pixels('thickness', 'Thickness', 3, 50),
      choice('position', 'Position', { outside: 'Outside', center: 'Center', inside: 'Inside' }),
    ],
    'outline',
  ),
  more(
    'stylize',
    'noise',
    'Noise',
    [
      percent('amount', 'Amount', 10),
      choice('type', 'Type', { gaussian: 'Gaussian', uniform: 'Uniform' }),
      toggle('monochromatic', 'Monochromatic', true),
      advanced(toggle('animated', 'Animated', false)),
    ],
    'noise',
  ),
  more('stylize', 'pixelate', 'Pixelate', [slider('size', 'Size', [2, 100], 8, 'px')], 'pixelate'),
  more('stylize', 'emboss', 'Emboss', [slider('strength', 'Strength', [0, 20], 5)]),
  more('stylize', 'cross-hatch', 'Cross Hatch'),
  essential('stylize', 'dot', 'Halftone', halftoneParams),
  more('stylize', 'paper-texture', 'Paper Texture', paperTextureParams),
  warp('stylize', 'heatmap'),
  warp('stylize', 'liquid-metal'),
  warp('stylize', 'gem-smoke'),
  more('distort', 'lens', 'Lens', lensParams),
  warp('distort', 'glass'),
  warp('distort', 'water'),
  warp('distort', 'kaleidoscope'),
  warp('distort', 'tunnel'),
  more('distort', 'bulge-pinch', 'Bulge / Pinch', [
    signed('strength', 'Strength', 50),
    pixels('radius', 'Radius', 200, 1000),
  ]),
  more('distort', 'twist', 'Twist', [
    slider('twist', 'Twist', [-720, 720], 180, '°'),
    pixels('radius', 'Radius', 200, 1000),
    ...center,
  ]),
  more('retro', 'rgb-split', 'RGB Split', [pixels('amount', 'Amount', 6, 50), angle('angle', 'Angle', 0)]),
  more('retro', 'dither', 'Dither', ditherParams),
  more('retro', 'crt', 'CRT', [
    percent('lineContrast', 'Lines', 25),
    noise,
    vignetting,
    advanced(slider('curvature', 'Curvature', [0, 10, 0.1], 1)),
    advanced(slider('lineWidth', 'Line Width', [0, 5, 0.1], 1)),
    advanced(speed),
  ]),
  more('retro', 'old-film', 'Old Film', [
    percent('sepia', 'Sepia', 30),
    noise,
    percent('scratch', 'Scratches', 50),
    advanced(percent('scratchDensity', 'Density', 30)),
    vignetting,
  ]),
  overOwnPaint(essential('generate', 'repeater', 'Repeater', [], 'repeater')),
]

export const getEffectEntry = (type: string): EffectCatalogEntry | undefined =>
  catalog.find((entry) => entry.type === type)

export const getEffectParamDefs = (type: string): readonly EffectParamDef[] | null =>
  getEffectEntry(type)?.params ?? null

/** With `stored`, even an empty one: the defaults that the version which wrote it had. */
export function getEffectDefaultParams(type: string, stored?: ParamMap): ParamMap | null {
  const params = getEffectParamDefs(type)
  if (!params) return null
  const defaults = Object.fromEntries(params.map((param) => [param.key, param.default]))
  const isLegacyHalftone = type === 'dot' && stored && stored['mode'] === undefined
  return isLegacyHalftone ? { ...defaults, ...legacyHalftoneDefaults(stored) } : defaults
}

export const mergeEffectParams = (type: string, stored?: ParamMap | null): ParamMap => ({
  ...getEffectDefaultParams(type, stored ?? {}),
  ...stored,
})

const applies = ({ appliesTo }: EffectCatalogEntry, layerType?: string, imageFallback = false) =>
  !appliesTo || !layerType || appliesTo.includes(layerType) || (imageFallback && appliesTo.includes('image'))

/** With `imageFallback` the layer is also offered what pictures are. */
const byGroup = (tier: EffectCatalogEntry['tier']) => (layerType?: string, imageFallback?: boolean) => {
  const groups = new Map<EffectGroup, EffectCatalogEntry[]>()
  for (const entry of catalog)
    if (entry.tier === tier && applies(entry, layerType, imageFallback))
      groups.set(entry.group, [...(groups.get(entry.group) ?? []), entry])
  return groups
}
export const getEssentialEffectsByGroup = byGroup('essential')
export const getMoreEffectsByGroup = byGroup('more')
