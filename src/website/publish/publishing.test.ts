import { expect, it, vi } from 'vitest'
import { Refusal, startMakerService, type Call } from '../../../tests/services/makerService.ts'
import { createFrameLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { HeskFile } from '../../model/records.ts'
import { makerSettings } from '../../services/app/makerServices.ts'
import { buildSiteThemeTokens } from '../../services/brands/siteThemeTokens.ts'
import { createSiteUploader, type UploadEntry } from '../../services/site/siteStorage.ts'
import type { TileBundle } from '../../services/site/tileBundle.ts'
import { fetchSiteCatalogRows } from '../components/siteComponentsProject.ts'
import { createSiteDesign, siteFormat } from '../components/siteDesigns.ts'
import { buildRedirectPageHtml } from '../html/ownPages.ts'
import { buildSitePageHtml, type ResolvedSection } from '../html/sitePageHtml.ts'
import { planSitePublish, selectRowPacks } from './publishPlan.ts'
import { loadSiteTemplates, type ProjectReader } from './siteTemplates.ts'

const frame = {
  ...createFrameLayer({ name: 'Card', x: 0, y: 0, width: 100, height: 100, existingLayers: [] }),
  id: 'frame',
}
const words = (content: string, role = 'heading'): Layer => ({
  ...createTextLayer(0, 0, content),
  role,
  parentId: 'frame',
})
const design = (name: string, layers: Layer[], role?: string): HeskFile => ({
  ...createSiteDesign(name, [{ format: siteFormat('card', 'Card', 100, 100), layers }], role),
  id: name,
})
const card = design('Card', [frame, words('Easter')], 'site-card')
const page = (name: string, route: string, sections: object[] = []) =>
  ({ ...design(name, []), page: { route, sections } }) as HeskFile
const emptyRow = design('Row', [frame])
const rowOf = (layerId: string) => ({
  kind: 'repeater',
  ref: { fileId: 'Row', slideId: emptyRow.slides[0]!.id, layerId },
})
const rows = ['2026-01', '2026-03', undefined].map((updatedAt, at) => ({
  slug: `p${at}`,
  title: 'P',
  tags: [],
  contentHints: [],
  updatedAt,
}))

async function refusalsOf(files: HeskFile[], packs = rows) {
  const stored = new Map<string, unknown>(files.map((file) => [`files/${file.name}`, file]))
  stored.set('project.hesk', { files: files.map(({ name }) => ({ filename: name })) })
  const site = await loadSiteTemplates('/site', {
    readJSON: async (path: string) => stored.get(path) ?? null,
  } as ProjectReader)
  return (
    await planSitePublish(site, {
      fetchRows: async () => ({ rows: packs, fromCache: false }),
      rebake: async () => null,
    })
  ).refusals
}

it.each<[HeskFile[], string[]]>([
  [[card, page('Home', '/')], []],
  [[], ['No site components found in the Site Components project.']],
  [
    [card, { ...card, name: 'Other' }],
    ['Two slides are tagged site-card (Card, Other) — a component needs exactly one.'],
  ],
  [
    [design('Card', [frame, words('x', 'body')], 'site-card')],
    ['The site-card component in "Card" has no "heading" layer — tag the box the pack name goes in.'],
  ],
  [
    [design('Card', [frame, words('Pack Title')], 'site-card')],
    ['The site-card component still carries placeholder copy (Pack Title) — nothing was published.'],
  ],
  [
    [card, page('Home', '/'), page('Page', '/index')],
    ['"Page" and "Home" both publish to /index — routes must be unique.'],
  ],
  [[card, page('Page', '/../../x')], [expect.stringMatching(/^Page — A route starts with/)]],
  [[card, page('Page', '/Search/')], ["Page — /Search/ is one of the site's own pages."]],
  [
    [card, emptyRow, page('Home', '/', [rowOf('gone'), rowOf('frame')])],
    [
      expect.stringMatching(/^Home — section 1: Frame layer "gone" not found/),
      'Home — section 2: this row has never been baked. Bake it in Design before publishing.',
    ],
  ],
])('refuses what would make a broken site, case %#', async (files, refusals) =>
  expect(await refusalsOf(files)).toEqual(refusals),
)

it('publishes nothing without packs, and takes the latest for a featured row', async () => {
  expect(await refusalsOf([card], [])).toEqual(["Can't reach the catalog — nothing was published."])
  const featured = selectRowPacks(
    { componentSwatchId: '', source: { kind: 'catalog', query: 'featured', limit: 2 } },
    rows,
  )
  expect(featured?.map(({ slug }) => slug)).toEqual(['p1', 'p0'])
})

it('asks the live catalog first, and tells when only its copy answered', async () => {
  const live = '/wp-json/vty/v1/catalog'
  const service = await startMakerService({ [live]: [{ slug: 'new' }], '/vty-content/catalog.json': [{ slug: 'old' }] })
  Object.assign(makerSettings, service.settings)
  expect(await fetchSiteCatalogRows()).toMatchObject({ rows: [{ slug: 'new' }], fromCache: false })
  service.answers[live] = new Refusal(503)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await fetchSiteCatalogRows()).toMatchObject({ rows: [{ slug: 'old' }], fromCache: true })
})

it('sends no file after one that storage refused', async () => {
  const service = await startMakerService({
    '/b': new Refusal(403, Buffer.from('<Message>Access Denied</Message>')),
    '/a': {},
    '/c': {},
  })
  service.answers['/api/submissions/presign'] = ({ json }: Call) => ({
    presignedUrls: Object.fromEntries(
      (json['files'] as UploadEntry[]).map(({ path }) => [path, `${service.address}/${path}`]),
    ),
  })
  const entries = ['a', 'b', 'c'].map((path): UploadEntry => ({
    path,
    bytes: new Uint8Array(1),
    contentType: 'image/webp',
    cacheControl: 'max-age=1',
    group: 'picture',
  }))
  await expect(createSiteUploader({ apiBase: service.address, token: 't' }).upload(entries)).rejects.toThrow(
    'S3 refused b: Access Denied',
  )
  expect(service.calls.slice(1).map(({ path, headers }) => `${path} ${headers['cache-control']}`)).toEqual([
    '/a max-age=1',
    '/b max-age=1',
  ])
})

it('lets nothing of packs, texts or the theme become markup or a script', () => {
  const hostile = '</script></style><!--"><img onerror=x>'
  const entry = { x: 0, y: 0, w: 1, h: 1, opacity: 1, present: true, visible: true, z: 0, blendMode: null }
  const component: TileBundle = {
    version: 1,
    designId: '',
    formats: [{ id: 'a', w: 1, h: 1 }],
    tiles: [{ id: hostile, layerIds: [], kind: 'shape', name: hostile, perFormat: { a: entry } }],
  }
  const link = { type: 'text', text: hostile, marks: [{ type: 'link', attrs: { href: 'javascript:x' } }] }
  const sections: ResolvedSection[] = [
    {
      kind: 'repeaterRow',
      title: hostile,
      component,
      instances: [{ title: hostile, href: 'javascript:x', deepLink: 'javascript:x' }],
    },
    { kind: 'text', content: { type: 'doc', content: [link] } },
    { kind: 'failed', reason: '--><img onerror=x>' },
  ]
  const theme = { ...buildSiteThemeTokens(), properties: { '--bg': hostile } }
  const html = buildSitePageHtml(
    { title: hostile, sections },
    { theme, rendererJs: '', homeHref: '/', findHref: '/', signInHref: '/' },
  )
  expect(['</script>', '</style>', '<!--', '-->'].map((mark) => html.split(mark).length - 1)).toEqual([1, 1, 1, 1])
  expect(html + buildRedirectPageHtml('javascript:x')).not.toMatch(/<img onerror|(href|url)="?javascript/)
})

it("names a pack's own formats for visitors, by their size", () => {
  const formats = [
    { id: 'widescreen', w: 1920, h: 1080 },
    { id: 'custom_1200x400', w: 1200, h: 400 },
  ]
  const layers: TileBundle = { version: 1, designId: '', formats, tiles: [] }
  const html = buildSitePageHtml(
    { title: 'Packs', sections: [{ kind: 'repeaterRow', instances: [{ title: 'Grace', layers }] }] },
    { theme: buildSiteThemeTokens(), rendererJs: '', homeHref: '/', findHref: '/', signInHref: '/' },
  )
  const pills = Array.from(html.matchAll(/<button[^>]*data-format[^>]*>([^<]*)</g), ([, label]) => label)
  expect(pills).toEqual([expect.not.stringContaining('widescreen'), '1200 × 400'])
})
