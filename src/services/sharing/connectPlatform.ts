import { hasHost } from '../app/hasHost.ts'
import { removeLocal } from '../app/localValues.ts'
import { backendBase, makerSettings } from '../app/makerServices.ts'
import { openWebAddress } from '../app/openWebAddress.ts'
import { randomSignInText } from '../app/signInWindow.ts'
import { connectionsKey, fetchConnections, type Platform } from './shareService.ts'

/** One connection serves both Instagram and Facebook. */
const authorizationOf = (platform: Platform) =>
  platform === 'slack'
    ? {
        service: 'slack',
        address: 'https://slack.com/oauth/v2/authorize',
        clientId: makerSettings.HESK_SLACK_CLIENT_ID,
        scope: 'chat:write,files:write,channels:read,groups:read',
      }
    : {
        service: 'meta',
        address: 'https://www.facebook.com/v18.0/dialog/oauth',
        clientId: makerSettings.HESK_FACEBOOK_APP_ID,
        scope: 'instagram_basic,instagram_content_publish,pages_show_list,pages_read_engagement,pages_manage_posts',
      }
export const canConnect = (platform: Platform): boolean => Boolean(authorizationOf(platform).clientId)

/** In the program it goes on in the person's browser: the editor's own window drives the outputs, and must stay. */
export async function startConnect(platform: Platform): Promise<void> {
  const { service, address, clientId = '', scope } = authorizationOf(platform)
  const state = randomSignInText()
  const redirect = `${backendBase()}/api/oauth/${service}/callback`
  const query = new URLSearchParams({ client_id: clientId, redirect_uri: redirect, scope, state })
  if (service === 'meta') query.set('response_type', 'code')
  if (hasHost()) {
    await fetchConnections(state)
    return openWebAddress(`${address}?${query}`)
  }
  sessionStorage.setItem('oauth_state', state)
  sessionStorage.setItem('oauth_return_url', location.href)
  location.assign(`${address}?${query}`)
}

/** For a page without the host that the service has sent back. It takes the answer out of the address. */
export function readConnectionResult(): { success: true; platform: string } | { success: false; error: string } | null {
  const address = new URL(location.href)
  const names = ['connected', 'error', 'error_description']
  const [platform, error, description] = names.map((name) => address.searchParams.get(name))
  if (!platform && !error) return null
  for (const name of names) address.searchParams.delete(name)
  history.replaceState(history.state, '', address)
  if (!platform) return { success: false, error: description || error! }
  removeLocal(connectionsKey)
  return { success: true, platform }
}
