import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../app/toastService.ts'
import { ProjectService, setCurrentProjectService } from '../project/ProjectService.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import type { AssetService } from './AssetService.ts'
import { resolveDroppedMedia, type MediaDropTools } from './droppedMedia.ts'
import { placeMediaInVariants, pourMediaRefIntoLayer } from './placeMedia.ts'
import type { PlaceableMedia } from './placeableMedia.ts'

let payload = ''
const data = { getData: () => payload } as unknown as DataTransfer
const tools: MediaDropTools = {
  async readDroppedMedia(_data, assets: AssetService | null) {
    const hash = assets && (await assets.importAsset(new File(['a'], 'a.png'))).hash
    return { medias: [{ kind: 'image', src: 'x', ...(hash && { assetHash: hash }) }] }
  },
  importFileIntoProject: async ({ absolutePath }) => ({ hash: 'copy', src: `copy of ${absolutePath}` }),
  isSharedProjectPath: (path) => path.startsWith('/shared/'),
  ensureLibraryReady: async () => {},
}
let host: FakeHostFiles
beforeEach(() => {
  payload = ''
  host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, asset: { toProtocolUrl: (path: string) => path } })
  setCurrentProjectService(new ProjectService('', new DesktopStorageBackend('/w/open')))
})
afterEach(() => {
  vi.unstubAllGlobals()
  setCurrentProjectService(null)
})
const drop = (projectPath: string | null, isInOpenProject = false) =>
  resolveDroppedMedia(data, { isInOpenProject, openProjectId: 'open', projectPath }, tools)

it('keeps media where every computer that opens the slide finds them', async () => {
  expect((await drop('/w/open', true))[0]).not.toHaveProperty('library')
  expect((await drop('/w/other'))[0]).toMatchObject({ library: { projectId: 'open', relPath: 'assets/a.png' } })
  expect((await drop('/shared/show'))[0]).toEqual({
    kind: 'image',
    src: 'copy of /w/open/assets/a.png',
    assetHash: 'copy',
  })
  payload = '{"src":"https://a.b/c.png"}'
  expect((await drop('/shared/show'))[0]).not.toHaveProperty('library')
})

it('uses the target project while none is open, and says so when there is no home at all', async () => {
  setCurrentProjectService(null)
  await drop('/w/other')
  expect([...host.files.keys()]).toContain('/w/other/assets/a.png')
  const warning = vi.spyOn(toastService, 'warning')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await drop(null)).toEqual([])
  expect(warning).toHaveBeenCalledWith('Couldn’t add media — the library isn’t available.')
})

it('places media in the layer made for them, else below or on top', () => {
  const layer = (id: string, more: object = {}) => ({ id, type: 'shape', zIndex: 3, ...more }) as Layer
  const makers = {
    replaceLayerMedia: (old: Layer, media: PlaceableMedia) =>
      layer(old.id, { fills: [{ type: 'image', image: { src: media.src } }] }),
    createMediaLayer: ({ media }: { media: PlaceableMedia }) =>
      layer('new', { name: media.dropDefaults?.playbackMode }),
    createBackgroundLayer: () => layer('background'),
  }
  const holder = layer('m', { role: 'media', fills: [{ type: 'image', image: { fit: 'contain' } }] })
  const make = () => ({ a: { layers: [layer('t'), holder] }, b: { layers: [layer('t')] } })
  const pictures = make()
  placeMediaInVariants(pictures, { kind: 'image', src: 'p' }, makers)
  expect(pictures.a.layers[1]).toMatchObject({ fills: [{ image: { src: 'p', fit: 'contain' } }] })
  expect(pictures.b.layers.map(({ id }) => id)).toEqual(['background', 't'])
  const clips = make()
  placeMediaInVariants(clips, { kind: 'video', src: 'v' }, makers)
  expect(clips.b.layers[1]).toMatchObject({ id: 'new', name: 'once', zIndex: 4 })

  const shape = layer('s', { shape: { type: 'rect' } })
  pourMediaRefIntoLayer(shape, { swatchId: 'w' }, 'u')
  expect(shape.shape!.fills).toMatchObject([
    { type: 'image', image: { src: 'u', assetRef: { swatchId: 'w' }, fit: 'cover' } },
  ])
})
