import { preset, range, select, share, underAllSettings } from '../parameterSchemas.ts'
import type { GeneratorManifest, ManifestFields } from './manifest.ts'

const kind = (fields: Omit<ManifestFields, 'palette'>): GeneratorManifest => ({
  ...fields,
  family: 'particles',
  kind: 'particles',
  group: 'particles',
  version: 1,
  defaultRenderScale: 1,
  palette: { fixed: [], list: { label: 'Tint', min: 0, max: 4 } },
})

const size = range('size', 'Size', [0.3, 3, 0.05], 1)
const wind = (initial: number, label = 'Wind') => range('wind', label, [-1, 1, 0.05], initial)
const opacity = (initial: number) => range('opacity', 'Opacity', [0.05, 1, 0.05], initial)
const sway = range('sway', 'Sway', [0, 2, 0.05], 1)

const snow = kind({
  id: 'snow',
  label: 'Snow',
  params: [
    select('style', 'Style', { soft: 'Soft flakes', crystals: 'Crystals', flurries: 'Flurries' }),
    range('count', 'Flakes', [20, 2000, 10], 350),
    size,
    range('fall', 'Fall speed', [0.01, 0.4, 0.01], 0.07),
    wind(0.2),
    ...underAllSettings(share('gust', 'Gusts', 0.3), sway, share('dof', 'Depth blur', 0.5), opacity(0.9)),
  ],
  presets: [
    preset('Gentle snow', ''),
    preset('Crystals', '', { style: 'crystals', count: 140, size: 1.5, fall: 0.04 }),
    preset('Blizzard', '', { style: 'flurries', count: 1600, fall: 0.25, wind: 1, gust: 1 }),
  ],
})

const falling = kind({
  id: 'falling',
  label: 'Falling objects',
  params: [
    select('set', 'Objects', {
      leaves: 'Leaves',
      petals: 'Petals',
      hearts: 'Hearts',
      stars: 'Stars',
      feathers: 'Feathers',
      confetti: 'Confetti',
    }),
    select('colors', 'Colors', { natural: 'Natural', palette: 'From the tints' }),
    range('count', 'Amount', [5, 600, 5], 45),
    size,
    range('fall', 'Fall speed', [0.01, 0.5, 0.01], 0.08),
    ...underAllSettings(
      select('dir', 'Direction', { down: 'Down', up: 'Up' }),
      wind(0.3),
      sway,
      share('tumble', 'Tumble', 0.5),
      share('variety', 'Variety', 0.6),
    ),
  ],
  presets: [
    preset('Autumn leaves', ''),
    preset('Petals', '', { set: 'petals', count: 90 }),
    preset('Confetti', '', { set: 'confetti', count: 320, fall: 0.16, tumble: 0.9 }),
    preset('Hearts', '', { set: 'hearts', dir: 'up', wind: 0 }),
    preset('Golden stars', '#ffd978 #fff3cf', { set: 'stars', colors: 'palette', count: 90, fall: 0.04 }),
    preset('Feathers', '', { set: 'feathers', count: 20, fall: 0.04 }),
  ],
})

const bokeh = kind({
  id: 'bokeh',
  label: 'Bokeh',
  params: [
    select('shape', 'Shape', { circle: 'Circles', hex: 'Hexagons', mixed: 'Mixed' }),
    range('count', 'Lights', [5, 300, 5], 60),
    size,
    range('glow', 'Brightness', [0.1, 2, 0.05], 0.9),
    ...underAllSettings(
      share('focus', 'In focus', 0.35),
      range('drift', 'Drift', [-2, 2, 0.05], 0.4),
      range('rise', 'Rise', [-1, 1, 0.05], 0.2),
      share('twinkle', 'Twinkle', 0.5),
    ),
  ],
  presets: [
    preset('Warm lights', '#ffb84d #ff8a3d'),
    preset('City night', '#4d9eff #d15cff #3dd9c7', { shape: 'mixed', count: 90 }),
  ],
})

const embers = kind({
  id: 'embers',
  label: 'Embers',
  params: [
    range('count', 'Sparks', [10, 1000, 10], 180),
    size,
    range('rise', 'Rise speed', [0.02, 0.5, 0.01], 0.1),
    ...underAllSettings(wind(0.2), share('flicker', 'Flicker', 0.6)),
  ],
  presets: [
    preset('Campfire', '#ff8a26 #ffc24d #ff521a'),
    preset('Gold dust', '#ffe08f #fff5d6', { count: 500, size: 0.6, rise: 0.03, flicker: 0.9 }),
  ],
})

const lights = kind({
  id: 'lights',
  label: 'Drifting lights',
  params: [
    range('count', 'Lights', [5, 600, 5], 90),
    size,
    ...underAllSettings(range('wander', 'Wander', [0, 3, 0.05], 1), share('pulse', 'Pulse', 0.8)),
  ],
  presets: [
    preset('Fireflies', '#e3ff7a #ffe066'),
    preset('Starry night', '#ffffff #bcd4ff', { count: 450, size: 0.4, wander: 0.05, pulse: 0.6 }),
  ],
})

const rain = kind({
  id: 'rain',
  label: 'Rain',
  params: [
    range('count', 'Drops', [100, 3000, 10], 1100),
    range('fall', 'Fall speed', [0.3, 4, 0.05], 1.6),
    ...underAllSettings(range('length', 'Streak length', [0.3, 2.5, 0.05], 1), wind(0.25, 'Slant'), opacity(0.45)),
  ],
  presets: [
    preset('Steady rain', ''),
    preset('Downpour', '', { count: 2400, fall: 2.6, length: 1.4, wind: 0.4, opacity: 0.6 }),
  ],
})

const starStreaks = kind({
  id: 'star-streaks',
  label: 'Star streaks',
  params: [
    range('count', 'Stars', [50, 3000, 10], 900),
    range('fly', 'Fly speed', [0.01, 0.6, 0.01], 0.06),
    size,
    ...underAllSettings(share('streak', 'Streaks', 0.3)),
  ],
  presets: [preset('Voyage', '#8fb8ff'), preset('Light speed', '#6b9eff', { count: 700, fly: 0.3, streak: 1 })],
})

export const particles = [snow, falling, bokeh, embers, lights, rain, starStreaks]
