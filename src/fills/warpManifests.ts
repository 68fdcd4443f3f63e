import type { WarpSettings } from './fill.ts'
import {
  defaultParamsOf,
  PAPER_LICENSE,
  preset,
  range,
  select,
  share,
  underAllSettings,
  type ManifestLicense,
  type ManifestParamDef,
  type ManifestPreset,
} from './parameterSchemas.ts'

/** A row that redraws everything below it through a program. */
export interface WarpManifest {
  /** The row's type. */
  id: string
  label: string
  version: number
  params: readonly ManifestParamDef[]
  presets: readonly ManifestPreset[]
  defaultColors: readonly string[]
  /** The labels of its colours; those of `list` follow the fixed ones. */
  palette?: { fixed: readonly string[]; list?: { label: string; min: number; max: number } }
  license?: ManifestLicense
}

const manifest = (
  fields: Omit<WarpManifest, 'version' | 'defaultColors'>,
  colors = fields.presets[0]?.palette ?? [],
): WarpManifest => ({
  version: 1,
  defaultColors: colors,
  ...fields,
})

const tunnel = manifest({
  id: 'tunnel',
  label: 'Tunnel & corridor',
  palette: { fixed: ['Distance fog', 'Panel edge'] },
  params: [
    select('shape', 'Shape', {
      round: 'Round tunnel',
      square: 'Square (4 walls)',
      corridor: 'Corridor (floor + ceiling)',
    }),
    select('tiling', 'Tiling', { mirror: 'Seamless (mirrored)', framed: 'Framed panels' }),
    range('fly', 'Fly speed', [0, 3, 0.02], 0.4),
    range('repeat', 'Images across', [1, 8, 1], 4),
    ...underAllSettings(
      range('roll', 'Roll', [-1, 1, 0.02], 0.06),
      range('depth', 'Depth', [0.1, 1, 0.02], 0.35),
      range('room', 'Room width', [0.5, 2.5, 0.05], 1.78),
      range('fog', 'Distance fog', [0.05, 1, 0.01], 0.45),
      range('wobble', 'Wobble', [0, 0.3, 0.01], 0.05),
    ),
  ],
  presets: [
    preset('Stained glass tunnel', '#1e0505 #7e1810 #e2521c #ffc747'),
    preset('Gallery hallway', '#1c0f0a #4a2415 #c2622d #f4c06b', {
      shape: 'square',
      tiling: 'framed',
      fly: 0.18,
      repeat: 2,
      roll: 0,
      depth: 0.5,
      room: 1.78,
      fog: 0.55,
      wobble: 0.02,
    }),
    preset('Light panel room', '#120a24 #3a1d6b #8452c9 #e3ccff', {
      shape: 'square',
      tiling: 'framed',
      fly: 0.45,
      repeat: 3,
      roll: 0,
      depth: 0.45,
      room: 1.2,
      fog: 0.5,
      wobble: 0.04,
    }),
    preset('Neon runway', '#07020f #2a0a4a #ff2e97 #29e6ff', {
      shape: 'corridor',
      tiling: 'mirror',
      fly: 1.2,
      repeat: 6,
      roll: 0,
      depth: 0.3,
      fog: 0.35,
      wobble: 0.03,
    }),
  ],
})

const kaleidoscope = manifest({
  id: 'kaleidoscope',
  label: 'Kaleidoscope',
  params: [
    select('mode', 'Pattern', {
      mirror: 'Mirror wedges',
      rotate: 'Rotating wedges',
      triangle: 'Triangle mirrors',
      square: 'Square mirrors',
      spiral: 'Spiral',
    }),
    range('segments', 'Wedges', [3, 24, 1], 12),
    ...underAllSettings(range('cell', 'Pattern size', [0.15, 1.5, 0.05], 0.5)),
    range('zoom', 'Zoom', [0.2, 3, 0.05], 1),
    range('turn', 'Rotation speed', [-1, 1, 0.01], 0.05),
    ...underAllSettings(
      range('drift', 'Source drift', [0, 1, 0.05], 0.3),
      range('pulse', 'Breathe', [0, 0.5, 0.01], 0.06),
    ),
  ],
  presets: [
    preset('Rose window', ''),
    preset('Floral mandala', '', { mode: 'mirror', segments: 8, zoom: 1.2, turn: 0.03, drift: 0.25, pulse: 0.08 }),
    preset('Prism', '', { mode: 'triangle', cell: 0.45, zoom: 1, turn: 0.02, drift: 0.4, pulse: 0.03 }),
    preset('Mirrored tiles', '', { mode: 'square', cell: 0.35, zoom: 0.8, turn: 0, drift: 0.35, pulse: 0.04 }),
    preset('Spiral', '', { mode: 'spiral', segments: 6, zoom: 1, turn: 0.1, drift: 0.2, pulse: 0.05 }),
  ],
})

const glass = manifest(
  {
    id: 'glass',
    label: 'Fluted glass',
    palette: { fixed: ['Shadow', 'Highlight', 'Background'] },
    license: PAPER_LICENSE,
    params: [
      select('shape', 'Grid', {
        lines: 'Lines',
        linesIrregular: 'Irregular lines',
        wave: 'Wave',
        zigzag: 'Zigzag',
        pattern: 'Pattern',
      }),
      select('distortionShape', 'Distortion', {
        prism: 'Prism',
        lens: 'Lens',
        contour: 'Contour',
        cascade: 'Cascade',
        flat: 'Flat',
      }),
      share('size', 'Flute size', 0.5),
      range('angle', 'Angle', [0, 180, 1], 0),
      share('distortion', 'Strength', 0.5),
      ...underAllSettings(
        range('shift', 'Shift', [-1, 1, 0.01], 0),
        share('blur', 'Frost', 0),
        share('stretch', 'Stretch', 0),
        share('highlights', 'Highlights', 0.1),
        share('shadows', 'Shadows', 0.25),
        range('margin', 'Margin', [0, 0.5, 0.01], 0),
        share('grainMixer', 'Grain distortion', 0),
        share('grainOverlay', 'Grain overlay', 0),
        range('scale', 'Image zoom', [1, 4, 0.05], 1),
      ),
    ],
    presets: [
      preset('Fluted glass', ''),
      preset('Abstract', '', {
        scale: 4,
        shadows: 0,
        size: 0.7,
        angle: 30,
        distortionShape: 'flat',
        highlights: 0,
        shape: 'linesIrregular',
        distortion: 1,
        blur: 1,
        stretch: 1,
        grainMixer: 0.1,
        grainOverlay: 0.1,
      }),
      preset('Waves', '', {
        scale: 1.2,
        shadows: 0,
        size: 0.9,
        distortionShape: 'contour',
        highlights: 0,
        shape: 'wave',
        distortion: 0.5,
        blur: 0.1,
        stretch: 1,
        grainOverlay: 0.05,
      }),
      preset('Folds', '', {
        shadows: 0.4,
        size: 0.4,
        distortionShape: 'cascade',
        highlights: 0,
        shape: 'lines',
        distortion: 0.75,
        blur: 0.25,
        margin: 0.1,
      }),
    ],
  },
  ['#000000', '#ffffff', '#00000000'],
)

const water = manifest({
  id: 'water',
  label: 'Water',
  palette: { fixed: ['Highlight', 'Background'] },
  license: PAPER_LICENSE,
  params: [
    share('waves', 'Waves', 0.3),
    share('caustic', 'Ripple', 0.15),
    range('size', 'Size', [0.1, 7, 0.05], 1.5),
    share('highlights', 'Light', 0.15),
    ...underAllSettings(
      share('layering', 'Fine ripple', 0.5),
      share('edges', 'Ripple at edges', 0.8),
      range('scale', 'Image zoom', [0.25, 4, 0.05], 1),
    ),
  ],
  presets: [
    preset('Still pool', '#ffffff #00000000'),
    preset('River', '#ffffff #00000000', { waves: 0.7, caustic: 0.35, size: 0.8, highlights: 0.25 }),
    preset('Deep water', '#9be7ff #00000000', { waves: 0.2, caustic: 0.2, size: 3.5, highlights: 0.6, layering: 0.8 }),
  ],
})

const heatmap = manifest({
  id: 'heatmap',
  label: 'Heatmap',
  palette: { fixed: ['Background'], list: { label: 'Heat', min: 1, max: 10 } },
  license: PAPER_LICENSE,
  params: [
    share('innerGlow', 'Inner glow', 0.5),
    share('outerGlow', 'Outer glow', 0.5),
    share('contour', 'Contour', 0.5),
    ...underAllSettings(range('angle', 'Angle', [0, 360, 1], 0), share('noise', 'Grain', 0)),
  ],
  presets: [
    preset('Thermal', '#00000000 #141a6e #2457d6 #53c8f0 #ffe873 #ff9a26 #ff4a1c'),
    preset('Embers', '#00000000 #3b0a05 #b3260c #ff8a1f #fff0b8', { noise: 0.2 }),
    preset('Ice', '#00000000 #0a2647 #2c74b3 #a5e8ff #ffffff', { outerGlow: 0.4 }),
  ],
})

const liquidMetal = manifest({
  id: 'liquid-metal',
  label: 'Liquid metal',
  palette: { fixed: ['Tint', 'Background'] },
  license: PAPER_LICENSE,
  params: [
    range('repetition', 'Bands', [1, 10, 0.1], 2),
    share('softness', 'Softness', 0.1),
    share('distortion', 'Flow', 0.1),
    share('contour', 'Contour', 0.4),
    ...underAllSettings(
      range('angle', 'Angle', [0, 360, 1], 70),
      range('shiftRed', 'Red fringe', [-1, 1, 0.01], 0.3),
      range('shiftBlue', 'Blue fringe', [-1, 1, 0.01], 0.3),
    ),
  ],
  presets: [
    preset('Chrome', '#ffffff #00000000'),
    preset('Gold', '#ffc94d #00000000', { softness: 0.4, shiftRed: 0.05, shiftBlue: 0.05 }),
    preset('Oil', '#c9b8ff #00000000', {
      repetition: 5,
      softness: 0.6,
      distortion: 0.4,
      shiftRed: 0.9,
      shiftBlue: -0.9,
    }),
  ],
})

const gemSmoke = manifest({
  id: 'gem-smoke',
  label: 'Gem smoke',
  palette: { fixed: ['Background', 'Inside'], list: { label: 'Smoke', min: 1, max: 6 } },
  license: PAPER_LICENSE,
  params: [
    share('innerGlow', 'Inner smoke', 1),
    share('outerGlow', 'Outer smoke', 0.5),
    share('size', 'Size', 0.85),
    ...underAllSettings(
      share('innerDistortion', 'Inner swirl', 0.8),
      share('outerDistortion', 'Outer swirl', 0.6),
      range('offset', 'Offset', [-1, 1, 0.01], 0),
      range('angle', 'Angle', [0, 360, 1], 0),
    ),
  ],
  presets: [
    preset('Amethyst', '#00000000 #4a2a8a #6d3bd6 #e070ff #ffffff'),
    preset('Flame', '#00000000 #7a1c08 #e8430c #ffb52e #fff6d6', { innerDistortion: 1, outerDistortion: 0.9 }),
    preset('Emerald', '#00000000 #0c5a44 #11a673 #8af5c8 #ffffff', { outerGlow: 0.35 }),
  ],
})

export const warpManifests = {
  tunnel,
  kaleidoscope,
  glass,
  water,
  heatmap,
  'liquid-metal': liquidMetal,
  'gem-smoke': gemSmoke,
}
export type WarpType = keyof typeof warpManifests
export const warpTypes: readonly string[] = Object.keys(warpManifests)

export const getWarpManifest = (type: string): WarpManifest | undefined =>
  warpTypes.includes(type) ? warpManifests[type as WarpType] : undefined

const entriesOf = (colors: readonly string[]) => colors.map((color) => ({ color }))

export const defaultWarpSettings = ({ params, defaultColors }: WarpManifest): WarpSettings => ({
  params: defaultParamsOf(params),
  colors: entriesOf(defaultColors),
  speed: 1,
})

/** A preset without colours leaves the row's own. */
export const applyWarpPreset = (
  warp: WarpSettings,
  { params }: WarpManifest,
  chosen: ManifestPreset,
): WarpSettings => ({
  ...warp,
  params: { ...defaultParamsOf(params), ...chosen.params },
  ...(chosen.palette && { colors: entriesOf(chosen.palette) }),
})
