import type { ParamMap } from './fill.ts'

/** Laid over the parameters that a row has. */
export interface EffectPreset {
  name: string
  params: ParamMap
}

const presets: Record<string, Record<string, ParamMap>> = {
  dot: {
    Newsprint: {
      mode: 0,
      style: 0,
      grid: 0,
      scale: 70,
      grayscale: true,
      inverted: false,
      colorFront: '#2b2b2b',
      colorBack: '#f2f1e8',
    },
    'LED wall': { mode: 0, style: 3, grid: 0, scale: 35, grayscale: false, inverted: true, colorBack: '#000000' },
    'Comic print': { mode: 1, ink: 0, scale: 35, softness: 20, colorBack: '#f2f1e8' },
  },
  lens: {
    Prism: { bulge: 0, circle: 0, spread: 60, dispersion: 100, swirl: 35, noise: 0 },
    Fisheye: { bulge: 70, circle: 100, spread: 15, dispersion: 100, swirl: 0, noise: 0 },
    Dream: { bulge: 0, circle: 0, spread: 80, dispersion: 20, swirl: 80, noise: 30 },
  },
  dither: {
    Terminal: {
      pattern: 4,
      pxSize: 2,
      colorSteps: 2,
      originalColors: false,
      colorFront: '#94ffaf',
      colorBack: '#000c38',
      colorHighlight: '#eaff94',
    },
    'One bit': {
      pattern: 3,
      pxSize: 3,
      colorSteps: 1,
      originalColors: false,
      colorFront: '#ffffff',
      colorBack: '#000000',
      colorHighlight: '#ffffff',
    },
    Arcade: { pattern: 2, pxSize: 6, colorSteps: 4, originalColors: true },
  },
  'paper-texture': {
    Folded: { colorPaper: '#ffffff', roughness: 40, fiber: 40, folds: 50, wrinkles: 100, crumples: 0, drops: 40 },
    Crumpled: { colorPaper: '#ffffff', roughness: 30, fiber: 20, folds: 0, wrinkles: 70, crumples: 100, drops: 0 },
    Parchment: { colorPaper: '#f0dfb8', roughness: 60, fiber: 80, folds: 0, wrinkles: 40, crumples: 20, drops: 60 },
  },
  crt: {
    Subtle: { lineContrast: 12, noise: 10, vignetting: 15, curvature: 1 },
    'Old set': { lineContrast: 45, noise: 40, vignetting: 40, curvature: 4 },
  },
  'old-film': {
    Faded: { sepia: 30, noise: 15, scratch: 0, vignetting: 25 },
    'Silent film': { sepia: 90, noise: 40, scratch: 80, vignetting: 40 },
  },
}

export const getEffectPresets = (type: string): EffectPreset[] =>
  Object.entries(presets[type] ?? {}).map(([name, params]) => ({ name, params }))

/** The preset whose every value the row has. */
export const findActiveEffectPreset = (type: string, values: Readonly<ParamMap>): EffectPreset | undefined =>
  getEffectPresets(type).find(({ params }) => Object.entries(params).every(([key, value]) => values[key] === value))
