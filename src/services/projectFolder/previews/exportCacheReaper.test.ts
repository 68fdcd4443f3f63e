import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ProjectManifest } from '../../../model/records.ts'
import { createProjectManifest } from '../project/projectLayout.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { sweepExportCache } from './exportCacheReaper.ts'
import { joinExportNaming } from './exportNaming.ts'

let disk: TroubledBackend
let manifest: ProjectManifest
const sweep = () => sweepExportCache({ storage: disk, loadProject: async () => manifest })
const left = async (folder: string) => (await disk.listDirectory(folder)).map(({ name }) => name)

beforeEach(async () => {
  joinExportNaming({
    exportFolderPath: (several, _formats, language, { id }) => `exports/${several ? `${language}/` : ''}${id}`,
    previewFolderPath: (several, _formats, language, { id }) => `previews/${several ? `${language}/` : ''}${id}`,
    exportFileName: (project, _format, number, variant, extension) => `${project}_${number}_${variant}.${extension}`,
    previewFileName: (project, _format, number, size) => `${project}_${number}_${size}.webp`,
    exportNamePrefix: (project) => project,
    isExportName: (name) => /^Easter_\d_(title|thumb)\.\w+$/.test(name),
    variants: ['title'],
    extensions: ['jpg', 'png'],
    previewSizes: ['thumb'],
  })
  disk = new TroubledBackend()
  manifest = createProjectManifest('Easter', [{ filename: 'in/Talk.hesk', type: 'presentation', order: 0 }])
  manifest.settings.availableFormats = [{ id: 'hd', label: 'HD', width: 1920, height: 1080 }]
  await disk.writeJSON('project.hesk', manifest)
  await disk.writeJSON('files/in/Talk.hesk', {
    name: 'Talk!',
    slides: [
      { id: 'a', order: 4 },
      { id: 'b', order: 2 },
    ],
  })
  const pictures = ['Easter_1_thumb.webp', 'Easter_3_thumb.webp', 'my own.webp']
  const thumbs = ['in__Talk_thumb.webp', 'in__Talk!_thumb.webp', 'old_thumb.webp', 'notes.webp']
  for (const path of [
    ...pictures.map((name) => `previews/hd/${name}`),
    ...thumbs.map((name) => `previews/files/${name}`),
    'exports/hd/Easter_2_title.png',
    'exports/hd/Easter_3_title.jpg',
    'exports/hd/Easter_3_title_retouched.jpg',
    'exports/hd/Easter_notes.pdf',
  ])
    await disk.writeFile(path, new Uint8Array([1]))
  const exports = { 'exports/hd/Easter_2_title': {}, 'exports/hd/Easter_3_title': {} }
  await disk.writeJSON('export-cache.json', { dimensions: 1, exports })
})
afterEach(() => joinExportNaming(null))

it('deletes pictures that no slide can have made, and nothing else', async () => {
  const plan = await sweep()
  expect(plan.cacheKeysToDelete).toEqual(['exports/hd/Easter_3_title'])
  expect(await left('previews/hd')).toEqual(['Easter_1_thumb.webp', 'my own.webp'])
  expect(await left('exports/hd')).toEqual(['Easter_2_title.png', 'Easter_3_title_retouched.jpg', 'Easter_notes.pdf'])
  expect(await left('previews/files')).toEqual(['in__Talk_thumb.webp', 'in__Talk!_thumb.webp', 'notes.webp'])
  const cache = { dimensions: 1, exports: { 'exports/hd/Easter_2_title': {} } }
  expect(await disk.readJSON('export-cache.json')).toEqual(cache)
})

it.each(['files/in/Talk.hesk', 'project.hesk'])('deletes nothing while %s can’t be read', async (path) => {
  await disk.writeFile(path, new TextEncoder().encode('{"half'))
  const before = disk.getAllPaths()
  expect((await sweep()).previewsToDelete).toEqual([])
  expect(disk.getAllPaths()).toEqual(before)
})

it('reads no file of the project where every picture belongs to one by its name', async () => {
  for (const folder of ['previews/hd', 'exports/hd']) await disk.deleteDirectory(folder)
  for (const path of ['export-cache.json', 'previews/files/old_thumb.webp', 'previews/files/in__Talk!_thumb.webp'])
    await disk.deleteFile(path)
  const read = vi.spyOn(disk, 'readFile')
  await sweep()
  expect(read.mock.calls.flat().filter((path) => path.startsWith('files/'))).toEqual([])
})
