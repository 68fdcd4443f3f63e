import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { EditorProjectSync } from './editorProjectSync.ts'
import { fileOnDisk, forgetEverything, getState, openProject, projectPath, storedFile } from './savingFixture.ts'

beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
})
afterEach(() => {
  forgetEverything()
  vi.restoreAllMocks()
})

it('keeps a picture that the media list does not know, after the window was hidden for long', async () => {
  const disk = new TroubledBackend()
  const file = storedFile('a', { a1: 'one' })
  const picture = { id: 'p', type: 'image', name: 'p', x: 0, y: 0, width: 9, height: 9, zIndex: 1 }
  const image = { src: '../assets/p.png', assetHash: 'unlisted' }
  file.slides[0]!.variants['en.hd.main']!.layers.push({ ...picture, image } as unknown as Layer)
  await disk.text(`${projectPath}/assets/p.png`, 'png')
  await openProject(disk, [file])
  await getState().setActiveFile('a')
  await new EditorProjectSync(new ProjectService(projectPath, disk)).restoreAssetUrls()
  const shown = getState().layers.find(({ id }) => id === 'p') as { image?: { src?: string } }
  expect(shown.image?.src).toMatch(/^blob:/)
  getState().updateLayer('p', { x: 5 })
  await getState().flushAutoSaveNow()
  const layers = (await fileOnDisk(disk, 'a')).slides[0]!.variants['en.hd.main']!.layers
  expect(layers.find(({ id }) => id === 'p')).toMatchObject({ x: 5, image })
})

it('keeps the addresses that the canvas shows while the project is saved', async () => {
  const disk = new TroubledBackend()
  await openProject(disk, [storedFile('a', { a1: 'one' })])
  const project = new ProjectService(projectPath, disk)
  const { hash } = await project.assetService.importBlob(new Blob(['bytes']), 'notes.txt')
  const address = await project.assetService.getAssetUrl(hash)
  await new EditorProjectSync(project).syncToProjectFolder({ activeOnly: true })
  expect(await (await fetch(address!)).text()).toBe('bytes')
})

it('lists the formats of all its files, whichever was opened last', async () => {
  const disk = new TroubledBackend()
  const tall = { 'en.story.main': { canvasSize: { width: 1080, height: 1920 }, layers: [] } }
  const story = storedFile('b', { b1: '' }, { formats: ['story'] })
  story.slides[0] = { ...story.slides[0]!, primaryFormatId: 'story', variants: tall }
  await openProject(disk, [storedFile('a', { a1: 'one' }), story])
  const project = new ProjectService(projectPath, disk)
  const formatsWith = async (fileId: string) => {
    await getState().setActiveFile(fileId)
    await new EditorProjectSync(project).syncToProjectFolder({ activeOnly: true })
    return (await project.getSettings())!.availableFormats.map(({ id }) => id).toSorted()
  }
  // A project of an older version lists formats that none of its files uses, until all were read.
  for (const fileId of ['a', 'b']) await formatsWith(fileId)
  const both = ['hd', 'story']
  expect(await formatsWith('b')).toEqual(both)
  expect(await formatsWith('a')).toEqual(both)
  getState().addFormat({ ...getState().availableFormats[0]!, id: 'custom_1', label: 'Wall', width: 900, height: 900 })
  expect(await formatsWith('b')).toContain('custom_1')
  await getState().setActiveFile('a')
  getState().removeFormat('custom_1')
  expect(await formatsWith('b')).toEqual(both)
})

it('gives the copy of a file that is not open the formats of its original', async () => {
  const disk = new TroubledBackend()
  const [hd, square] = ['hd', 'square'].map((id) => getCanvasFormat(id)!)
  await openProject(disk, [
    storedFile('a', { a1: 'one' }, { availableFormats: [hd!, square!] }),
    storedFile('b', { b1: 'two' }, { availableFormats: [hd!] }),
  ])
  for (const fileId of ['a', 'b']) await getState().setActiveFile(fileId)
  getState().duplicateFile('a')
  await getState().flushAutoSaveNow()
  expect((await fileOnDisk(disk, 'a Copy')).availableFormats).toHaveLength(2)
})
