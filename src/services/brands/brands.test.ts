import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AssetManifest } from '../projectFolder/assets/assetRecords.ts'
import type { StoreSlide } from '../../model/records.ts'
import { FakeHostFiles } from '../projectFolder/storage/fakeHostFiles.ts'
import { TroubledBackend } from '../projectFolder/storage/troubledBackend.ts'
import type { BrandSubscription } from './brandRecords.ts'
import {
  acceptBrandTemplates,
  addBrandSubscription,
  forgetBrandSubscriptions,
  loadBrandSubscriptions,
  removeBrandSubscription,
  takeBrandUpdate,
} from './brandSubscriptions.ts'
import { capBrandTemplates, templateLimits } from './brandTemplates.ts'
import { buildBrandSnapshots } from './buildBrandSnapshots.ts'

const listPath = '/documents/Hesk Editor/Settings/brands.json'
const subscription: BrandSubscription = {
  brandId: 'grace',
  brandPath: '/brands/grace',
  addedAt: 1,
  lastSeenVersion: '1.1.0',
  acceptedTemplatesVersion: '1.1.0',
}
let host: FakeHostFiles
let warn: ReturnType<typeof vi.spyOn>
let project: TroubledBackend
let brand: TroubledBackend

beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, getDocumentsPath: async () => '/documents' })
  project = new TroubledBackend()
  brand = new TroubledBackend()
  forgetBrandSubscriptions()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('takes the older list of the first project that has brands, for the whole workspace', async () => {
  await project.writeJSON('settings/brands.json', { brands: [] })
  expect(await loadBrandSubscriptions(project)).toEqual([])
  expect(host.files.size).toBe(0)
  await project.writeJSON('settings/brands.json', { brands: [subscription] })
  expect(await loadBrandSubscriptions(project)).toEqual([subscription])
  expect(host.json(listPath)).toEqual({ brands: [subscription] })
  forgetBrandSubscriptions()
  expect(await loadBrandSubscriptions()).toEqual([subscription])
})

it.each(['{"brands": {}}', '{"brands": [{"bra'])(
  'never replaces a list that it does not understand: %s',
  async (text) => {
    host.put(listPath, text)
    expect(await loadBrandSubscriptions(project)).toEqual([])
    await loadBrandSubscriptions(project)
    expect(warn.mock.calls).toEqual([[expect.stringContaining(`brands.json at ${listPath} is malformed`)]])
    await expect(addBrandSubscription(subscription)).rejects.toThrow('invalid')
    expect(new TextDecoder().decode(host.files.get(listPath)!.bytes)).toBe(text)
  },
)

it('writes every change of the list at once, also those made together', async () => {
  const second = { ...subscription, brandId: 'second' }
  await Promise.all([addBrandSubscription(subscription), addBrandSubscription(second)])
  await fillBrand()
  const [found] = await build()
  await Promise.all([acceptBrandTemplates(found!), takeBrandUpdate(found!), removeBrandSubscription('second')])
  const updated = { ...subscription, lastSeenVersion: '1.2.0', acceptedTemplatesVersion: '1.2.0' }
  expect(host.json(listPath)).toEqual({ brands: [updated] })
  expect(await loadBrandSubscriptions()).toEqual([updated])
})

const swatch = (id: string, kind: string, value: unknown, pinned: boolean) => ({ id, kind, name: id, value, pinned })
async function fillBrand() {
  const brandMeta = { name: 'Grace', owner: 'us', version: '1.2.0', updatedAt: 1, changelog: [] }
  const files = [{ filename: 'a.hesk', type: 'design', order: 0 }]
  await brand.writeJSON('project.hesk', { id: 'grace', isBrand: true, brandMeta, files })
  const slide = {
    id: 's',
    name: 'Title',
    order: 0,
    designRole: 'title',
    variants: { 'en.hd.main': { layers: [{ id: 'a' }] } },
  }
  await brand.writeJSON('files/a.hesk', { id: 'a', type: 'design', slides: [slide] })
  const swatches = {
    red: swatch('red', 'color', '#ff0000', true),
    own: swatch('own', 'color', '#00ff00', false),
    logo: swatch('logo', 'media', { assetHash: 'aa11' }, true),
  }
  await brand.writeJSON('settings/swatches.json', { swatches })
  const assets = Object.fromEntries(
    ['aa11', 'bb22', 'cc33', 'dd44'].map((hash) => [
      hash,
      { hash, originalName: 'x.png', storedName: `${hash}-x.png` },
    ]),
  )
  await brand.writeJSON('settings/assets.json', { assets })
  for (const hash of ['aa11', 'bb22', 'cc33']) await brand.writeFile(`assets/${hash}-x.png`, new Uint8Array([1, 2]))
}
const build = (used: string[] = [], open = (_one: BrandSubscription): TroubledBackend | null => brand) =>
  buildBrandSnapshots({
    consumer: project,
    subscriptions: [subscription, { ...subscription, brandId: 'second' }],
    openBackend: open,
    usedBrandAssetHashes: new Set(used),
    assetService: { invalidateManifest() {} },
  })

it('lends the pinned swatches, and copies the pictures that the project needs once', async () => {
  await fillBrand()
  // cc33 is the project's own already; dd44 is missing in the brand.
  const own = { hash: 'cc33', originalName: 'mine.png', storedName: 'mine.png' }
  await project.writeJSON('settings/assets.json', { assets: { cc33: own } })
  const [snapshot] = await build(['bb22', 'cc33', 'dd44'])
  expect(Object.keys(snapshot!.swatches)).toEqual(['red', 'logo'])
  expect(snapshot).toMatchObject({ isOffline: false, currentVersion: '1.2.0', subscribedVersion: '1.1.0' })
  expect(snapshot).toMatchObject({ templates: [{ designRole: 'title', slide: { id: 's' } }], templatesPending: true })
  const { assets } = await project.json<AssetManifest>('settings/assets.json')
  expect(assets.cc33).toEqual(own)
  expect(assets.bb22).toMatchObject({ storedName: 'bb22.png', originalName: 'x.png' })
  expect(project.getAllPaths().filter((path) => path.startsWith('assets/'))).toEqual([
    'assets/bb22.png',
    'assets/aa11.png',
  ])
  project.writes = []
  await build(['bb22']).then(() => build(['bb22']))
  expect(project.writes.filter((path) => path.startsWith('assets/'))).toEqual([])
})

it.each<[string, () => void]>([
  ['folder is gone', () => brand.clear()],
  ['manifest can not be read', () => brand.unreadable.push('project.hesk')],
  ['swatches can not be read', () => brand.unreadable.push('settings/swatches.json')],
])('keeps a brand whose %s in the list as offline, and the others as they are', async (_what, trouble) => {
  await fillBrand()
  const healthy = new TroubledBackend()
  await healthy.writeJSON('project.hesk', { id: 'second', files: [] })
  trouble()
  const snapshots = await build(['aa11'], ({ brandId }) => (brandId === 'grace' ? brand : healthy))
  expect(snapshots[0]).toMatchObject({ brandId: 'grace', isOffline: true, swatches: {}, lastSeenVersion: '1.1.0' })
  expect(snapshots[1]).toMatchObject({ brandId: 'second', isOffline: false, templatesPending: false })
  expect(project.writes).toEqual([])
})

it('leaves out templates that are too large or too many, and says so', () => {
  const slide = (name: string, layers: object[] = [{}]) =>
    ({ id: 'a', name, designRole: 'title', variants: { 'en.hd.main': { layers } } }) as unknown as StoreSlide
  const slides = [
    slide('empty', []),
    slide('x'.repeat(templateLimits.bytes)),
    ...Array.from({ length: 52 }, () => slide('fits')),
  ]
  expect(capBrandTemplates([...slides, { ...slide('plain'), designRole: undefined }], 'grace')).toHaveLength(50)
  const told = '[brand] brand "grace" template cap: kept 50/50 — dropped 1 over 512KB, 2 over the 50-template cap'
  expect(warn).toHaveBeenCalledWith(told)
})
