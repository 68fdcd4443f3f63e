import { preset, range, select, share, underAllSettings } from '../parameterSchemas.ts'
import { paper, presetTable, withColors } from './paperManifest.ts'

const twoColors = { fixed: ['Background', 'Front'] }
const steps = (initial: number) => range('stepsPerColor', 'Steps per color', [1, 10, 1], initial)

const warp = paper('patterns', {
  id: 'warp',
  label: 'Warp',
  palette: withColors(10),
  pace: 1,
  params: [
    select('shape', 'Pattern', { checks: 'Checks', stripes: 'Stripes', edge: 'Edge' }),
    share('proportion', 'Proportion', 0.45),
    range('softness', 'Softness', [0, 2, 0.01], 1),
    share('distortion', 'Distortion', 0.25),
    share('swirl', 'Swirl', 0.8),
    ...underAllSettings(
      range('swirlIterations', 'Swirl passes', [0, 20, 1], 10),
      share('shapeScale', 'Pattern zoom', 0.1),
    ),
  ],
  presets: presetTable(
    'shape proportion softness distortion swirl swirlIterations shapeScale pace scale rotation offsetX offsetY',
    ['Default', '#121212 #9470ff #121212 #8838ff', 'checks', 0.45, 1, 0.25, 0.8, 10, 0.1, 1, 1, 0, 0, 0],
    ['Cauldron Pot', '#a7e58b #324472 #0a180d', 'edge', 0.64, 1.5, 0.2, 0.86, 7, 0.6, 10, 0.9, 160, 0, 0],
    ['Live Ink', '#111314 #9faeab #f3fee7 #f3fee7', 'checks', 0.05, 0, 0.25, 0.8, 10, 0.28, 2.5, 1.2, 44, 0, -0.3],
    ['Kelp', '#dbff8f #404f3e #091316', 'stripes', 0.67, 0, 0, 0.2, 3, 1, 20, 0.8, 50, 0, 0],
    ['Nectar', '#151310 #d3a86b #f0edea', 'edge', 0.24, 1, 0.21, 0.57, 10, 0.75, 4.2, 2, 0, 0, 0.6],
    ['Passion', '#3b1515 #954751 #ffc085', 'checks', 0.5, 1, 0.09, 0.9, 6, 0.25, 3, 2.5, 1.35, 0, 0],
  ),
})

const neuroNoise = paper('patterns', {
  id: 'neuro-noise',
  label: 'Filaments',
  palette: { fixed: ['Background', 'Glow', 'Front'] },
  pace: 0.4,
  frame: { scale: 1.6 },
  params: [share('brightness', 'Brightness', 0.05), share('contrast', 'Contrast', 0.3)],
  presets: [
    preset('Deep blue', '#02040d #1d4fb8 #7fb2ff'),
    preset('Ember', '#0d0302 #a8300c #ffb366', { contrast: 0.2, scale: 2.4 }),
  ],
})

const perlinNoise = paper('patterns', {
  id: 'perlin-noise',
  label: 'Perlin noise',
  palette: twoColors,
  pace: 0.2,
  frame: { scale: 5 },
  params: [
    share('proportion', 'Proportion', 0.45),
    share('softness', 'Softness', 0.6),
    range('octaveCount', 'Detail', [1, 8, 1], 2),
    ...underAllSettings(
      range('persistence', 'Roughness', [0.3, 1, 0.01], 0.5),
      range('lacunarity', 'Detail size', [1.5, 10, 0.1], 2),
    ),
  ],
  presets: [
    preset('Night water', '#061428 #174a7d'),
    preset('Moss', '#0b1a10 #2a4d2a', { softness: 0, octaveCount: 5 }),
  ],
})

const simplexNoise = paper('patterns', {
  id: 'simplex-noise',
  label: 'Contours',
  palette: withColors(10),
  pace: 0.3,
  frame: { scale: 1.5 },
  params: [steps(3), share('softness', 'Softness', 0)],
  presets: [
    preset('Depths', '#071530 #0f2f5c #1a5480 #2a2a66'),
    preset('Lava', '#1f0508 #5c0f1a #a8321c #3d0a2b', { stepsPerColor: 1, softness: 1 }),
  ],
})

const voronoi = paper('patterns', {
  id: 'voronoi',
  label: 'Cells',
  palette: withColors(5, ['Gaps', 'Glow']),
  pace: 0.3,
  frame: { scale: 2.5 },
  params: [
    range('distortion', 'Distortion', [0, 0.5, 0.01], 0.4),
    range('gap', 'Gaps', [0, 0.1, 0.005], 0.025),
    share('glow', 'Glow', 0.8),
    ...underAllSettings(steps(3)),
  ],
  presets: [
    preset('Stained glass', '#07070d #05051499 #1c3f94 #7a1f4d #9c6414 #14665c'),
    preset('Stone', '#08090b #000000 #23272e #3d434d', { gap: 0.01, scale: 1.6 }),
  ],
})

const dotOrbit = paper('patterns', {
  id: 'dot-orbit',
  label: 'Orbiting dots',
  palette: withColors(10, ['Background']),
  pace: 0.6,
  frame: { scale: 1.5 },
  params: [
    share('size', 'Size', 0.6),
    share('sizeRange', 'Variety', 0.25),
    share('spreading', 'Orbit', 1),
    ...underAllSettings(steps(2)),
  ],
  presets: [
    preset('Evening', '#0b0d24 #2b3a8f #6b2f8f #1f6b8f'),
    preset('Party', '#1a0b2e #d1306b #d9901a #1aa392', { size: 0.9, pace: 1.5 }),
  ],
})

const dotGrid = paper('patterns', {
  id: 'dot-grid',
  label: 'Dot grid',
  palette: { fixed: ['Background', 'Fill', 'Outline'] },
  renderScale: 1,
  params: [
    select('shape', 'Shape', { circle: 'Circle', diamond: 'Diamond', square: 'Square', triangle: 'Triangle' }),
    range('size', 'Size', [1, 100, 1], 5),
    range('gapX', 'Gap across', [2, 500, 1], 48),
    range('gapY', 'Gap down', [2, 500, 1], 48),
    ...underAllSettings(
      range('strokeWidth', 'Outline', [0, 50, 0.5], 0),
      share('sizeRange', 'Size variety', 0),
      share('opacityRange', 'Opacity variety', 0.6),
    ),
  ],
  presets: [
    preset('Pinboard', '#0e1220 #4a5a8f #8fa3e0'),
    preset('Diamonds', '#1f0f1a #3d1c33 #8f5a3d', {
      shape: 'diamond',
      size: 26,
      gapX: 96,
      gapY: 96,
      strokeWidth: 2,
      sizeRange: 0.3,
    }),
  ],
})

const dithering = paper('patterns', {
  id: 'dithering',
  label: 'Dithering',
  palette: twoColors,
  pace: 0.5,
  frame: { fit: true },
  renderScale: 1,
  params: [
    select('shape', 'Shape', {
      simplex: 'Clouds',
      warp: 'Warp',
      dots: 'Dots',
      wave: 'Wave',
      ripple: 'Ripple',
      swirl: 'Swirl',
      sphere: 'Sphere',
    }),
    select('type', 'Pattern', { random: 'Random', '2x2': '2×2', '4x4': '4×4', '8x8': '8×8' }, '4x4'),
    range('pxSize', 'Pixel size', [1, 20, 1], 6),
  ],
  presets: [
    preset('Pixel clouds', '#0a1026 #24408f'),
    preset('Tide', '#140a24 #6b2a7d', { shape: 'wave', type: '8x8', offsetY: 0.2 }),
  ],
})

export const paperPatterns = [warp, neuroNoise, perlinNoise, simplexNoise, voronoi, dotOrbit, dotGrid, dithering]
