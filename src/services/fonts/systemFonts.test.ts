import { afterEach, expect, test, vi } from 'vitest'
import { CURATED_FONTS } from './curatedFonts.ts'
import { fontCatalogSettings, loadPopularFontCatalog } from './fontCatalog.ts'
import { fontWeightFromStyleName, isItalicStyleName } from './styleNames.ts'
import {
  findPostScriptNameForFamily,
  getSystemFontFamilyInfo,
  listSystemFontFamilies,
  loadSystemFonts,
} from './systemFonts.ts'
import { getAvailableWeights, hasItalicStyle, webFontRequest } from './webFonts.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
const endpoint = 'https://fonts.googleapis.com/css2?family='

test.each([
  ['SemiBold Italic', 600, true],
  ['Extra Bold', 800, false],
  ['Italic', 400, true],
  ['UltraLight', 200, false],
  ['BoldOblique', 700, true],
])('the style %s weighs %d', (style, weight, italic) => {
  expect([fontWeightFromStyleName(style), isItalicStyleName(style)]).toEqual([weight, italic])
})

test('installed fonts come from the page, else from the host, else nothing changes', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await loadSystemFonts()).toBe(false)
  expect(warn).toHaveBeenCalledWith('[SystemFontService] No system fonts found from any source')
  vi.stubGlobal('desktopAPI', { getSystemFonts: async () => ['Zed', 'Alpha'] })
  expect(await loadSystemFonts()).toBe(true)
  expect(listSystemFontFamilies()).toEqual(['Alpha', 'Zed'])
  expect(getSystemFontFamilyInfo('Zed')).toEqual({ family: 'Zed', weights: [400], hasItalic: true })
  const face = (postscriptName: string, style: string) => ({
    postscriptName,
    fullName: postscriptName,
    family: 'Own',
    style,
  })
  vi.stubGlobal('queryLocalFonts', async () => [
    face('Own-It', 'Italic'),
    face('Own-B', 'Bold'),
    face('Own-R', 'Regular'),
  ])
  await loadSystemFonts()
  expect(getSystemFontFamilyInfo('Own')).toEqual({ family: 'Own', weights: [400, 700], hasItalic: true })
  expect(findPostScriptNameForFamily(' own ')).toBe('Own-R')
})

test('a web font is asked for as wanted first, then in forms that no family refuses', () => {
  expect(webFontRequest('Lato', [700, 400])).toEqual({
    key: 'Lato:700,400:ital',
    weights: [700, 400],
    addresses: [
      `${endpoint}Lato:ital,wght@0,700;0,400;1,700;1,400&display=swap`,
      `${endpoint}Lato:wght@400;700&display=swap`,
      `${endpoint}Lato&display=swap`,
    ],
  })
  expect(webFontRequest('No One', [700])).toMatchObject({
    key: 'No One:regular',
    addresses: [`${endpoint}No%20One&display=swap`],
  })
  expect(webFontRequest('Anton', [700]).key).toBe('Anton:regular')
  expect([getAvailableWeights('No One'), hasItalicStyle('No One')]).toEqual([[{ value: 400, label: 'Regular' }], true])
})

test('the catalogue lays what it fetches over its own list', async () => {
  const items = [{ family: 'Lato', variants: ['regular', '700italic'], axes: [{ tag: 'wght', start: 100, end: 900 }] }]
  vi.stubGlobal('fetch', async () => Response.json({ items }))
  fontCatalogSettings.address = 'https://relay.test/fonts'
  const catalog = await loadPopularFontCatalog()
  expect(catalog.get('Lato')?.weights).toEqual([400, 700])
  expect(catalog.get('Anton')?.weights).toEqual([400])
  expect(webFontRequest('Lato')).toMatchObject({
    key: 'Lato:variable:ital',
    addresses: { 0: `${endpoint}Lato:ital,wght@0,100..900;1,100..900&display=swap` },
  })
})

test('the curated table is whole', () => {
  expect(CURATED_FONTS).toHaveLength(99)
  expect(CURATED_FONTS[16]).toEqual({ family: 'Poppins', category: 'Geometric sans' })
})
