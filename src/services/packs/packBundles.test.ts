import { afterEach, expect, it, vi } from 'vitest'
import { Refusal, startMakerService } from '../../../tests/services/makerService.ts'
import { signInToContentSite, signOutContentSite } from '../account/contentSiteAccount.ts'
import { makerSettings } from '../app/makerServices.ts'
import { fetchPackBundles } from './packBundles.ts'

async function backendAnswering(link: object) {
  const bundles = {
    hd: { url: 'https://site.example/a?formats=hd', size: 3 },
    '4K': { url: 'https://site.example/a', size: 4 },
  }
  const downloads = { '4k': { file_01: { url: 'exports/4K/sky.mp4' } } }
  const service = await startMakerService({
    '/wp-json/vty/v1/token': { token: 't' },
    '/vty-content/sky/downloads.json': { bundles, downloads },
    '/api/download/sky': link,
  })
  Object.assign(makerSettings, service.settings)
  await signInToContentSite('a@b', 'p')
  const start = vi.fn(async (_request: object) => {})
  vi.stubGlobal('desktopAPI', { download: { start, onProgress: () => () => {} } })
  return { service, start }
}
afterEach(async () => {
  vi.unstubAllGlobals()
  await signOutContentSite()
})

it('asks for a signed link for each bundle that the pack has, however its name is written', async () => {
  const { service, start } = await backendAnswering({ url: 'https://signed.example/1' })
  expect(await fetchPackBundles('sky', ['HD', '8k', '4k'], {})).toBe(7)
  expect(service.callsTo('/api/download/sky').map(({ query }) => String(query))).toEqual(['formats=hd', ''])
  expect(start.mock.calls[0]![0]).toMatchObject({
    files: [
      { url: 'https://signed.example/1', destPath: '~/Documents/Hesk Editor/Downloads/sky/bundles/HD/sky_HD.zip' },
    ],
  })
  expect(JSON.stringify(start.mock.calls[1])).toContain('/Downloads/sky/exports/4K/sky_4k.zip')
})

it.each([
  [new Refusal(401), 'Your Vantry session has expired. Sign in again to download packs.'],
  [new Refusal(403, { error: 'Your plan has ended' }), 'Your plan has ended'],
  [new Refusal(403), 'Could not start the download (403).'],
  [{}, 'Could not start the download — no link was returned.'],
])('says why the answer %j starts no download', async (link, message) => {
  await backendAnswering(link)
  await expect(fetchPackBundles('sky', ['hd'], {})).rejects.toThrow(message)
})
