import type { RequestListener } from 'node:http'
import { expect, it } from 'vitest'
import { startTestService } from '../net/testService.ts'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { registerBrandExtractionHandlers } from '../ipc/brandExtractionHandlers.ts'
import { chromaOf, extractColorsFromSources } from './colors.ts'
import { extractBrandFromWebsite } from './extractBrand.ts'
import { extractFontsFromSources } from './fonts.ts'
import { findWebsiteResourceUrls } from './websiteResources.ts'

type Answers = Record<string, { status?: number; type?: string; location?: string; body?: string | Buffer }>
const site = (answers: Answers): RequestListener => {
  return (request, response) => {
    const { status = 200, type, location, body = '' } = answers[request.url!] ?? { status: 404 }
    response.writeHead(status, { ...(type && { 'content-type': type }), ...(location && { location }) }).end(body)
  }
}

it("reads a site's colours, fonts and logo", async () => {
  const page = `<head><link rel=stylesheet href=/a.css><link rel="icon" sizes="16x16" href="/16.png">
    <link rel="icon" sizes="any 192X192" href="/192.png"><link rel="icon" href="/plain.ico">
    <meta name="theme-color" content="#808080"><style>:root{--brand: #c62828} h1{color:#C62828; font-family: "Playfair Display", serif}</style>
    </head><header><img src="/top.svg"></header><img src='/img/Logo.png'>`
  const { fetch } = await startTestService(
    site({
      '/': { body: page },
      '/a.css': {
        body: 'a{border-left-color:rgb(21, 101, 192)} p{color:#333;font-family:system-ui} b{fill:#15658aff}',
      },
      '/192.png': { type: 'text/html', body: 'Not here' },
      '/img/Logo.png': { status: 301, location: 'https://cdn.example/final.PNG' },
      '/final.PNG': { body: 'picture' },
    }),
  )
  expect(await extractBrandFromWebsite(' http://church.example', fetch)).toEqual({
    ok: true,
    sourceUrl: 'https://church.example/',
    colors: { primary: '#c62828', extras: ['#1565c0'] },
    fonts: [{ family: 'Playfair Display', frequency: 1, loadable: true }],
    logo: {
      data: new Uint8Array(Buffer.from('picture')),
      mimeType: 'image/png',
      filename: 'logo.png',
      sourceUrl: 'https://cdn.example/final.PNG',
    },
  })
})

it('reaches public sites alone, and reads no more than it may', async () => {
  const megabytes = (count: number) => Buffer.alloc(count * 1024 ** 2, ' ')
  const to = (location: string) => ({ status: 302, location })
  const { fetch } = await startTestService(
    site({
      '/full': { body: megabytes(2) },
      '/over': { body: Buffer.concat([megabytes(2), Buffer.from(' ')]) },
      '/4': to('/3'),
      '/3': to('/2'),
      '/2': to('/1'),
      '/1': to('/full'),
      '/plain': to('http://church.example/full'),
      '/inside': to('https://192.168.0.1/full'),
    }),
  )
  const { router, page } = joinPageAndHost()
  registerBrandExtractionHandlers({ router }, { fetchAddress: fetch })
  const unreachable = "Couldn't reach that site."
  const notPublic = 'That URL needs to be a public https:// website address.'
  const cases: [string, string | undefined][] = [
    ['church.example/full', undefined],
    ['church.example/3', undefined],
    ['church.example/4', unreachable],
    ['church.example/over', unreachable],
    ['church.example/plain', unreachable],
    ['church.example/inside', unreachable],
    ['church.example/none', unreachable],
    ['https://printer.local', notPublic],
    ['  ', 'Enter a website address first.'],
  ]
  for (const [typed, error] of cases) expect((await page.brand.extractFromWebsite(typed)).error, typed).toBe(error)
})

it('ranks colours by use and strength, and leaves greys out', () => {
  const css = ['{color:#0f0} a{color:#0f0;background : #1565c0} x{--a:#1565c0;--b:#ff000080;color:#777}']
  expect(extractColorsFromSources({ css, themeColor: null })).toEqual({ primary: '#1565c0', extras: ['#00ff00'] })
  expect(extractColorsFromSources({ css, themeColor: '#0000ff' }).primary).toBe('#0000ff')
  expect(extractColorsFromSources({ css: ['a{color:#fff}'], themeColor: '#eee' })).toEqual({
    primary: null,
    extras: [],
  })
  // The published values of the colour space.
  expect([chromaOf('#ff0000'), chromaOf('#0000ff'), chromaOf('#ffffff')].map((chroma) => chroma.toFixed(3))).toEqual([
    '0.258',
    '0.313',
    '0.000',
  ])
})

it('knows its fonts by their whole name', () => {
  const css = ['a{font-family: source serif 4}', "b{font-family:'Source Serif Pro'} c{FONT-FAMILY: 'source serif pro'}"]
  expect(extractFontsFromSources({ css })).toEqual([
    { family: 'Source Serif Pro', frequency: 2, loadable: false },
    { family: 'source serif 4', frequency: 1, loadable: true },
  ])
})

it('is not held up by hostile pages', () => {
  const many = (text: string) => text.repeat(2_000_000 / text.length)
  const startedAt = performance.now()
  for (const text of ['<link ', '<style>', '<header>', 'a', 'a="', "='", ' ']) {
    findWebsiteResourceUrls(many(text), 'https://church.example/')
    findWebsiteResourceUrls(`<link ${many(text)}>`, 'https://church.example/')
  }
  for (const text of ['-', '--a:rgb(', 'color:', 'color ', 'font-family:', 'border-a', '#', ' ']) {
    extractColorsFromSources({ css: [many(text)], themeColor: null })
    extractFontsFromSources({ css: [many(text)] })
  }
  // Seconds here; a pattern that starts over at every letter takes hours.
  expect(performance.now() - startedAt).toBeLessThan(30_000)
})
