import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Swatch } from '../../fills/swatchRef.ts'
import { createTextLayer } from '../../layers/factories.ts'
import * as makerServices from '../app/makerServices.ts'
import type { SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import { withBrandDefaults } from './brandDefaults.ts'
import { publishBrandTemplateSlide } from './brandKit.ts'
import { brandKitToDraft, saveBrandKit, type BrandKitDraft, type SaveKitContext } from './brandKitDraft.ts'
import type { BrandManifest, BrandMeta, BrandSnapshot } from './brandRecords.ts'
import { dominantColors } from './logoColors.ts'
import { contrastOf } from './oklch.ts'
import { buildSiteThemeTokens } from './siteThemeTokens.ts'
import { stockPhotoService, withReferral } from './StockPhotoService.ts'
import { suggestBrandPalette, withLogoColors } from './suggestPalette.ts'
import { withWebsiteFindings } from './websiteImport.ts'

function project(brandMeta?: Partial<BrandMeta>, swatches: SwatchMap = {}) {
  const manifest = { brandMeta } as BrandManifest
  const context: SaveKitContext = {
    getSwatches: () => swatches,
    addSwatch: (swatch) => void (swatches[swatch.id] = swatch),
    updateSwatch: (id, patch) => void Object.assign(swatches[id]!, patch),
    loadProject: () => Promise.resolve(manifest),
    persistSwatches: () => Promise.resolve(),
    updateProject: (fields) => Promise.resolve(Object.assign(manifest, fields)),
  }
  return { swatches, context }
}
const pinned = (id: string, kind: string) => ({ id, kind, name: id, value: { assetHash: id }, pinned: true }) as Swatch

it('saves a kit so that it opens as it was, keeps what the wizard never shows, and unpins what left it', async () => {
  const kit = {
    textStyles: { quote: { swatchId: 'style' } },
    icons: { pack: 'line' },
    photos: [{ assetRef: { swatchId: 'old' } }],
  }
  const { swatches, context } = project(
    { version: '1.2.0', kit },
    { style: pinned('style', 'text-style'), old: pinned('old', 'media'), logo: pinned('logo', 'media') },
  )
  const draft: BrandKitDraft = {
    ...brandKitToDraft(undefined, {}),
    name: 'Grace Hill',
    logos: { primary: { swatchId: 'logo', assetHash: 'logo', name: 'logo' } },
    colors: { primary: '#aa2200', 'text-dark': '#ffffff' },
    colorRecipes: { 'text-dark': { base: 'primary' } },
    colorExtras: [
      { name: 'St. John', hex: '#111111' },
      { name: 'St. John', hex: '#222222' },
    ],
    fonts: {
      heading: { family: 'Lora', weight: 700 },
      subheading: { family: 'Lora', weight: 400 },
      body: { family: 'Lora', weight: 400 },
    },
  }
  const meta = await saveBrandKit(draft, context)
  expect(brandKitToDraft(meta, swatches)).toEqual(draft)
  expect(meta).toMatchObject({ version: '1.2.0', kit: { textStyles: kit.textStyles, icons: kit.icons } })
  expect([swatches['style']!.pinned, swatches['old']!.pinned, meta.kit!.fonts!.body]).toEqual([
    true,
    false,
    meta.kit!.fonts!.subheading,
  ])
  const refs = [{ swatchId: 'brandkit-color-extra-st-john-2' }, { swatchId: 'brandkit-color-primary', source: 'brand' }]
  expect(publishBrandTemplateSlide(refs, meta.kit)).toEqual([{ brandRole: 'colors.extras.st-john-2' }, refs[1]])
})

it.each(['#aa2200', '#ffff00', '#000000', '#808080'])(
  'suggests words that can be read on every ground, from %s',
  (primaryHex) => {
    const palette = suggestBrandPalette({ primaryHex, locked: { background: '#101010', surface: '#202020' } })
    expect([palette.primary.hex, palette.background.hex]).toEqual([primaryHex, '#101010'])
    for (const [text, ground] of [
      ['text', 'surface'],
      ['text-dark', 'surface-dark'],
    ] as const)
      expect(contrastOf(palette[text].hex, palette[ground].hex)).toBeGreaterThan(7)
  },
)

it.each([
  ['#101014', '#f0e0d0'],
  ['#fffaf0', '#201810'],
])('writes a new text on %s in that text colour of the default brand which can be read there', (ground, color) => {
  const swatches = Object.fromEntries(
    ['#201810', '#f0e0d0'].map((value) => [value, { ...pinned(value, 'color'), value }]),
  )
  const kit = { colors: { text: { swatchId: '#201810' }, 'text-dark': { swatchId: '#f0e0d0' } } }
  const brand = { brandId: 'b', brandMeta: { kit }, swatches } as unknown as BrandSnapshot
  const context = { activeBrandId: 'b', brandSnapshots: [brand], backgroundColor: ground }
  expect(withBrandDefaults(createTextLayer(0, 0), context).text!.fills![0]).toMatchObject({
    color,
    colorRef: { brandId: 'b', swatchId: color },
  })
})

it('finds the colours of a logo that are neither grey nor see-through, and fills the empty slots with the new ones', () => {
  const pixels = [
    [128, 128, 128, 255],
    [0, 200, 0, 0],
    [200, 0, 0, 255],
    [0, 0, 200, 255],
    [0, 0, 202, 255],
  ].flat()
  const found = dominantColors(Uint8ClampedArray.from(pixels), 5)
  expect(found).toEqual(['#0000c9', '#c80000'])
  expect(withLogoColors({ primary: '#0000cc' }, found)).toEqual({ primary: '#0000cc', secondary: '#c80000' })
})

it('lets no family name out of its CSS value or its link', async () => {
  const { swatches, context } = project()
  const family = 'A";}</style>&x'
  const { kit } = await saveBrandKit(
    { ...brandKitToDraft(undefined, {}), fonts: { body: { family }, heading: { family } } },
    context,
  )
  const { properties, fontLinks, dark } = buildSiteThemeTokens(kit, swatches, {
    isGoogleFont: () => true,
    darkMode: 'dark',
  })
  expect(properties['--font']).toMatch(/^"A[^"<;}]+", system-ui/)
  expect([fontLinks.map(({ href }) => new URL(href).searchParams.get('family')), dark]).toEqual([
    [`${family}:wght@400;700`],
    undefined,
  ])
})

it('takes from a website only what the draft lacks', () => {
  const weights = () => [{ value: 300 }]
  const site = {
    colors: { primary: '#111111', extras: [] },
    fonts: [
      { family: 'Own', frequency: 9, loadable: false },
      { family: 'Lora', frequency: 1, loadable: true },
    ],
  }
  const merged = withWebsiteFindings(
    { ...brandKitToDraft(undefined, {}), colors: { primary: '#222222' } },
    site,
    undefined,
    weights,
  )
  expect(merged).toMatchObject({
    colors: { primary: '#222222' },
    fonts: { heading: { family: 'Lora', weight: 300 }, body: { family: 'Lora' } },
  })
  expect(withWebsiteFindings(merged, site, undefined, weights)).toBe(merged)
})

it('searches stock photos, stops asking a service that has no key, and gives a download a plain name', async () => {
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    const photo = {
      id: '../a b',
      width: 3,
      height: 2,
      urls: { full: `${base}/photo` },
      user: { name: 'Ann', links: { html: 'file:///x' } },
    }
    response.writeHead(url.includes('pexels') ? 503 : 200, {
      'content-type': url === '/photo' ? 'image/svg+xml' : 'application/json',
    })
    response.end(JSON.stringify({ results: [photo] }))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  vi.spyOn(makerServices, 'backendBase').mockReturnValue(base)
  onTestFinished(() => void server.close())
  await stockPhotoService.search('a&b')
  const [photo] = await stockPhotoService.search('hill', { orientation: 'landscape' })
  expect(asked.slice(2)).toEqual(['/api/stock/unsplash?query=hill&page=1&per_page=10&orientation=landscape'])
  expect([(await stockPhotoService.downloadImageAsFile(photo!)).name, withReferral(photo!.photographerUrl)]).toEqual([
    'unsplash-ab.svg',
    null,
  ])
})
