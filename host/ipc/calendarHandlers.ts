import type { CalendarFeedResult } from '../../bridge/areas/account.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { readCalendarAddress } from '../../bridge/webAddresses.ts'
import type { Host } from '../host.ts'
import { readBodyCapped, type FetchAddress } from '../net/readBody.ts'
import { withTimeLimit } from '../net/timeLimit.ts'

const MAX_FEED_BYTES = 20 * 1024 ** 2
const FEED_TIMEOUT_MS = 20_000

const headers = { Accept: 'text/calendar, text/plain;q=0.9, */*;q=0.8' }
const failed = (error: string, status = 0): CalendarFeedResult => ({ ok: false, status, text: '', error })

async function readFeed(address: URL, signal: AbortSignal, fetchAddress: FetchAddress): Promise<CalendarFeedResult> {
  const response = await fetchAddress(address.href, { headers, signal })
  const { status } = response
  const isTooLarge = Number(response.headers.get('content-length')) > MAX_FEED_BYTES
  const body = response.ok && !isTooLarge ? await readBodyCapped(response, MAX_FEED_BYTES) : null
  if (body) return { ok: true, status, text: body.toString('utf8') }
  await response.body?.cancel().catch(() => {})
  return response.ok
    ? failed('That calendar feed is too large to read.', status)
    : failed(`Feed responded ${status}.`, status)
}

/** Publishers of calendars rarely let pages of others read them, so the host does. */
export function registerCalendarHandlers(
  { router }: Pick<Host, 'router'>,
  options: { fetchAddress?: FetchAddress; limitMs?: number } = {},
): void {
  const { fetchAddress = fetch, limitMs = FEED_TIMEOUT_MS } = options
  router.handle(desktopApi.calendar.fetchIcs, async (_from, url) => {
    const address = readCalendarAddress(String(url))
    if (typeof address === 'string') return failed(address)
    return withTimeLimit(limitMs, (signal) =>
      readFeed(address, signal, fetchAddress).catch(() =>
        failed(signal.aborted ? 'The calendar feed took too long to answer.' : 'Could not reach that calendar feed.'),
      ),
    )
  })
}
