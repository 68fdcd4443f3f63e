import { ownOrigin, type AddressServer } from './addressServer.ts'
import type { CdpPipe } from './cdpPipe.ts'
import type { Shell } from './shell.ts'

interface Cookie {
  name: string
  domain: string
  path: string
}

const belongsTo = (cookie: Cookie, domain: string) => {
  const host = cookie.domain.replace(/^\./, '')
  return host === domain || host.endsWith(`.${domain}`)
}

export function createSiteData(
  cdp: CdpPipe,
  launchCookie: AddressServer['cookie'],
  anyPage: () => string | undefined,
): Pick<Shell, 'cookies' | 'clearOwnStorage'> & { admitLaunch(): Promise<void> } {
  const admitLaunch = async () => {
    await cdp.send('Storage.setCookies', { cookies: [launchCookie] })
  }
  const all = async () => {
    const { cookies } = await cdp.send<{ cookies: Cookie[] }>('Storage.getCookies')
    return cookies.filter(({ name }) => name !== launchCookie.name)
  }
  return {
    admitLaunch,
    cookies: {
      list: async (domain) => (await all()).filter((cookie) => belongsTo(cookie, domain)),
      async clear(domains) {
        const found = (await all()).filter((cookie) => domains.some((domain) => belongsTo(cookie, domain)))
        // Setting one that has run out removes it.
        if (found.length) {
          await cdp.send('Storage.setCookies', {
            cookies: found.map((cookie) => ({ ...cookie, value: '', expires: 1 })),
          })
        }
      },
    },
    async clearOwnStorage() {
      await cdp.send('Storage.clearCookies')
      // Without it the program's pages would be strangers to the host from here on.
      await admitLaunch()
      await cdp.send('Storage.clearDataForOrigin', { origin: ownOrigin, storageTypes: 'all' }, anyPage())
      await admitLaunch()
    },
  }
}
