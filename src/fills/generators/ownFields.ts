import { preset, range, share, underAllSettings } from '../parameterSchemas.ts'
import type { GeneratorGroup, GeneratorManifest, ManifestFields } from './manifest.ts'

const field = (group: GeneratorGroup, fields: ManifestFields): GeneratorManifest => ({
  ...fields,
  family: 'own',
  kind: 'field',
  group,
  version: 1,
  defaultRenderScale: 0.5,
})

const mesh = field('gradients', {
  id: 'mesh',
  label: 'Color flow',
  palette: { fixed: ['Color 1', 'Color 2', 'Color 3', 'Color 4'] },
  params: [
    share('move', 'Movement', 0.6),
    range('blend', 'Separation', [0.3, 4, 0.05], 1.4),
    share('warp', 'Wobble', 0.5),
    ...underAllSettings(range('colorCycle', 'Color cycles a minute', [0, 10, 0.1], 0)),
  ],
  presets: [
    preset('Vespers', '#0f1440 #52227a #a13a63 #14507d'),
    preset('Harvest', '#2b1208 #8a3a12 #b0741f #4a1a2b', { blend: 2, colorCycle: 0.5 }),
  ],
})

const aurora = field('atmosphere', {
  id: 'aurora',
  label: 'Aurora',
  palette: { fixed: ['Sky', 'Horizon', 'Curtain', 'Curtain top'] },
  params: [
    range('intensity', 'Intensity', [0, 2, 0.01], 0.5),
    share('height', 'Position', 0.55),
    range('width', 'Reach', [0, 0.5, 0.01], 0.13),
    ...underAllSettings(range('sway', 'Sway', [0, 2, 0.01], 1), share('streaks', 'Streaks', 0.6)),
  ],
  presets: [
    preset('Northern sky', '#02040f #07182b #1ad18f #6b3dd1'),
    preset('Rose', '#07030f #1f0a26 #d1477d #3d52d1', { height: 0.7, width: 0.2, intensity: 0.4 }),
  ],
})

const glow = field('atmosphere', {
  id: 'glow',
  label: 'Soft glow',
  palette: { fixed: ['Top', 'Bottom', 'Light', 'Highlight'] },
  params: [
    range('intensity', 'Intensity', [0, 2, 0.01], 0.55),
    share('size', 'Size', 0.4),
    share('move', 'Movement', 0.8),
    ...underAllSettings(share('streak', 'Streak', 0.25)),
  ],
  presets: [
    preset('Candlelight', '#0f0605 #2b0f0a #b8471a #d99a3d'),
    preset('Moonlight', '#03060f #0a1838 #244fb0 #5ca3d1'),
  ],
})

const noise = field('atmosphere', {
  id: 'noise',
  label: 'Fog & clouds',
  palette: { fixed: ['Top', 'Bottom', 'Fog', 'Light'] },
  params: [
    share('density', 'Density', 0.6),
    range('zoom', 'Detail', [0.5, 8, 0.1], 1.8),
    share('beams', 'Light beams', 0.4),
    share('softness', 'Softness', 0.8),
    ...underAllSettings(
      range('warp', 'Curl', [0, 4, 0.05], 1.2),
      share('ground', 'Low lying', 0.6),
      range('drift', 'Wind', [-3, 3, 0.05], 0.5),
    ),
  ],
  presets: [
    preset('Stage haze', '#04060f #0b1633 #27427d #6b8fd1'),
    preset('Clouds', '#0f2e66 #2e62a8 #7d9cc7 #b8cce8', { beams: 0, ground: 0, warp: 0.4, drift: 2.5, density: 0.5 }),
    preset('Incense', '#0a0505 #1f0d08 #6b3d24 #c78f52', { warp: 3, zoom: 2.6, beams: 0.6 }),
  ],
})

const caustics = field('atmosphere', {
  id: 'caustics',
  label: 'Underwater light',
  palette: { fixed: ['Top', 'Bottom', 'Light'] },
  params: [
    range('bright', 'Brightness', [0, 2, 0.01], 0.5),
    range('tile', 'Density', [0.2, 4, 0.05], 0.8),
    range('sharp', 'Sharpness', [2, 16, 0.5], 8),
  ],
  presets: [
    { ...preset('Baptism', '#0f6b9e #031a38 #8fdcff'), speed: 0.5 },
    { ...preset('Lagoon', '#128f85 #03292e #c2ffe8', { tile: 1.4, bright: 0.4 }), speed: 0.5 },
  ],
})

export const ownFields = [mesh, aurora, glow, noise, caustics]
