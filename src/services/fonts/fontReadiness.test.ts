import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { afterEach, expect, test, vi } from 'vitest'
import { parseFontFileName } from './diskFonts.ts'
import { ensureFontReady, registerEmbeddedFontFace } from './fontReadiness.ts'
import { fontGeneration, getRegisteredParsedFont, hasFontBinary, registerFontBinary } from './fontRegistry.ts'
import { googleFontSettings, pickFontSource, readFontSources } from './googleFonts.ts'
import { resolveGoogleFontUrl } from './googleFontUrl.ts'

const resolve = createRequire(import.meta.url).resolve
const inter = (face: string) =>
  new Uint8Array(readFileSync(resolve(`@fontsource/inter/files/inter-latin-${face}.woff`)))

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  googleFontSettings.isEnabled = true
})
const offline = () => {
  googleFontSettings.isEnabled = false
  return vi.spyOn(console, 'warn').mockImplementation(() => {})
}

test('the newest file of a family wins; a name inside a file only fills a gap', async () => {
  const before = fontGeneration()
  await registerFontBinary('a', inter('400-normal'))
  expect(getRegisteredParsedFont('inter')?.weight).toBe(400)
  await registerFontBinary('b', inter('700-normal'))
  expect(getRegisteredParsedFont('Inter')?.weight).toBe(400)
  await registerFontBinary('c', inter('700-normal'), 'Inter')
  expect(getRegisteredParsedFont('Inter')?.weight).toBe(700)
  expect(await registerFontBinary('d', new Uint8Array(50), 'Broken')).toBeNull()
  expect([hasFontBinary('Broken'), fontGeneration() - before]).toEqual([false, 3])
})

test('an upright face that turns out to be italic is refused', async () => {
  const warn = offline()
  vi.stubGlobal('desktopAPI', { fetchGoogleFontBinary: async () => inter('400-italic') })
  expect(await ensureFontReady('Leaning')).toBe(false)
  expect(warn.mock.lastCall?.join(' ')).toContain('is italic; rejecting')
  expect(hasFontBinary('Leaning')).toBe(false)
  expect(await ensureFontReady('Leaning', 400, 'italic')).toBe(true)
})

test('a font that arrives in a package later is used, though it was missing before', async () => {
  offline()
  expect(await ensureFontReady('Late')).toBe(false)
  await registerEmbeddedFontFace('Late', 700, 'normal', inter('700-normal'))
  expect(await ensureFontReady('Late', 400)).toBe(true)
  expect(await ensureFontReady('')).toBe(false)
})

test('a network that never answers holds nobody for longer than some seconds', async () => {
  vi.useFakeTimers()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const swallow = (_address: string, { signal }: RequestInit) =>
    new Promise((_answer, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
  vi.stubGlobal('fetch', swallow)
  const ready = ensureFontReady('Swallowed')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await ready).toBe(false)
  expect(warn).toHaveBeenCalled()
})

test('of a style sheet, the file that holds the letters is taken', () => {
  const sheet = `
    @font-face { src: url(https://x/cyrillic.woff2) format('woff2'); unicode-range: U+0301, U+0400-045F; }
    @font-face { src: url("https://x/latin.woff2") format('woff2'); unicode-range: U+0000-00FF; }`
  expect(pickFontSource(readFontSources(sheet))?.url).toBe('https://x/latin.woff2')
  expect(pickFontSource(readFontSources(sheet), 'Бог')?.url).toBe('https://x/cyrillic.woff2')
})

test.each([
  ['https://x/a.woff2?v=3', 'woff2'],
  ['https://x/a.OTF', 'otf'],
  ['https://x/a', 'ttf'],
])('the address %s names the format %s', async (url, format) => {
  vi.stubGlobal('desktopAPI', { resolveGoogleFontUrl: async () => url })
  expect(await resolveGoogleFontUrl(url)).toEqual({ url, format })
})

test.each([
  ['/f/OpenSans-SemiBoldItalic.ttf', 'open sans', 600, true],
  ['C:\\Fonts\\Roboto_Condensed-Light.otf', 'roboto condensed', 300, false],
  ['/f/Arial.ttf', 'arial', 400, false],
  ['/f/Gotham Extra Bold.otf', 'gotham', 800, false],
  ['/f/DejaVuSans-Oblique.ttf', 'deja vu sans', 400, true],
])('the file name %s tells its face', (path, family, weight, italic) => {
  expect(parseFontFileName(path)).toEqual({ family, weight, italic })
})
