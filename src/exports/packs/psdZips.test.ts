import { expect, it, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import { openArchive } from '../../services/projectFolder/packages/archive.ts'
import { MemoryStorageBackend } from '../../services/projectFolder/storage/memoryStorageBackend.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import type { PackSlides } from './packSlides.ts'
import { generatePsdZip } from './psdZips.ts'

it("packs the slides that can be written, and deletes only this file's archives of formats that are gone", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const project = new MemoryStorageBackend()
  for (const name of ['My_Series_square', 'My_Series_2_square']) await project.writeJSON(`psd/${name}.zip`, {})
  const slides = ['A/B', 'Broken'].map((slideName, index) => ({
    slideName,
    slideNumber: index + 1,
    layers: [createTextLayer(0, 0)],
  }))
  const pack = {
    outputName: 'My Series',
    formats: [{ format: { id: 'instagram_story' }, slides }],
  } as unknown as PackSlides
  const psdOf = async ({ slideName }: ExportedSlide) =>
    slideName === 'Broken' ? Promise.reject(new Error('no')) : new Blob(['psd'])
  await generatePsdZip({ project, pack, signal: new AbortController().signal }, psdOf)

  const names = (await project.listDirectory('psd')).map(({ name }) => name)
  expect(names.sort()).toEqual(['My_Series_2_square.zip', 'My_Series_instagram_story.zip'])
  const archive = await openArchive((await project.readFile('psd/My_Series_instagram_story.zip'))!)
  expect(archive.names.toSorted()).toEqual(['01_A B.psd', 'FONTS.txt'])
})
