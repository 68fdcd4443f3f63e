import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { findMakerServices } from '../makerServices.ts'
import { createOauthFlow, type OauthGround } from '../oauth/oauthFlow.ts'

type OauthHost = Pick<Host, 'router' | 'shell' | 'mainWindow'>

/** Sign-in with outside services. The tokens go to the page that asked; the host keeps none. */
export function registerOauthHandlers(host: OauthHost, options: Partial<OauthGround> = {}): void {
  const { router, shell, mainWindow } = host
  const { variables = process.env, backend = findMakerServices(variables).backend, fetchAddress = fetch } = options
  const flow = createOauthFlow({ shell, variables, backend, fetchAddress })
  router.handle(desktopApi.oauth.start, (_from, provider) => {
    const parent = mainWindow()
    if (!parent) return { success: false as const, error: 'No main window available' }
    return flow.startOAuthFlow(provider, parent)
  })
  router.handle(desktopApi.oauth.refresh, (_from, provider, token) => flow.refreshToken(provider, token))
  router.handle(desktopApi.oauth.clearCookies, (_from, domains) => shell.cookies.clear(domains))
}
