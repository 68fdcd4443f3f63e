import { expect, it } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { createProjectManifest } from '../../services/projectFolder/project/projectLayout.ts'
import { buildPackListings } from './packManifests.ts'
import { readPackSlides, type PackSlides } from './packSlides.ts'

it('lists what is there, by the ids by which the website knows the formats', () => {
  const size = { width: 1920, height: 1080 }
  const format = { id: 'hd', label: 'HD', ...size, variants: [] }
  const slide = { slideId: 'a', slideNumber: 1, slideName: 'Grace', layers: [] }
  const files = [{ filename: 'Songs.hesk', type: 'presentation', order: 0 } as const]
  const pack = {
    file: { id: 'f', name: 'Songs', filename: 'Songs.hesk' },
    outputName: 'Songs',
    manifest: createProjectManifest('Easter', files),
    language: 'en',
    hasMultipleLanguages: false,
    slides: [{ id: 'a', name: 'Grace' }],
    formats: [{ format, slides: [slide] }],
  } as unknown as PackSlides
  const names = [
    'exports/hd-1920x1080/Easter_Grace_HD01.jpg',
    'previews/hd-1920x1080/Easter_Grace_HD01_preview.webp',
    'previews/hd-1920x1080/Easter_Grace_HD01_hero.webp',
    'psd/Songs_hd.zip',
    'psd/Talk_hd.zip',
  ]
  const sizes = new Map(names.map((name) => [name, 5]))
  const listings = buildPackListings({ pack, slug: 'easter', title: 'Easter', sizes, fonts: [], featuredImages: {} })
  const [title, hero] = ['preview', 'hero'].map((ending) => `hd-1920x1080/Easter_Grace_HD01_${ending}.webp`)
  expect(listings.websiteManifest).toMatchObject({
    formats: { hd: { dimensions: size, slides: [{ number: 1, slideId: 'a', title, hero }] } },
    featuredImages: { primary: hero, byFormat: { hd: hero } },
  })
  expect(Object.keys(listings.downloads.downloads['hd']!)).toEqual(['slide_01'])
  expect(listings.downloads.psd!.files.map(({ label }) => label)).toEqual(['HD Photoshop'])
})

it('packs the slides of another file also in formats that the open one lacks', async () => {
  const manifest = createProjectManifest('Easter')
  manifest.settings.availableFormats = [{ id: 'custom_9', label: 'LED wall', width: 3000, height: 500 }]
  const place = { languageCode: 'en', formatId: 'custom_9', snapshotId: 'main' }
  const variants = { 'en.custom_9.main': { ...place, canvasSize: { width: 3000, height: 500 }, layers: [] } }
  const file = { id: 'wall', name: 'Wall', filename: 'Wall.hesk', fileType: 'design' } as StoreFile
  const slide = { id: 'a', name: 'A', fileId: 'wall', order: 0, primaryLanguage: 'en', variants }
  useEditorStore.setState({ files: [file], slides: [slide as unknown as StoreSlide], availableFormats: [] })
  expect((await readPackSlides(manifest, file)).formats).toMatchObject([
    { format: { id: 'custom_9', label: 'LED wall', width: 3000 }, slides: [{ slideId: 'a' }] },
  ])
})
