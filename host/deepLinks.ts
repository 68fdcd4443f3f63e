import type { DeepLinkAction } from '../bridge/areas/app.ts'
import { internalApi } from '../bridge/contract.ts'
import type { Host } from './host.ts'
import { createParkedDelivery } from './parkedDelivery.ts'

export const PROTOCOL = 'zavivuvido'
/** Links in circulation use either name. */
const schemes = [`${PROTOCOL}:`, 'heskeditor:']

export const firstLinkInArgv = (argv: string[]): string | null =>
  argv.find((argument) => schemes.some((scheme) => argument.toLowerCase().startsWith(`${scheme}//`))) ?? null

/** Null for everything that is no link of ours or names nothing that can be done. */
export function parseDeepLink(link: string): DeepLinkAction | null {
  if (!URL.canParse(link)) return null
  const { protocol, host, pathname, searchParams } = new URL(link)
  if (!schemes.includes(protocol)) return null
  const action = host || pathname.replace(/^\/+/, '').split('/')[0]
  if (action === 'auth') return { action, params: Object.fromEntries(searchParams) }
  const [slug, type] = [searchParams.get('slug'), searchParams.get('type')]
  return action === 'open' && slug ? { action, slug, ...(type && { type }) } : null
}

/** Answers the entry for links; each waits in line until a page listens. */
export function setupDeepLinkHandlers({ router }: Pick<Host, 'router'>): (link: string) => void {
  const actions = createParkedDelivery(internalApi.deepLink)
  router.listen(internalApi.deepLinkSubscribe, ({ win }) => actions.subscribe(win))
  return (link) => {
    const action = parseDeepLink(link)
    if (action) actions.push(action)
  }
}
