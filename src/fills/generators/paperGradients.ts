import { preset, range, select, share, underAllSettings } from '../parameterSchemas.ts'
import { grain, paper, presetTable, withColors } from './paperManifest.ts'

const meshGradient = paper('gradients', {
  id: 'mesh-gradient',
  label: 'Mesh gradient',
  palette: withColors(10),
  pace: 0.2,
  frame: { fit: true },
  params: [share('distortion', 'Distortion', 0.8), share('swirl', 'Swirl', 0.2), ...grain],
  presets: [
    preset('Twilight', '#101536 #3b2a7a #8a3068 #1c4f8c', { fit: 'cover' }),
    preset('Sunset', '#1b1f3b #6b2f5a #c2483f #d1803f', { distortion: 0.85, swirl: 0.25, scale: 1.2, fit: 'cover' }),
    preset('Ocean', '#031b2e #08476b #0d7a85 #12305e', { swirl: 0.5, fit: 'cover' }),
    preset('Forest', '#06170f #14452f #4a6b2a #0b3a3d', { distortion: 1, grainOverlay: 0.1, fit: 'cover' }),
  ],
})

const grainGradient = paper('gradients', {
  id: 'grain-gradient',
  label: 'Grain gradient',
  palette: withColors(7, ['Background']),
  pace: 0.5,
  frame: { fit: true },
  params: [
    select(
      'shape',
      'Shape',
      {
        wave: 'Wave',
        dots: 'Dots',
        truchet: 'Maze',
        corners: 'Corners',
        ripple: 'Ripple',
        blob: 'Blob',
        sphere: 'Sphere',
      },
      'corners',
    ),
    share('softness', 'Softness', 0.7),
    share('intensity', 'Distortion', 0.3),
    share('noise', 'Grain', 0.25),
  ],
  presets: [
    preset('Dusk', '#0a0818 #3a1d7a #9c2f7d #2456a8'),
    preset('Dunes', '#140b06 #5c2a12 #a8581f #c98a3c', { shape: 'wave', scale: 2.5, offsetY: 0.25 }),
    preset('Ripple', '#04121c #0b3c57 #16718a', { shape: 'ripple', softness: 1, scale: 1.5 }),
  ],
})

const staticMeshGradient = paper('gradients', {
  id: 'static-mesh-gradient',
  label: 'Still mesh gradient',
  palette: withColors(10),
  frame: { fit: true },
  params: [
    range('positions', 'Arrangement', [0, 100, 0.1], 2),
    share('mixing', 'Mixing', 0.9),
    share('waveX', 'Wave across', 0.6),
    share('waveY', 'Wave down', 0.6),
    ...underAllSettings(share('waveXShift', 'Shift across', 0.6), share('waveYShift', 'Shift down', 0.2)),
    ...grain,
  ],
  presets: [
    preset('Indigo', '#0d1033 #35217a #7a2a78 #14487f', { fit: 'cover' }),
    preset('Clay', '#24100c #7a3320 #a8622d #3d1a2b', { positions: 40, grainOverlay: 0.15, fit: 'cover' }),
  ],
})

const staticRadialGradient = paper('gradients', {
  id: 'static-radial-gradient',
  label: 'Still radial gradient',
  palette: withColors(10, ['Background']),
  frame: { fit: true },
  params: [
    range('radius', 'Radius', [0, 3, 0.01], 1.2),
    range('focalDistance', 'Focus distance', [0, 3, 0.01], 0.6),
    range('focalAngle', 'Focus angle', [0, 360, 1], 180),
    share('mixing', 'Mixing', 1),
    ...underAllSettings(
      range('falloff', 'Falloff', [-1, 1, 0.01], 0),
      share('distortion', 'Ripple', 0),
      range('distortionShift', 'Ripple shift', [-1, 1, 0.01], 0),
      range('distortionFreq', 'Ripple waves', [0, 20, 1], 12),
    ),
    ...grain,
  ],
  presets: [
    preset('Spotlight', '#05070f #101f4a #27489c #5a7fd1', { fit: 'cover' }),
    preset('Sunrise', '#140a1f #4a1740 #b0402c #e89a3c', {
      focalAngle: 0,
      focalDistance: 0.7,
      distortion: 0.3,
      fit: 'cover',
    }),
  ],
})

const swirl = paper('gradients', {
  id: 'swirl',
  label: 'Swirl',
  palette: withColors(10, ['Background']),
  pace: 0.32,
  frame: { fit: true },
  params: [
    range('bandCount', 'Bands', [0, 15, 1], 4),
    share('twist', 'Twist', 0.1),
    share('softness', 'Softness', 0),
    ...underAllSettings(
      share('center', 'Center', 0.2),
      share('proportion', 'Proportion', 0.5),
      share('noise', 'Noise', 0.2),
      share('noiseFrequency', 'Noise frequency', 0.4),
    ),
  ],
  presets: presetTable(
    'bandCount twist center proportion softness noiseFrequency noise pace offsetX offsetY',
    ['Default', '#330000 #ffd1d1 #ff8a8a #660000', 4, 0.1, 0.2, 0.5, 0, 0.4, 0.2, 0.32, 0, 0],
    ['007', '#E9E7DA #000000', 5, 0.3, 0, 0, 0, 0.5, 0, 1, 0, 0],
    ['Opening', '#ff8b61 #fefff0 #ffd8bd #ff8b61', 2, 0.3, 0.2, 0.5, 0, 0, 0, 0.5, -0.4, 1],
    ['Candy', '#ffcd66 #6bbceb #d7b3ff #ff9fff', 2, 0.15, 0.2, 0.5, 1, 0.5, 0, 1, 0, 0],
  ),
})

const godRays = paper('atmosphere', {
  id: 'god-rays',
  label: 'Light rays',
  palette: withColors(5, ['Background', 'Bloom'], 'Rays'),
  pace: 0.5,
  frame: { fit: true },
  params: [
    share('density', 'Density', 0.3),
    share('intensity', 'Intensity', 0.7),
    share('bloom', 'Bloom', 0.4),
    ...underAllSettings(
      share('spotty', 'Spots', 0.3),
      share('midSize', 'Center size', 0.2),
      share('midIntensity', 'Center glow', 0.4),
    ),
  ],
  presets: [
    preset('From above', '#050818 #1f3fb0 #4a6fd988 #8fb0ff66 #ffffff44', { offsetY: -0.6 }),
    preset('Golden hour', '#140802 #a84a0c #ffb04d88 #ff7a2666 #fff0c244', {
      offsetX: -0.8,
      offsetY: -0.55,
      density: 0.2,
    }),
  ],
})

export const paperGradients = [meshGradient, grainGradient, staticMeshGradient, staticRadialGradient, swirl, godRays]
