import { expect, it } from 'vitest'
import { TroubledBackend } from '../../storage/troubledBackend.ts'
import { migrateProjectSchema } from './projectSchema.ts'
import { migrateProjectStorage } from './storageLayout.ts'

it('gives a first-level project every default once', () => {
  const { data, result } = migrateProjectSchema<Record<string, unknown>>({
    name: 'He is Risen!',
    canvasSize: { width: 800, height: 600 },
  })
  expect(data).toMatchObject({
    schemaVersion: 5,
    slug: 'he-is-risen',
    fonts: [],
    settings: { defaultDesignSize: { width: 800, height: 600 }, autoSave: { enabled: true, intervalMs: 30000 } },
  })
  expect(result).toMatchObject({ migrated: true, fromVersion: 1, toVersion: 5 })
  expect(migrateProjectSchema(data)).toEqual({
    data,
    result: { migrated: false, fromVersion: 5, toVersion: 5, changes: [] },
  })
})

it.each([
  ['1.0', 5, true],
  [4, 5, false],
  [7, 7, false],
])('raises level %j to %j', (schemaVersion, to, hasDefaults) => {
  const { data, result } = migrateProjectSchema<Record<string, unknown>>({ schemaVersion, settings: {} })
  expect(result).toMatchObject({ fromVersion: schemaVersion, toVersion: to })
  expect('autoSave' in (data.settings as object)).toBe(hasDefaults)
})

it('carries crops and video backgrounds of old slides over', () => {
  const picture = (feather: number) => ({
    id: 'a',
    width: 400,
    height: 200,
    crop: { enabled: true, feather, offsetX: 10 },
    shape: { fills: [{ type: 'image', image: { src: 'x' } }] },
  })
  const video = {
    id: 'b',
    image: { type: 'video', src: 'v.mp4' },
    fills: [{ type: 'color' }, { id: 'old', type: 'video', video: { src: 'o', _isPlaying: true } }],
  }
  const slides = [{ layers: [picture(50)], variants: { 'en.hd.main': { layers: [picture(500), video] } } }]
  const { data } = migrateProjectSchema({ schemaVersion: 2, slides })
  const [first] = data.slides[0]!.layers as Record<string, unknown>[]
  const [second, third] = data.slides[0]!.variants['en.hd.main'].layers as Record<string, unknown>[]
  expect(first).toMatchObject({
    edgeFeather: { top: 0.25 },
    originalBounds: { width: 400, height: 200 },
    shape: { fills: [{ image: { transform: { cx: 210, cy: 100, scale: 1 } } }] },
  })
  expect(first).not.toHaveProperty('crop')
  expect(second).toMatchObject({ edgeFeather: { left: 1 } })
  expect(third).toMatchObject({ fills: [{ type: 'color' }, { id: 'old', type: 'video', video: { src: 'v.mp4' } }] })
  expect(third).not.toHaveProperty('image')
})

it('moves the old media list, but never over a newer one or from a file that can not be read', async () => {
  const disk = new TroubledBackend()
  await disk.text('assets/manifest.json', '{"assets":{"k":{}}}')
  await disk.text('swatches.json', '{"swatches":{"a":{}}}')
  await disk.text('settings/swatches.json', '{"swatches":{}}')
  disk.unreadable = ['assets/manifest.json']
  await migrateProjectStorage(disk)
  expect(await disk.fileExists('settings/assets.json')).toBe(false)
  disk.unreadable = []
  await migrateProjectStorage(disk)
  expect(await disk.json('settings/assets.json')).toEqual({ assets: { k: {} } })
  expect(disk.getAllPaths().sort()).toEqual([
    'settings/assets.json',
    'settings/brands.json',
    'settings/swatches.json',
    'swatches.json',
  ])
})
