import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { afterEach, expect, test, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { HeskFile, StoreSlide } from '../../model/records.ts'
import {
  collectTextLayerFontFamilies,
  countLayersUsingFontFamily,
  replaceFontFamilyInLayers,
  replaceFontFamilyInSlides,
  splitFontFamiliesByAvailability,
} from './fontReplacement.ts'
import { subsetFontForText } from './fontSubset.ts'
import { parseFont } from './parsedFont.ts'
import { collectSubsetFontsForFile } from './sharedFileFonts.ts'
import { createProjectAssetReader } from './standaloneShare.ts'

const resolve = createRequire(import.meta.url).resolve
const read = (name: string) => new Uint8Array(readFileSync(resolve(name)))
const arimo = () => read('@fontsource/arimo/files/arimo-latin-400-normal.woff')
const text = (fields: Partial<TextRecord>, visible = true) => {
  const layer = createTextLayer(0, 0, 'hello')
  return { ...layer, visible, text: { ...layer.text!, ...fields } }
}
const serveSubsetter = () =>
  vi.stubGlobal('fetch', async () => new Response(read('harfbuzzjs/dist/harfbuzz-subset.wasm')))
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const styledText = applyStyleToRange(buildStructuredText('hello'), { start: 1, end: 2 }, { fontFamily: 'Old' })
const layers = [
  text({ fontFamily: ' Inter ' }),
  text({ fontFamily: 'Arial', structuredText: styledText }),
  text({ fontFamily: 'Old' }, false),
  text({ fontFamily: 'a; b' }),
]

test('families of visible texts are collected, those of all texts replaced', () => {
  expect(collectTextLayerFontFamilies(layers)).toEqual(['Arial', 'Inter', 'Old'])
  expect([countLayersUsingFontFamily(layers, 'Old'), countLayersUsingFontFamily(layers, 'inter')]).toEqual([2, 0])
  const replaced = replaceFontFamilyInLayers(layers, 'Old', 'New')
  expect(replaced.map((layer, index) => layer === layers[index])).toEqual([true, false, false, true])
  expect(replaced[1]!.text!.fontFamily).toBe('Arial')
  expect(replaced[1]!.text!.structuredText!.lines[0]!.words[0]!.characters![1]!.style).toEqual({ fontFamily: 'New' })
})

test('a slide is written back only when one of its variants changed', () => {
  const variant = { languageCode: 'en', formatId: 'hd', snapshotId: 'main', layers }
  const slide = { id: 's', primaryLanguage: 'en', primaryFormatId: 'hd', variants: { 'en.hd.main': variant } }
  const replace = (family: string) => replaceFontFamilyInSlides([slide as unknown as StoreSlide], family, 'New')
  expect(replace('Old')).toMatchObject({ layersUpdated: 2, slides: { s: { id: 's' } } })
  expect(replace('None')).toEqual({ layersUpdated: 0, slides: {} })
})

test('a family is missing only when nothing can supply it', () => {
  const split = (installedFamilies: string[]) =>
    splitFontFamiliesByAvailability(['Inter', 'Own', 'Web', 'Gone'], { installedFamilies, catalogFamilies: ['web'] })
  expect(split(['own'])).toEqual({ available: ['Inter', 'Own'], fetchable: ['Web'], missing: ['Gone'] })
  expect(split([]).missing).toEqual([])
})

test('a subset keeps its letters and their kerning', async () => {
  serveSubsetter()
  const bytes = (await subsetFontForText(arimo(), { fontCacheKey: 'a', text: 'AV' }))!
  expect(bytes.length).toBeLessThan(arimo().length)
  const [whole, subset] = [parseFont(arimo())!, parseFont(bytes)!]
  const width = (font: typeof whole, value: string) => font.shape(value).reduce((sum, glyph) => sum + glyph.advance, 0)
  expect([subset.covers(65), subset.covers(66)]).toEqual([true, false])
  expect(width(subset, 'AV')).toBe(width(whole, 'AV'))
  expect(width(subset, 'AV')).toBeLessThan(width(subset, 'A') + width(subset, 'V'))
})

test('faces that share a file share a subset, and one missing font does not cost the others', async () => {
  serveSubsetter()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const face = (family: string, binaryHash: string) => ({ family, binaryHash })
  const fonts = [face('One', 'x'), face('Two', 'x'), face('Bad', 'y')]
  const shown = [text({ content: 'Q', fontFamily: 'One' }), text({ content: 'Z', fontFamily: 'Two' })]
  const file = { slides: [{ variants: { a: { layers: shown, projection: { fonts } } } }] } as unknown as HeskFile
  const embedded = await collectSubsetFontsForFile(file, async ({ family }) => {
    if (family === 'Bad') throw new Error('gone')
    return arimo()
  })
  expect(embedded.map((font) => font.binaryHash)).toEqual(['x'])
  const subset = parseFont(embedded[0]!.bytes)!
  expect(['Q', 'Z', 'B'].map((letter) => subset.covers(letter.codePointAt(0)!))).toEqual([true, true, false])
  expect(warn).toHaveBeenCalledOnce()
})

test('a package reads media of its project and nothing else', async () => {
  const readAsBlob = vi.fn(async (_path: string) => new Uint8Array([1]))
  vi.stubGlobal('desktopAPI', { asset: { readAsBlob } })
  const settings: Record<string, unknown> = {
    'assets.json': { assets: { h1: { storedName: 'a.png', mimeType: 'image/png' } } },
    'swatches.json': { swatches: { s1: { kind: 'media', value: { assetHash: 'h1' } } } },
  }
  const readAsset = createProjectAssetReader({ projectPath: '/p', readSettings: async (name) => settings[name] })
  expect(await readAsset({ assetRef: { swatchId: 's1' } })).toMatchObject({ ext: 'png' })
  expect(await readAsset({ assetHash: 'h1' })).toMatchObject({ mimeType: 'image/png' })
  expect(await readAsset({ src: '../assets/b/c.mp4' })).toMatchObject({ ext: 'mp4' })
  expect(await readAsset({ src: '../assets/../../secret' })).toBeNull()
  expect(await readAsset({})).toBeNull()
  expect(readAsBlob.mock.calls).toEqual([['/p/assets/a.png'], ['/p/assets/a.png'], ['/p/assets/b/c.mp4']])
})
