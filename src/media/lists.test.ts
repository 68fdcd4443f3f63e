import { expect, it } from 'vitest'
import type { Swatch } from '../fills/swatchRef.ts'
import { packFileAddress } from '../services/packs/packAddresses.ts'
import type { AssetEntry } from '../services/projectFolder/assets/assetRecords.ts'
import type { StoreFile } from '../model/records.ts'
import { MemoryStorageBackend } from '../services/projectFolder/storage/memoryStorageBackend.ts'
import { groupFiles } from './contents/fileSections.ts'
import { searchImageVariables } from './library/imageVariables.ts'
import { mergeProjectMedia } from './library/projectMedia.ts'
import { readPackSlides } from './packs/packContents.ts'

it('lists what a person would put on a slide, each once', () => {
  const entry = (name: string, more = {}) =>
    ({ hash: name, originalName: name, storedName: name, mimeType: '', ...more }) as AssetEntry
  const entries = [
    ...['plain.png', 'small.mp4', 'notes.pdf', 'embedded-mask-1.png'].map((name) => entry(name)),
    entry('clip.MOV', { renditions: { h264: 'small.mp4' } }),
    entry('brand.png', { mirroredFromBrandId: 'b' }),
  ]
  const swatches = ['clip.MOV', 'gone.png', 'small.mp4'].map(
    (name) => ({ id: name, name, kind: 'media', value: { assetHash: name } }) as Swatch,
  )
  expect(mergeProjectMedia(swatches, entries).map(({ kind, name }) => `${kind} ${name}`)).toEqual([
    'video clip.MOV',
    'image plain.png',
  ])
  expect(mergeProjectMedia(swatches, [], { manifestLoaded: false })).toHaveLength(3)
})

it('sorts files by kind and folder, with those that only the project lists', () => {
  const files = ['Z/b', 'A/c', 'a'].map(
    (path) => ({ name: path.at(-1), filename: `${path}.hesk`, fileType: 'design' }) as StoreFile,
  )
  const entries = [
    { filename: 'a.hesk', type: 'design' },
    { filename: 'wall.hesk', type: 'surface' },
  ]
  const outline = (query: string) =>
    groupFiles(files, entries, query).map(
      ({ title, count, folders }) => `${title} ${count}: ${folders.map(({ name }) => name).join()}`,
    )
  expect(outline('')).toEqual(['Designs 3: ,A,Z', 'Surfaces 1: '])
  expect(outline('C')).toEqual(['Designs 1: A'])
})

it('finds variables that hold pictures, the best name first', () => {
  const names = { team_logo: 'Team', sponsor: 'Sponsor logo', main: 'Logo', text: 'Logo words' }
  const variables = new Map(
    Object.entries(names).map(([id, name]) => [id, { name, value: 1, shape: id === 'text' ? 'text' : 'image' }]),
  )
  const hits = searchImageVariables(new Map([['score', { variables }]]), ' LOGO ')
  expect(hits.map(({ name }) => name)).toEqual(['Logo', 'Sponsor logo', 'Team'])
})

it("reads a pack's slides in the wide format, with their finished pictures where it lists any", async () => {
  const files = new MemoryStorageBackend()
  const slides = (format: string) => ({
    slides: [2, 1].map((number) => ({ number, title: `${format}/${number}.webp` })),
  })
  await files.writeJSON('previews/manifest.json', { formats: { square: slides('square'), hd: slides('hd') } })
  expect(await readPackSlides('p', files)).toMatchObject([
    { label: 'Slide 1', previewThumbRel: 'previews/hd/1.webp' },
    { label: 'Slide 2' },
  ])
  const url = (name: string) => packFileAddress('p', `exports/${name}.jpg`)
  const hd = {
    a: { url: url('1') },
    plain: { url: url('n'), slideNumber: 2, isNoText: true },
    b: { url: url('2'), label: 'Risen' },
  }
  await files.writeJSON('downloads.json', { downloads: { hd } })
  await files.writeFile('exports/2.jpg', new Uint8Array(1))
  expect(await readPackSlides('p', files)).toMatchObject([
    { slideNumber: 1, exportRel: 'exports/1.jpg', localExport: false },
    { label: 'Risen', previewThumbRel: 'previews/hd/2.webp', localExport: true },
  ])
})
