import { advanced, angle, color, numberedChoice, percent, slider, toggle, type EffectParamDef } from './effectParams.ts'
import type { ParamMap } from './fill.ts'

const shownWhen = (when: NonNullable<EffectParamDef['when']>, ...params: EffectParamDef[]): EffectParamDef[] =>
  params.map((param) => ({ ...param, when }))
const forDots = (...params: EffectParamDef[]) => shownWhen({ mode: 0 }, ...params).map(advanced)
const forInks = (...params: EffectParamDef[]) => shownWhen({ mode: 1 }, ...params).map(advanced)
const eitherWay = (key: string, label: string, initial: number) => slider(key, label, [-100, 100], initial, '%')

export const halftoneParams: EffectParamDef[] = [
  numberedChoice('mode', 'Mode', ['Dots', 'CMYK'], 0),
  ...forDots(
    numberedChoice('style', 'Style', ['Classic', 'Gooey', 'Holes', 'Soft'], 1),
    numberedChoice('grid', 'Grid', ['Square', 'Hex'], 1),
  ),
  ...forInks(numberedChoice('ink', 'Ink', ['Dots', 'Ink', 'Sharp'], 1)),
  slider('scale', 'Density', [2, 400], 49, '%'),
  { ...angle('angle', 'Angle', 0), unit: 'rad' },
  ...forDots(percent('radius', 'Dot Size', 125, 200), percent('contrast', 'Contrast', 40)),
  ...forInks(
    percent('inkContrast', 'Contrast', 100, 200),
    percent('softness', 'Softness', 100),
    percent('gridNoise', 'Misregistration', 20),
  ),
  ...forDots(toggle('grayscale', 'Grayscale', true), toggle('inverted', 'Invert', false)),
  ...shownWhen({ mode: 0, grayscale: true }, advanced(color('colorFront', 'Dots', '#2b2b2b'))),
  ...forInks(
    color('colorC', 'Cyan', '#00b4ff'),
    color('colorM', 'Magenta', '#fc519f'),
    color('colorY', 'Yellow', '#ffd800'),
    color('colorK', 'Black', '#231f20'),
  ),
  advanced(color('colorBack', 'Paper', '#f2f1e8')),
  advanced(percent('grainMixer', 'Grain', 20)),
  advanced(percent('grainOverlay', 'Grain Overlay', 20)),
]

export const LEGACY_HALFTONE_DEFAULTS: Readonly<ParamMap> = {
  mode: 0,
  style: 0,
  grid: 0,
  scale: 100,
  angle: 5,
  radius: 150,
  contrast: 45,
  grayscale: true,
  inverted: false,
  colorFront: '#000000',
  colorBack: '#ffffff',
  grainMixer: 0,
  grainOverlay: 0,
}

/** Older files hold a halftone without a mode, which drew coloured dots on black. */
export const legacyHalftoneDefaults = ({ grayscale }: ParamMap): ParamMap => ({
  ...LEGACY_HALFTONE_DEFAULTS,
  ...(grayscale === false && { inverted: true, colorBack: '#000000' }),
})

export const lensParams: EffectParamDef[] = [
  eitherWay('bulge', 'Bulge', 0),
  percent('circle', 'Lens Circle', 0),
  percent('spread', 'Spread', 60),
  angle('angle', 'Angle', 0),
  percent('perspective', 'Perspective', 10),
  eitherWay('bias', 'Bias', 100),
  slider('count', 'Samples', [2, 50], 35),
  percent('dispersion', 'Color Split', 100),
  percent('hue', 'Split Hue', 60),
  eitherWay('dispersionShift', 'Split Center/Edges', 0),
  percent('focusCenter', 'Clear Center', 80),
  percent('focusEdges', 'Clear Edges', 100),
  eitherWay('swirl', 'Swirl', 35),
  percent('noise', 'Noise', 0),
  percent('noiseFrequency', 'Noise Scale', 25),
  percent('noiseOffset', 'Noise Offset', 0),
  percent('grainMixer', 'Grain', 0),
  percent('grainOverlay', 'Grain Overlay', 0),
]

export const ditherParams: EffectParamDef[] = [
  numberedChoice('pattern', 'Pattern', ['Random', '2×2', '4×4', '8×8'], 4, 1),
  advanced(slider('pxSize', 'Pixel Size', [1, 20], 2, 'px')),
  advanced(slider('colorSteps', 'Color Steps', [1, 7], 2)),
  toggle('originalColors', 'Original Colors', false),
  advanced(toggle('inverted', 'Invert', false)),
  ...shownWhen(
    { originalColors: false },
    color('colorFront', 'Front', '#94ffaf'),
    color('colorBack', 'Back', '#000c38'),
    color('colorHighlight', 'Highlight', '#eaff94'),
  ),
]

export const paperTextureParams: EffectParamDef[] = [
  color('colorPaper', 'Paper', '#ffffff'),
  color('colorShadow', 'Shadow', '#cccccc'),
  percent('blending', 'Blend', 100),
  eitherWay('distortion', 'Distortion', 75),
  angle('angle', 'Light', 300),
  slider('seed', 'Seed', [0, 1000], 4),
  percent('roughness', 'Roughness', 40),
  percent('roughnessSize', 'Roughness Size', 50),
  percent('roughnessRows', 'Roughness Rows', 0),
  percent('fiber', 'Fiber', 40),
  percent('fiberSize', 'Fiber Size', 50),
  percent('folds', 'Folds', 50),
  percent('foldSizeX', 'Fold Width', 100),
  percent('foldSizeY', 'Fold Height', 100),
  percent('foldOffsetX', 'Fold Offset X', 0),
  percent('foldOffsetY', 'Fold Offset Y', 0),
  percent('wrinkles', 'Wrinkles', 100),
  percent('wrinkleSize', 'Wrinkle Size', 65),
  percent('crumples', 'Crumples', 0),
  slider('crumpleCount', 'Crumple Count', [2, 15], 6),
  percent('drops', 'Drops', 40),
]
