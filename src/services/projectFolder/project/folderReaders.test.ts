import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { createNewProjectFolder } from './createNewProjectFolder.ts'
import {
  appendSlideToProjectFile,
  collectSlideAssetRefs,
  loadProjectSlides,
  readProjectFolderFormats,
} from './folderReaders.ts'

let host: FakeHostFiles
let folder = ''
let count = 0
const slide = (id: string, format = 'widescreen') => ({
  id,
  name: id,
  order: 0,
  primaryLanguage: 'en',
  primaryFormatId: format,
  variants: { [`en.${format}.main`]: { canvasSize: { width: 1, height: 1 }, layers: [] } },
})
beforeEach(() => {
  host = new FakeHostFiles()
  folder = `/w/Themes/T${++count}`
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: host.fs,
    heskfile: { write: async (path: string, data: object) => host.put(path, data) },
  })
  const entry = (filename: string, type?: string) => ({ filename, type, order: 0 })
  host.put(`${folder}/project.hesk`, {
    id: 't',
    files: [entry('../x.hesk'), entry('notes.hesk', 'document'), entry('a.hesk'), entry('b.hesk', 'presentation')],
  })
  host.put(`${folder}/files/a.hesk`, { id: 'fa', slides: [slide('1'), { ...slide('2', 'vertical'), fileId: 'own' }] })
  host.put(`${folder}/files/b.hesk`, { id: 'fb', type: 'presentation', slides: [slide('3')] })
})
afterEach(() => vi.unstubAllGlobals())

it('reads a folder that is not open, once, and again after a write', async () => {
  const read = vi.spyOn(host.fs, 'readFile')
  const slides = await loadProjectSlides(folder)
  expect(slides.map(({ id, fileId }) => [id, fileId])).toEqual([
    ['1', 'fa'],
    ['2', 'own'],
    ['3', 'fb'],
  ])
  read.mockClear()
  expect(await loadProjectSlides(folder)).toBe(slides)
  expect(read).not.toHaveBeenCalled()
  expect((await readProjectFolderFormats(folder)).map((format) => format.id)).toEqual(['hd', 'vertical'])

  const id = await appendSlideToProjectFile(folder, slides[0]!, 'title')
  const [, added] = host.json<{ slides: object[] }>(`${folder}/files/b.hesk`).slides
  expect(added).toMatchObject({ id, designRole: 'title' })
  expect(added).not.toHaveProperty('fileId')
  expect(await loadProjectSlides(folder)).toHaveLength(4)
})

it('never starts a new file over one that it can not read', async () => {
  host.put(`${folder}/files/b.hesk`, '{"slides":[')
  await expect(appendSlideToProjectFile(folder, slide('n'), 'title')).rejects.toThrow("can't be read")
  host.put(`${folder}/project.hesk`, { id: 't', files: [] })
  await appendSlideToProjectFile(folder, slide('n'), 'title')
  expect(host.json(`${folder}/files/Templates.hesk`)).toMatchObject({
    heskVersion: 1,
    slides: [{ designRole: 'title' }],
  })
  expect(host.json(`${folder}/project.hesk`)).toMatchObject({ files: [{ filename: 'Templates.hesk' }] })
})

it('collects media and swatches at any depth', () => {
  const refs = collectSlideAssetRefs([
    {
      fills: [{ assetHash: '', image: { src: '../assets/a.png', assetHash: 'h' } }],
      colorRef: { swatchId: 's' },
      other: { swatchId: 'no' },
    },
  ])
  expect([...refs.assetHashes, ...refs.swatchIds, ...refs.legacyFilenames]).toEqual(['h', 's', 'a.png'])
})

it('writes to absolute paths of the host, with versions for manifests only', async () => {
  const service = await createNewProjectFolder(new DesktopStorageBackend(''), '/w/Projects', { name: 'New' })
  await service.updateProject({ name: 'Newer' })
  await service.assetService.importAsset(new File(['a'], 'a.txt'))
  const paths = [...host.files.keys()].filter((path) => path.startsWith('/w/Projects/'))
  expect(paths).toContain('/w/Projects/new/assets/a.txt')
  expect(paths.filter((path) => path.includes('.hesk-versions'))).toHaveLength(1)
  expect(paths.some((path) => path.includes('.tmp-'))).toBe(false)
  expect(host.json('/w/Projects/new/project.hesk')).toMatchObject({ name: 'Newer', version: 2 })
})
