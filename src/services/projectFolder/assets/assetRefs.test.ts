import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Fill, MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../app/toastService.ts'
import { stripRuntimeLayerFields } from '../../../model/legacyLayers.ts'
import { createMainVariant } from '../../../model/slides.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { createNewProjectFolder } from '../project/createNewProjectFolder.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { joinAssetPorts } from './assetPorts.ts'
import {
  resolveAssetRefsOnSlides,
  resolveLayerAssetRefs,
  restoreLayerAssetUrls,
  type AssetRefSource,
} from './assetRefs.ts'
import { getAssetService } from './assetServices.ts'
import { ProjectAssetResolver } from './projectAssetResolver.ts'
import { resolveMediaRefUrl, resolveThemeImageSrcs } from './mediaRefUrls.ts'

const url = (path: string) => `hesk-asset://local${path.split('/').map(encodeURIComponent).join('/')}`
const folder = '/w/Projects/easter'
const image = (media: MediaSource, more: object = {}) =>
  ({ id: 'l', type: 'shape', fills: [{ type: 'image', image: media } as Fill], ...more }) as Layer
const mediaOf = (layer: Layer | undefined) => layer!.fills![0]!.image!

let service: AssetRefSource & { assetResolver: ProjectAssetResolver }
let hash = ''
let swatchId = ''
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, asset: { toProtocolUrl: url } })
  vi.stubGlobal('localStorage', { getItem: () => '{"libraryPath":"/w"}', setItem() {} })
  await createNewProjectFolder(new DesktopStorageBackend(''), '/w/Projects', { name: 'Easter' })
  const assets = getAssetService(new DesktopStorageBackend(folder))
  ;({ hash, swatchId } = await assets.importAsset(new File(['a'], 'a b.png')))
  service = {
    projectPath: folder,
    assetResolver: new ProjectAssetResolver(assets),
    readSettings: async (name) => host.json(`${folder}/settings/${name}`),
  }
  host.put('/w/Downloads/pack/media/x.mp4', '123')
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
const stored = url(`${folder}/assets/a b.png`)

it('gives media working addresses from every kind of key, and counts what is missing', async () => {
  const missing = vi.fn()
  joinAssetPorts({ reportMissingLibraryRefs: missing })
  const library = (relPath: string, expectedSize?: number) => ({
    assetRef: { library: { projectId: '', packSlug: 'pack', relPath, expectedSize } },
  })
  const layers = [
    image({ assetHash: hash }),
    image({ assetRef: { swatchId } }),
    image({ src: '../assets/a b.png' }),
    image(library('media/x.mp4', 3)),
    image(library('media/x.mp4', 4)),
    image(library('media/gone.mp4')),
    image(library('../../secret')),
    image({ assetHash: 'lost' }),
    image({ assetRef: { swatchId: 'lost' } }),
  ]
  const slide = {
    id: 's',
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    layers,
    variants: { 'en.hd.main': { ...createMainVariant('en', 'hd', [], { width: 1, height: 1 }), layers } },
  } as unknown as StoreSlide
  expect(await resolveAssetRefsOnSlides([slide], service)).toEqual({
    attempted: 4,
    resolvedFromHash: 1,
    resolvedFromSwatchId: 1,
    resolvedFromLibrary: 1,
    backfilledHash: 1,
    missingSwatch: 1,
    missingAsset: 1,
    swatchMapSize: 1,
  })
  const found = slide.layers.map((layer) => mediaOf(layer).src)
  expect(found.slice(0, 4)).toEqual([stored, stored, '../assets/a b.png', url('/w/Downloads/pack/media/x.mp4')])
  expect(mediaOf(slide.layers[2]).assetHash).toBe(hash)
  expect(missing).toHaveBeenCalledTimes(1)
})

it('stores paths for its own media, keys for known ones and warns once about media outside', async () => {
  const warning = vi.spyOn(toastService, 'warning')
  const resolver = service.assetResolver
  const [shown] = await resolver.resolveLayerAssets([image({ src: '../assets/a b.png' })])
  expect(mediaOf(shown).src).toBe(stored)
  resolver.registerMapping('../assets/new.png', 'blob:1')
  const outside = url('/elsewhere/assets/a b.png')
  const layers = [
    shown!,
    image({ src: 'blob:1' }),
    image({ src: outside, assetHash: hash }),
    image({ src: outside }),
    image({ src: outside, assetHash: 'x' }),
    image({ src: 'https://a.b/c' }),
  ]
  const saved = await resolver.unresolveLayerAssets(layers)
  expect(saved.map((layer) => mediaOf(layer).src)).toEqual([
    '../assets/a b.png',
    '../assets/new.png',
    '',
    outside,
    outside,
    'https://a.b/c',
  ])
  expect(saved[5]).toBe(layers[5])
  expect(warning).toHaveBeenCalledTimes(1)
  expect(await resolver.resolvePath(undefined, hash)).toBe(`${folder}/assets/a b.png`)
  expect(await resolver.resolve('../assets/../../x')).toBeNull()
})

it.each([stored, url('/elsewhere/assets/m.png')])('keeps a mask whose key is in no list: %s', async (src) => {
  const masked = { id: 'm', type: 'shape', masks: [{ textureSource: { src, assetHash: 'lost' } }] } as unknown as Layer
  const sourceOf = (layer: Layer) => layer.masks![0]!.textureSource!.src
  await resolveLayerAssetRefs([masked], service)
  expect(sourceOf(masked)).toBe(src)
  const [saved] = await service.assetResolver.unresolveLayerAssets([masked])
  expect(sourceOf(stripRuntimeLayerFields(saved!))).toBe(src === stored ? '../assets/a b.png' : src)
})

it('restores copies for another project, and pictures of a theme', async () => {
  const layer = image(
    { assetRef: { swatchId } },
    { frame: { childLayers: [image({ assetHash: hash, src: 'old.png' })] } },
  )
  const urlFor = vi.fn(async () => 'hesk-asset://x')
  const [restored] = await restoreLayerAssetUrls([layer], urlFor, (id) => (id === swatchId ? hash : null))
  expect(mediaOf(restored)).toMatchObject({ src: 'hesk-asset://x', assetHash: hash })
  expect(urlFor).toHaveBeenCalledTimes(1)
  expect(mediaOf(layer).src).toBeUndefined()

  const [themed] = await resolveThemeImageSrcs([image({ assetHash: hash })], folder)
  expect(mediaOf(themed).src).toBe(stored)
  joinAssetPorts({ resolveValueRef: () => ({ assetHash: hash }) })
  expect(await resolveMediaRefUrl({ themeRole: 'x' }, { projectPath: folder })).toBe(stored)
  expect(await resolveMediaRefUrl('../assets/../../x', { projectPath: folder })).toBeNull()
})
