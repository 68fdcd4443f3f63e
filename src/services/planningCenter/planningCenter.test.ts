import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { makerSettings } from '../app/makerServices.ts'
import { readSecret, writeSecret } from '../app/secrets.ts'
import { resource, startLoopback, sundayPlanPath, sundayRoutes } from './loopbackPlanningCenter.ts'
import { chartedArrangementOf, withWordsOfArrangement } from './newSongChart.ts'
import { pcoSettings } from './pcoSettings.ts'
import { PlanningCenterDataProvider } from './PlanningCenterDataProvider.ts'
import { planVariablesDuring, readPlanVariables } from './planVariables.ts'

let server: Awaited<ReturnType<typeof startLoopback>>
let pco: PlanningCenterDataProvider
const oauth = { start: vi.fn(), refresh: vi.fn(), clearCookies: async () => {} }
const user = { id: '1', name: 'Ann' }
const sent = (route: string) => server.calls.filter((call) => call.route === route)

beforeEach(async () => {
  server = await startLoopback(sundayRoutes())
  pcoSettings.closedCheckMs = 1
  Object.assign(makerSettings, { HESK_BACKEND_ADDRESS: server.address, HESK_PCO_API_ADDRESS: server.address })
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, oauth, secrets: { read: async () => ({}), write() {} } })
  oauth.refresh.mockReset().mockResolvedValue({ success: true, access_token: 'new', refresh_token: 'next' })
  await writeSecret('pco', { access_token: 'old', refresh_token: 'once', expires_at: Date.now() + 1e6, user })
  pco = new PlanningCenterDataProvider()
  await pco.tryRestoreSession()
})
afterEach(() => {
  server.close()
  vi.unstubAllGlobals()
})

describe('the sign-in', () => {
  test('is renewed once for all requests that found it ended', async () => {
    server.routes['GET /services/v2/songs'] = ({ token }) => ({ status: token === 'new' ? 200 : 401 })
    await Promise.all([pco.searchSongs(''), pco.searchSongs(''), pco.searchSongs('')])
    expect(oauth.refresh.mock.calls).toEqual([['pco', 'once']])
    expect(readSecret('pco')).toMatchObject({ access_token: 'new', refresh_token: 'next' })
  })
  test('is taken over from another window that has renewed it', async () => {
    const record = { access_token: 'old', refresh_token: 'once', expires_at: Date.now() + 30_000, user }
    await writeSecret('pco', record)
    const renewed = { ...record, access_token: 'theirs', refresh_token: 'next', expires_at: Date.now() + 1e6 }
    vi.stubGlobal('desktopAPI', { isDesktopHost: true, oauth, secrets: { read: async () => ({ pco: renewed }) } })
    expect(await new PlanningCenterDataProvider().tryRestoreSession()).toBe(true)
    expect([readSecret('pco'), oauth.refresh.mock.calls]).toEqual([renewed, []])
  })
  test('is not taken up again when it ends and can not be renewed', async () => {
    await writeSecret('pco', { access_token: 'old', refresh_token: 'once', expires_at: Date.now() + 30_000, user })
    oauth.refresh.mockResolvedValue({ success: false, error: 'no' })
    expect(await new PlanningCenterDataProvider().tryRestoreSession()).toBe(false)
  })
  test.each([
    ['Authorization cancelled', 'Authentication cancelled or failed'],
    ['No client id', 'No client id'],
  ])('that fails with "%s" leaves nothing connected', async (error, message) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    await pco.disconnect()
    oauth.start.mockResolvedValue({ success: false, error })
    await expect(pco.connect()).rejects.toThrow(message)
    await expect(pco.fetchPlans()).rejects.toThrow('Not connected to Planning Center')
    expect(readSecret('pco')).toBeNull()
  })
})

describe('plans', () => {
  test('of all service types come by date, without those that can not be read', async () => {
    server.routes['GET /services/v2/service_types'] = {
      data: ['1', '2', '3'].map((id) => resource('ServiceType', id, { name: `Type ${id}` })),
    }
    server.routes['GET /services/v2/service_types/3/plans'] = {
      data: ['2027-01-03', '2027-02-01'].map((day) => resource('Plan', day, { sort_date: day })),
    }
    expect(await pco.fetchPlans(2)).toMatchObject([
      { id: '2027-01-03', title: 'Type 3' },
      { id: '10', serviceTypeId: '1', serviceStartsAt: '2027-01-10T10:00:00' },
    ])
  })
  test('say what texts can show, with nothing where nobody is planned', async () => {
    const variables = await readPlanVariables(Promise.resolve(pco))
    const said = Object.fromEntries(variables!.map(({ id, value }) => [id, value]))
    expect(said).toMatchObject({
      'plan.date': 'Sunday, January 10, 2027',
      'song.title': 'Amazing Grace',
      'team.worship_leader': 'Ann',
      'team.speaker': '',
    })
    expect(await planVariablesDuring('c', pco)).toContainEqual(
      expect.objectContaining({ id: 'song.title', value: 'Holy Holy Holy' }),
    )
  })
  test('are read with songs, notes and the leader who has confirmed', async () => {
    await expect(pco.getPlanDetails('10')).rejects.toThrow('Service type not found')
    await pco.fetchPlans()
    const { items, hasUnreadItems } = await pco.getPlanDetails('10')
    expect(items[1]).toMatchObject({
      song: { ccliNumber: '22025' },
      itemNotes: [{ category: 'Band', content: 'Piano alone' }],
      leader: { name: 'Ben', position: 'Worship Leader' },
    })
    expect([items[2]!.itemNotes, hasUnreadItems]).toEqual([undefined, false])
  })
  test('whose items did not come say so', async () => {
    server.routes[`GET ${sundayPlanPath}/items`] = { status: 500 }
    expect(await pco.getPlanDetails('10', '1')).toMatchObject({ items: [], hasUnreadItems: true })
  })
  test.each([
    ['plan.date', {}, 'Sunday, January 10, 2027'],
    ['plan.shortDate', {}, 'Jan 10'],
    ['song.title', { songIndex: 1 }, 'Holy Holy Holy'],
    ['song.title', { songIndex: 2 }, undefined],
    ['team.worship_leader', {}, 'Ann'],
    ['team.member[1].name', { index: 0 }, 'Ben'],
    ['items.songs.count', {}, '2'],
    ['constructor', {}, undefined],
  ])('give the field %s with %o', async (path, context, value) => {
    await pco.fetchPlans()
    expect(await pco.resolveField(path, { planId: '10', ...context })).toBe(value)
  })
})

describe('songs', () => {
  test('are searched in one copy of the first thousand', async () => {
    server.routes['GET /services/v2/songs'] = ({ query }) => {
      const offset = Number(query.get('offset'))
      return {
        data: [resource('Song', `${offset}`, { title: 'Amazing Grace' })],
        meta: { next: { offset: offset + 1 } },
      }
    }
    const [found] = await Promise.all([pco.searchSongs('GRACE'), pco.searchSongs('x')])
    await pco.searchSongs('y')
    expect([found.length, server.calls.length]).toEqual([10, 10])
  })
  test('take a chart even when the names of its sections are refused', async () => {
    const path = '/services/v2/songs/5/arrangements/50'
    server.routes[`PATCH ${path}`] = ({ body }) => ({ status: body.data?.attributes?.['sequence'] ? 422 : 200 })
    server.routes[`GET ${path}/keys`] = { data: [resource('Key', '9', {})] }
    server.routes[`PATCH ${path}/keys/9`] = {}
    await pco.saveChordChart('5', '50', '[A]Sing', { key: 'A', sequence: ['Odd'], ccliNumber: 'abc' })
    expect(sent(`PATCH ${path}`)[1]!.body.data!.attributes).toEqual({ chord_chart: '[A]Sing', chord_chart_key: 'A' })
    expect([sent(`PATCH ${path}/keys/9`).length, sent('PATCH /services/v2/songs/5').length]).toEqual([1, 0])
  })
})

test.each([
  ['the default one', '[A]Ours', 'ours'],
  ['another while that has no chart', ' ', 'first'],
])('a song of several arrangements is made from %s', async (_which, chart, id) => {
  server.routes['GET /services/v2/songs/5/arrangements'] = {
    data: [
      resource('Arrangement', 'empty', {}),
      resource('Arrangement', 'first', { chord_chart: '[G]First' }),
      resource('Arrangement', 'ours', { chord_chart: chart, is_default: true }),
    ],
  }
  const song = await pco.getSongDetails('5')
  expect(chartedArrangementOf(song)?.id).toBe(id)
  expect(withWordsOfArrangement(song)).toMatchObject({ arrangementId: id, chordChart: expect.stringContaining(']') })
})

test('a page without the host signs in and asks through the backend', async () => {
  Object.assign(server.routes, {
    'GET /api/pco/auth-url': { url: 'https://sign-in.example' },
    'GET /api/pco/status': { authenticated: true, user },
    'GET /api/pco/plans': { text: 'import x from "y"' },
    'GET /api/pco/songs/5': { text: '<html>' },
    'POST /api/pco/songs': { status: 400, error: 'It has no title' },
  })
  vi.stubGlobal('open', () => ({ closed: true }))
  const web = new PlanningCenterDataProvider({ isDirect: false })
  await web.connect()
  await web.deletePlanItem('a&b', '10', '../gone')
  expect(server.calls.at(-1)).toMatchObject({ route: 'DELETE /api/pco/plans/10/items/..%2Fgone' })
  expect(server.calls.at(-1)!.query.get('serviceTypeId')).toBe('a&b')
  await expect(web.fetchPlans()).rejects.toThrow('is not available')
  await expect(web.getSongDetails('5')).rejects.toThrow('Invalid JSON response from /api/pco/songs/5: <html>...')
  await expect(web.createSongOnPCO('', '')).rejects.toThrow('It has no title')
})
