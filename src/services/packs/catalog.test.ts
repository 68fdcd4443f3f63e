import { afterEach, expect, it, vi } from 'vitest'
import { Refusal, startMakerService } from '../../../tests/services/makerService.ts'
import { makerSettings } from '../app/makerServices.ts'
import { createCatalogClient, type CatalogPack } from './catalogClient.ts'
import { buildCatalogShelves, queryCatalog } from './catalogQuery.ts'

const [site, snapshot] = ['/wp-json/vty/v1/catalog', '/vty-content/catalog.json']
async function clientWith(answers: Parameters<typeof startMakerService>[0]) {
  const service = await startMakerService(answers)
  Object.assign(makerSettings, service.settings)
  return { service, base: service.address, ...createCatalogClient(() => {}) }
}
afterEach(() => void vi.useRealTimers())

it('reads the copy before the site, asks again without a refused token, and reuses a list for half an hour', async () => {
  const { service, base, fetchPackCatalog } = await clientWith({
    [site]: ({ headers }) => (headers.authorization ? new Refusal(403) : { packs: [{ slug: 'a' }, null] }),
  })
  const read = (minutesAgo: number) =>
    fetchPackCatalog(base, 't', Date.now() - minutesAgo * 60_000, { timeoutMs: 9000 })
  expect(await read(30)).toMatchObject({ packs: [{ name: 'a', categoryIds: [] }], source: 'wordpress' })
  expect(await read(29)).toEqual({ packs: [], fromCache: true, source: 'wordpress' })
  service.answers[snapshot] = [{ slug: 'b' }]
  expect(await read(31)).toMatchObject({ packs: [{ slug: 'b' }], fromCache: false, source: 'cloudfront-snapshot' })
})

it('spares a failing site for longer each time, unless forced', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { service, base, fetchCatalogGuarded } = await clientWith({ [site]: [{ slug: 'a' }] })
  const read = (force = false) => fetchCatalogGuarded(base, null, { force, hasLocalCache: true })
  await Promise.all([read(), read()])
  service.answers[site] = new Refusal(503)
  await expect(read()).rejects.toThrow('Failed to fetch catalog: 503 Service Unavailable')
  await expect(read(true)).rejects.toThrow('503')
  vi.setSystemTime(Date.now() + 29_000)
  expect(await read()).toMatchObject({ packs: [{ slug: 'a' }], fromCache: true })
  expect(service.callsTo(site)).toHaveLength(3)
  vi.setSystemTime(Date.now() + 1000)
  await expect(read()).rejects.toThrow('503')
})

const now = Date.parse('2026-03-10')
const pack = (slug: string, more: Partial<CatalogPack>): CatalogPack => ({
  slug,
  name: slug,
  thumbnailUrl: '',
  categoryIds: [],
  contentHints: [],
  ...more,
})
const packs = [
  pack('old', {
    publishedAt: '2025-01-01',
    categoryIds: [7, 2],
    formats: ['Widescreen'],
    textIndex: { hd: ['He is Risen'] },
  }),
  pack('noël', { publishedAt: '2026-03-01', categoryIds: [5], categoryOrder: 1, formats: ['square'], downloads7d: 9 }),
  pack('new', { publishedAt: '2026-03-09', categoryIds: [2], trending: 2, featured: true }),
]
it.each([
  [{ query: 'all', limit: 2 }, 'new noël'],
  [{ query: 'slugs', slugs: ['old', 'none', 'new'] }, 'old new'],
  [{ query: 'byFormat', format: 'hd' }, 'new old'],
  [{ query: 'search', text: 'risen  he' }, 'old'],
  [{ query: 'search', text: 'NOEL' }, 'noël'],
  [{ query: 'textContains', text: 'risen he' }, ''],
  [{ query: 'trending' }, 'noël new'],
  [{ query: 'featured' }, 'new'],
  [{ query: 'byKind', packKind: 'x' }, undefined],
  [{ query: 'hasMotion' }, undefined],
])('answers %j', (query, slugs) => {
  expect(
    queryCatalog(packs, query, now)
      ?.map(({ slug }) => slug)
      .join(' '),
  ).toBe(slugs)
})

it('orders shelves by rank, else as their categories first appear', () => {
  expect(buildCatalogShelves(packs, now).map(({ title }) => title)).toEqual([
    'New This Week',
    'Category 5',
    'Category 7',
    'Category 2',
  ])
})
