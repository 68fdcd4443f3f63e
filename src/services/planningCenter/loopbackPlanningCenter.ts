import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Resource } from './resources.ts'

export interface Call {
  /** Method and path, as "GET /services/v2/songs". */
  route: string
  query: URLSearchParams
  token: string
  body: { data?: Resource } & Record<string, unknown>
}
type Reply = { status?: number; text?: string } & Record<string, unknown>
export type Routes = Record<string, Reply | ((call: Call) => Reply)>

export const resource = (type: string, id: string, attributes: object, related: Record<string, unknown> = {}) => ({
  type,
  id,
  attributes,
  relationships: Object.fromEntries(Object.entries(related).map(([name, data]) => [name, { data }])),
})

/** For tests: a server that answers the routes given, and 404 to all else. */
export async function startLoopback(routes: Routes) {
  const calls: Call[] = []
  const server = createServer((request, response) => {
    const parts: Buffer[] = []
    request.on('data', (part: Buffer) => parts.push(part))
    request.on('end', () => {
      const { pathname, searchParams: query } = new URL(request.url!, 'http://loopback')
      const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
      const body = JSON.parse(Buffer.concat(parts).toString() || '{}') as Call['body']
      const call = { route: `${request.method} ${pathname}`, query, token, body }
      calls.push(call)
      const known = routes[call.route] ?? { status: 404 }
      const { status = 200, text, ...answer } = typeof known === 'function' ? known(call) : known
      response.writeHead(status).end(text ?? JSON.stringify(answer))
    })
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    routes,
    calls,
    close: () => server.close().closeAllConnections(),
  }
}

export const sundayPlanPath = '/services/v2/service_types/1/plans/10'
/** One service type with one plan: a header, two songs and a welcome. */
export const sundayRoutes = (): Routes => {
  const plan = resource('Plan', '10', { dates: 'January 10, 2027', sort_date: '2027-01-10T10:00:00Z' })
  const song = (id: string) => ({ song: { id }, item_notes: [{ id: `note ${id}` }] })
  return {
    'GET /services/v2/service_types': { data: [resource('ServiceType', '1', { name: 'Sunday Morning' })] },
    'GET /services/v2/service_types/1/plans': { data: [plan] },
    [`GET ${sundayPlanPath}`]: { data: plan },
    [`GET ${sundayPlanPath}/plan_times`]: {
      data: [
        resource('PlanTime', '1', { time_type: 'rehearsal', starts_at: '2027-01-10T08:00:00' }),
        resource('PlanTime', '2', { time_type: 'service', starts_at: '2027-01-10T10:00:00' }),
      ],
    },
    [`GET ${sundayPlanPath}/team_members`]: {
      data: [
        resource('PlanPerson', '1', { name: 'Ann', team_position_name: 'Worship Leader', status: 'U' }),
        resource('PlanPerson', '2', { name: 'Ben', team_position_name: 'Worship Leader', status: 'C' }),
      ],
    },
    'GET /services/v2/service_types/1/team_positions/7': { data: resource('', '7', { name: 'Worship Leader' }) },
    [`GET ${sundayPlanPath}/items`]: {
      data: [
        resource('Item', 'a', { title: 'Worship', item_type: 'header', sequence: 1 }),
        resource(
          'Item',
          'b',
          { title: 'Grace', item_type: 'song', sequence: 2, length: 240, key_name: 'G' },
          song('5'),
        ),
        resource('Item', 'c', { title: 'Holy', item_type: 'song', sequence: 3, length: 200, key_name: 'D' }, song('6')),
        resource('Item', 'd', {
          title: 'Welcome',
          item_type: 'item',
          sequence: 4,
          length: 90,
          description: 'Be brief',
        }),
      ],
      included: [
        resource('Song', '5', { title: 'Amazing Grace', author: 'John Newton', ccli_number: 22025 }),
        resource('Song', '6', { title: 'Holy Holy Holy' }),
        resource('ItemNote', 'note 5', { category_name: 'Band', content: 'Piano alone' }),
        resource('ItemNote', 'note 6', { content: '  ' }),
        resource('ItemAssignment', '1', {}, { item: { id: 'b' }, assignable: { id: '7', type: 'TeamPosition' } }),
      ],
    },
    'GET /services/v2/songs/5': { data: resource('Song', '5', { title: 'Amazing Grace', author: 'John Newton' }) },
    'GET /services/v2/songs/5/arrangements': {
      data: [
        resource('Arrangement', '50', {
          name: 'Default',
          chord_chart_key: 'G',
          chord_chart: 'Verse 1\n[G]Amazing grace, how [C]sweet the [G]sound\nThat saved a wretch like [D]me',
        }),
      ],
    },
  }
}
