import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../app/toastService.ts'
import { ProjectService, setCurrentProjectService } from '../project/ProjectService.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { joinProjectPorts } from '../project/projectPorts.ts'
import type { AssetManifest } from './assetRecords.ts'
import { resolveDroppedMedia } from './droppedMedia.ts'
import { placeMediaInVariants, pourMediaRefIntoLayer } from './placeMedia.ts'

let payload = ''
let files: File[] = []
/** Empty once the event has passed, as a browser's is. */
const dropData = () => {
  const data = { getData: () => payload, files: [...files] }
  queueMicrotask(() => Object.assign(data, { getData: () => '', files: [] }))
  return data as unknown as DataTransfer
}
let host: FakeHostFiles
beforeEach(() => {
  payload = ''
  files = [new File(['a'], 'a.png')]
  host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, asset: { toProtocolUrl: (path: string) => path } })
  setCurrentProjectService(new ProjectService('', new DesktopStorageBackend('/w/open')))
})
afterEach(() => {
  vi.unstubAllGlobals()
  setCurrentProjectService(null)
})
const drop = (projectPath: string | null, isInOpenProject = false) =>
  resolveDroppedMedia(dropData(), { isInOpenProject, openProjectId: 'open', projectPath })

it('keeps media where every computer that opens the slide finds them', async () => {
  expect((await drop('/w/open', true))[0]).not.toHaveProperty('library')
  expect((await drop('/w/other'))[0]).toMatchObject({ library: { projectId: 'open', relPath: 'assets/a.png' } })
  joinProjectPorts({ sharedProjectForPath: (path) => (path.startsWith('/shared/') ? { id: 's' } : null) })
  const copied = (await drop('/shared/show'))[0]!
  expect(copied).toMatchObject({ kind: 'image', src: '/shared/show/assets/a.png' })
  expect(copied).not.toHaveProperty('library')
  const { assets } = host.json<AssetManifest>('/shared/show/settings/assets.json')
  const provenance = { sourceOrigin: 'workspace', sourceProjectId: 'open', sourcePath: 'assets/a.png' }
  expect(assets[copied.assetHash!]).toMatchObject({ provenance })
  payload = '{"kind":"image","src":"https://a.b/c.png"}'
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

it('reads no film into the window when the disk is full', async () => {
  const film = new File(['film'], 'film.mp4', { type: 'video/mp4' })
  const read = vi.spyOn(film, 'arrayBuffer')
  files = [film]
  Object.assign(host.fs, {
    sha256File: async () => ({ hex: 'a'.repeat(64), size: 4 }),
    copyFile: async () => Promise.reject(new Error('ENOSPC: no space left on device, copyfile')),
  })
  Object.assign(globalThis.desktopAPI!, { getPathForFile: async () => '/stick/film.mp4' })
  const told = vi.spyOn(toastService, 'error')
  expect(await drop('/w/open', true)).toEqual([])
  expect(told).toHaveBeenCalledWith('Couldn\'t add "film.mp4" — the disk is full.')
  expect(read).not.toHaveBeenCalled()
})

it('tells of a damaged picture, and keeps nothing of it', async () => {
  vi.stubGlobal('document', {})
  vi.stubGlobal(
    'Image',
    class {
      src = ''
      decode = () => (this.src.includes('damaged') ? Promise.reject(new Error('EncodingError')) : Promise.resolve())
    },
  )
  files = ['damaged.jpg', 'whole.jpg'].map((name) => new File([name], name))
  const told = vi.spyOn(toastService, 'error')
  expect(await drop('/w/open', true)).toMatchObject([{ name: 'whole.jpg' }])
  expect(told).toHaveBeenCalledWith('Couldn\'t load "damaged.jpg".')
  expect([...host.files.keys()].filter((path) => path.includes('/assets/'))).toEqual(['/w/open/assets/whole.jpg'])
})

it('places media in the layer made for them, else below or on top', () => {
  const layer = (id: string, more: object = {}) => ({ id, type: 'shape', zIndex: 3, ...more }) as Layer
  const holder = layer('m', { role: 'media', fills: [{ type: 'image', image: { fit: 'contain' } }] })
  const make = () => ({ a: { layers: [layer('t'), holder] }, b: { layers: [layer('t')] } })
  const pictures = make()
  placeMediaInVariants(pictures, { kind: 'image', src: 'p' })
  expect(pictures.a.layers[1]).toMatchObject({ fills: [{ image: { src: 'p', fit: 'contain' } }] })
  expect(pictures.b.layers.map(({ tier }) => tier)).toEqual(['background', undefined])
  const clips = make()
  placeMediaInVariants(clips, { kind: 'video', src: 'v' })
  expect(clips.b.layers[1]).toMatchObject({
    shape: { fills: [{ video: { src: 'v', playbackMode: 'once' } }] },
    zIndex: 4,
  })

  const shape = layer('s', { shape: { type: 'rect' } })
  pourMediaRefIntoLayer(shape, { swatchId: 'w' }, 'u')
  expect(shape.shape!.fills).toMatchObject([
    { type: 'image', image: { src: 'u', assetRef: { swatchId: 'w' }, fit: 'cover' } },
  ])
})
