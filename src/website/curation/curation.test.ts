import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startMakerService } from '../../../tests/services/makerService.ts'
import { createSiteApiStandIn, sampleSiteData } from '../../../tests/services/siteApi.ts'
import { makerSettings } from '../../services/app/makerServices.ts'
import { describeCurationDiff, diffCuration } from './curationDiff.ts'
import * as edits from './curationEdits.ts'
import { validateLiveState } from './liveState.ts'
import { renderPageBody } from './pageMarkup.ts'
import { readCuration } from './readCuration.ts'
import type { SiteCuration } from './records.ts'
import { defaultCuration, normalizeSiteData } from './siteData.ts'
import {
  bootstrap,
  edit,
  publish,
  reloadPublished,
  resetToPublished,
  useWebsiteStore,
  websiteTiming,
} from './useWebsiteStore.ts'

vi.mock('../../services/account/index.ts', async (original) => ({
  ...(await original<object>()),
  getValidBearerToken: async () => 'secret',
}))

const siteData = normalizeSiteData(sampleSiteData)!
const usual = defaultCuration(siteData)
const row = (id: string, query: object = { kind: 'newest' }) => ({ id, title: '', query })

it.each<[unknown, string[]]>([
  [usual, []],
  [[], ['curation is not an object; using the defaults']],
  [{}, ['curation has no version; reading it as version 1']],
  [
    { version: 1, home: { featured: {}, rows: [row('a'), row('a'), row('')] } },
    [
      'home.featured needs a pack id; using the default',
      'home: duplicate row id "a"; dropped',
      'home: row 2 needs an id, a title and a query; dropped',
    ],
  ],
  [
    { version: 1, sections: [{ id: 's', label: 'S', rows: 4 }], packs: { 1: { summary: 1, hidden: 'yes' } } },
    [
      'packs.1.summary is not text; ignored',
      'packs.1.hidden is not true/false; ignored',
      'section "s": rows is not a list; ignored',
    ],
  ],
  [
    { version: 1, pages: [{ slug: 'api', title: '', body: '' }] },
    ['pages[0]: slug "api" can\'t be used (the site uses that address itself); dropped'],
  ],
  [
    {
      version: 1,
      nav: { rail: [{ id: 'live', href: '//evil.example' }], footer: [{ label: 'x', href: '/\\evil.example' }] },
    },
    [
      'nav.rail "live": link must be a path or an https address; using the default',
      'nav.footer[0] needs a label and a path or https link; dropped',
    ],
  ],
])('mends %j into a curation that needs no more mending', (input, warnings) => {
  const read = readCuration(input, usual)
  expect(read.warnings).toEqual(warnings)
  expect(readCuration(read.curation, usual)).toEqual({ curation: read.curation, warnings: [] })
  expect(read.curation.nav.rail).toHaveLength(usual.nav.rail.length)
})

it('converts older queries, and keeps a pack whose key is "__proto__" a plain entry', () => {
  const rows = [row('a', { kind: 'tag', value: 'lent', limit: 8 }), row('b', { kind: 'tag' })]
  const { curation } = readCuration({ ...JSON.parse('{"packs":{"__proto__":{"hidden":true}}}'), home: { rows } }, usual)
  expect(curation.home.rows.map(({ query }) => query)).toEqual([
    { kind: 'catalog', query: 'byTag', tag: 'lent', limit: 8 },
    { kind: 'tag' },
  ])
  expect(JSON.stringify(curation.packs)).toBe('{"__proto__":{"hidden":true}}')
})

it.each([
  ['# A\n#### B', '<h2>A</h2>\n<h4>B</h4>'],
  ['one\r\ntwo\n\n**three** *four*', '<p>one two</p>\n<p><strong>three</strong> <em>four</em></p>'],
  ['1. a\n2. b\n- c', '<ol><li>a</li><li>b</li></ol>\n<ul><li>c</li></ul>'],
  ['[in](/a*b*"c) <i>', '<p><a href="/a*b*&quot;c">in</a> &lt;i&gt;</p>'],
  ['[out](javascript:x) [far](//evil.example)', '<p>[out](javascript:x) [far](//evil.example)</p>'],
])('renders the page body %j', (body, html) => expect(renderPageBody(body)).toBe(html))

const withRows = [1, 2].reduce((curation) => edits.addRow(curation, edits.homeScope).curation, usual)
it.each<[(curation: SiteCuration) => SiteCuration, string[]]>([
  [(same) => same, []],
  [(one) => edits.moveRow(one, edits.homeScope, 0, 2), ['1 row changed']],
  [(one) => edits.updateSection(one, 'series', { icon: 'Star' }), ['Other changes']],
  [(one) => edits.removeSection(one, 'series'), ['1 section removed: Series', '1 row changed']],
  [(one) => edits.setOverrideField(one, siteData.packs[0]!, 'hidden', true), ['1 pack overridden, 1 newly hidden']],
  [
    (one) =>
      edits.resetOverrideField(
        edits.setOverrideField(one, siteData.packs[0]!, 'kind', 'x'),
        siteData.packs[0]!,
        'kind',
      ),
    [],
  ],
  [(one) => edits.moveMenuItem(one, 'bottom', 0, 1), ['Menu reordered']],
  [
    (one) => edits.updateMenuItem(one, 'live', { label: 'Now', href: '/now/' }),
    ['Menu: Live renamed to Now', 'Menu: Now now links to /now/'],
  ],
])('tells change %# in plain words', (change, lines) =>
  expect(describeCurationDiff(diffCuration(withRows, change(withRows)))).toEqual(lines),
)

it.each([
  [{ channelId: 'a'.repeat(65) }, { channelId: 'Keep it under 64 characters.' }],
  [{ channelId: `${'a'.repeat(65)} b` }, { channelId: 'A YouTube channel id looks like UCq4vRwN….' }],
  [
    { isLive: 'true', description: 4 },
    { isLive: 'Must be on or off.', description: 'Must be text.' },
  ],
  [{ nextStream: { startsAt: '2026-04-05' } }, { nextStreamStartsAt: 'Pick a valid date and time.' }],
  [{ nextStream: [] }, { nextStreamTitle: 'The next stream must be an object.' }],
])('refuses the live state %j', (input, errors) => expect(validateLiveState(input)).toEqual({ live: null, errors }))

const { getState, setState, getInitialState } = useWebsiteStore
const restart = () => (setState(getInitialState()), bootstrap())
let backend: ReturnType<typeof createSiteApiStandIn>
beforeEach(async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set.bind(kept),
    removeItem: kept.delete.bind(kept),
  })
  backend = createSiteApiStandIn(sampleSiteData)
  Object.assign(makerSettings, (await startMakerService(backend.answers)).settings)
  websiteTiming.pollMs = 1
})
afterEach(() => void vi.unstubAllGlobals())

it("lets no draft of an earlier start overwrite a colleague's publish unasked", async () => {
  await restart()
  edit((curation) => edits.setFeaturedPack(curation, 3))
  backend.publish(edits.setFeaturedPack(usual, 2), 'Ben')
  await restart()
  await publish(false)
  expect(getState()).toMatchObject({ conflict: true, job: null, draft: { home: { featured: { pack: 3 } } } })
  expect(backend.site.curation).toMatchObject({ home: { featured: { pack: 2 } } })
  await reloadPublished()
  await publish(false)
  expect([getState().job?.phase, backend.site.curation]).toEqual(['done', getState().draft])
})

it('publishes again after a draft of an earlier start was dropped for what a colleague has published', async () => {
  await restart()
  edit((curation) => edits.setFeaturedPack(curation, 3))
  backend.publish(edits.setFeaturedPack(usual, 2), 'Ben')
  await restart()
  resetToPublished()
  await publish(false)
  expect(getState()).toMatchObject({ conflict: false, job: { phase: 'done' } })
})

it('keeps over a restart what was edited while a publish was on its way, and tells why a build failed', async () => {
  await restart()
  backend.site.nextBuildFails = true
  const publishing = publish(false)
  edit((curation) => edits.setFeaturedPack(curation, 2))
  await publishing
  expect(getState().job).toMatchObject({ phase: 'failed', message: 'The disk is full.' })
  await restart()
  expect(getState()).toMatchObject({ basedOn: 'v1', draft: { home: { featured: { pack: 2 } } } })
})
