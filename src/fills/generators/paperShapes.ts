import { preset, range, select, share, underAllSettings } from '../parameterSchemas.ts'
import { paper, presetTable, withColors } from './paperManifest.ts'

const twoColors = { fixed: ['Background', 'Front'] }

const waves = paper('shapes', {
  id: 'waves',
  label: 'Waves',
  palette: twoColors,
  frame: { scale: 0.6 },
  params: [
    range('shape', 'Shape', [0, 3, 0.01], 0),
    range('frequency', 'Frequency', [0, 2, 0.01], 0.5),
    share('amplitude', 'Amplitude', 0.5),
    range('spacing', 'Spacing', [0, 2, 0.01], 1.2),
    ...underAllSettings(share('proportion', 'Proportion', 0.1), share('softness', 'Softness', 0)),
  ],
  presets: presetTable(
    'shape frequency amplitude spacing proportion softness scale rotation',
    ['Default', '#000000 #ffbb00', 0, 0.5, 0.5, 1.2, 0.1, 0, 0.6, 0],
    ['Groovy', '#ff896b #fcfcee', 3, 0.2, 0.25, 1.17, 0.57, 0, 5, 90],
    ['Tangled up', '#c2d8b6 #133a41', 2.07, 0.44, 0.57, 1.05, 0.75, 0, 0.5, 0],
    ['Ride the wave', '#1f1f1f #fdffe6', 2.25, 0.2, 1, 1.25, 1, 0, 1.7, 0],
  ),
})

const metaballs = paper('shapes', {
  id: 'metaballs',
  label: 'Metaballs',
  palette: withColors(8, ['Background'], 'Colors'),
  pace: 1,
  frame: { fit: true },
  params: [range('count', 'Balls', [1, 20, 0.1], 10), share('size', 'Size', 0.83)],
  presets: presetTable(
    'count size pace scale rotation offsetX offsetY',
    ['Default', '#000000 #6e33cc #ff5500 #ffc105 #ffc800 #f585ff', 10, 0.83, 1, 1, 0, 0, 0],
    ['Ink Drops', '#ffffff00 #000000', 18, 0.1, 2, 1, 0, 0, 0],
    ['Solar', '#102f84 #ffc800 #ff5500 #ffc105', 7, 0.75, 1, 1, 0, 0, 0],
    ['Background', '#2a273f #ae00ff #00ff95 #ffc105', 13, 0.81, 0.5, 4, 0, -0.3, 0],
  ),
})

const pulsingBorder = paper('shapes', {
  id: 'pulsing-border',
  label: 'Pulsing border',
  palette: withColors(5, ['Background'], 'Spots'),
  pace: 1,
  params: [
    share('roundness', 'Roundness', 0.25),
    share('thickness', 'Thickness', 0.1),
    share('softness', 'Softness', 0.75),
    share('bloom', 'Bloom', 0.25),
    share('pulse', 'Pulse', 0.25),
    share('smoke', 'Smoke', 0.3),
    ...underAllSettings(
      share('intensity', 'Intensity', 0.2),
      range('spots', 'Spots per color', [1, 4, 1], 4),
      share('spotSize', 'Spot size', 0.5),
      share('smokeSize', 'Smoke size', 0.6),
      select('aspectRatio', 'Shape', { auto: 'Fill the frame', square: 'Square' }),
      share('marginLeft', 'Margin left', 0),
      share('marginRight', 'Margin right', 0),
      share('marginTop', 'Margin top', 0),
      share('marginBottom', 'Margin bottom', 0),
    ),
  ],
  presets: presetTable(
    'roundness thickness softness intensity bloom spots spotSize pulse smoke smokeSize aspectRatio pace scale',
    ['Default', '#000000 #0dc1fd #d915ef #ff3f2ecc', 0.25, 0.1, 0.75, 0.2, 0.25, 4, 0.5, 0.25, 0.3, 0.6, 'auto', 1, 1],
    ['Circle', '#000000 #0dc1fd #d915ef #ff3f2ecc', 1, 0, 0.75, 0.2, 0.45, 3, 0.4, 0.5, 1, 0, 'square', 1, 1],
    [
      'Northern lights',
      '#0c182c #4c4794 #774a7d #12694a #0aff78 #4733cc',
      0,
      1,
      1,
      0.1,
      0.2,
      4,
      0.25,
      0,
      0.32,
      0.5,
      'auto',
      0.18,
      1.1,
    ],
    ['Solid line', '#00000000 #81ADEC', 0, 0.05, 0, 0, 0.15, 4, 1, 0, 0, 0, 'auto', 1, 1],
  ),
})

const smokeRing = paper('shapes', {
  id: 'smoke-ring',
  label: 'Smoke ring',
  palette: withColors(10, ['Background']),
  pace: 0.5,
  frame: { fit: true },
  params: [
    share('radius', 'Radius', 0.45),
    range('thickness', 'Thickness', [0.01, 1, 0.01], 0.6),
    range('innerShape', 'Inner fade', [0.05, 4, 0.05], 0.7),
    ...underAllSettings(
      range('noiseScale', 'Smoke scale', [0.01, 5, 0.01], 3),
      range('noiseIterations', 'Detail', [1, 8, 1], 5),
    ),
  ],
  presets: [
    preset('Halo', '#04060f #6f8fe0 #23307a'),
    preset('Fire ring', '#0a0302 #ffb84d #d1400f #4a0d08', { radius: 0.55, thickness: 0.4, pace: 1.5 }),
  ],
})

const spiral = paper('shapes', {
  id: 'spiral',
  label: 'Spiral',
  palette: twoColors,
  pace: 0.4,
  frame: { scale: 2 },
  params: [
    share('density', 'Density', 0.8),
    share('strokeWidth', 'Line width', 0.5),
    share('distortion', 'Wobble', 0),
    share('softness', 'Softness', 0),
    ...underAllSettings(
      share('strokeTaper', 'Taper', 0),
      share('strokeCap', 'Rounded start', 0),
      share('noise', 'Noise', 0),
      share('noiseFrequency', 'Noise frequency', 0.3),
    ),
  ],
  presets: [
    preset('Midnight', '#0a1230 #16265c'),
    preset('Tree rings', '#1f1209 #4a2c14', { density: 1, strokeWidth: 0.3, noise: 0.9, softness: 0.2, scale: 1.2 }),
  ],
})

const colorPanels = paper('shapes', {
  id: 'color-panels',
  label: 'Color panels',
  palette: withColors(7, ['Background']),
  pace: 0.5,
  frame: { fit: true },
  params: [
    range('density', 'Density', [0.25, 7, 0.05], 3),
    range('length', 'Length', [0.1, 3, 0.05], 2.2),
    select('edges', 'Edges', { off: 'Off', on: 'On' }),
    range('blur', 'Blur', [0, 0.5, 0.01], 0.1),
    ...underAllSettings(
      range('angle1', 'Left slant', [-1, 1, 0.01], 0),
      range('angle2', 'Right slant', [-1, 1, 0.01], 0),
      share('fadeIn', 'Fade in', 1),
      share('fadeOut', 'Fade out', 0.3),
      share('gradient', 'Gradient', 0.3),
    ),
  ],
  presets: [
    preset('Pages', '#05060f #2a4fd1 #8f2ad1 #1a94b8'),
    preset('Glass', '#0a0514 #d1476b #d18f2a #6b47d1', {
      edges: 'on',
      density: 1.6,
      angle1: 0.3,
      angle2: 0.3,
      blur: 0.25,
      rotation: 110,
      scale: 1.6,
    }),
  ],
})

export const paperShapes = [waves, metaballs, pulsingBorder, smokeRing, spiral, colorPanels]
