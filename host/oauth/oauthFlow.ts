import type { OauthAnswer, OauthRefreshAnswer } from '../../bridge/areas/account.ts'
import type { FetchAddress } from '../net/readBody.ts'
import type { Shell, Win } from '../shell/shell.ts'
import { generateCodeVerifier, openAuthPopup } from './authPopup.ts'
import { getProviderConfig, type OauthProfile, type ProviderConfig } from './providers.ts'

const inTime = () => ({ signal: AbortSignal.timeout(30_000) })

export interface OauthGround {
  shell: Shell
  /** The maker's backend, which alone knows the secrets of the program at each service. */
  backend: string
  variables: Record<string, string | undefined>
  fetchAddress: FetchAddress
}
interface TokenAnswer {
  access_token?: string
  refresh_token?: string
  expires_in?: number
  error?: string
  error_description?: string
}
type ClientConfig = Pick<ProviderConfig, 'clientId' | 'redirectUri'>

const usualLifeSeconds = 7200
const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')

export function createOauthFlow({ shell, backend, variables, fetchAddress }: OauthGround) {
  const remoteConfigs = new Map<string, ClientConfig>()

  /** The program's name at a service, for builds that don't hold it. Throws the sentence for the person. */
  const fetchRemoteClientConfig = async (provider: string): Promise<ClientConfig> => {
    const known = remoteConfigs.get(provider)
    if (known) return known
    const response = await reach(() => fetchAddress(`${backend}/api/${provider}/auth-url`, inTime()))
    if (!response.ok) {
      const status = `${backend} responded ${response.status}`
      throw new Error(`${status} — the sign-in backend is reachable but not configured for ${provider}`)
    }
    const { searchParams } = await reach(async () => new URL(((await response.json()) as { url: string }).url))
    const clientId = searchParams.get('client_id')
    if (!clientId) throw new Error(`${backend} returned no client_id for ${provider}`)
    const config = { clientId, redirectUri: searchParams.get('redirect_uri') ?? '' }
    remoteConfigs.set(provider, config)
    return config
  }
  const reach = <T>(step: () => Promise<T>): Promise<T> =>
    step().catch((error: unknown) => {
      if (new URL(backend).hostname.endsWith('.example'))
        throw new Error('no address is set for it in this installation')
      throw new Error(`could not reach ${backend} (${messageOf(error)}) — check your internet connection`)
    })

  const proxyTokenRequest = async (config: ProviderConfig, parameters: Record<string, string>) => {
    const response = await fetchAddress(backend + config.tokenProxyPath, {
      ...inTime(),
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(parameters),
    })
    return { ok: response.ok, tokens: (await response.json()) as TokenAnswer }
  }

  const fetchProfile = async (provider: string, config: ProviderConfig, token: string) => {
    const { profileUrl, parseProfile } = config
    if (!profileUrl || !parseProfile) return undefined
    try {
      const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
      const response = await fetchAddress(profileUrl, { headers, ...inTime() })
      if (!response.ok) throw new Error(`Profile fetch failed: ${response.status}`)
      return parseProfile((await response.json()) as Record<string, unknown>)
    } catch (error) {
      console.warn(`[OAuth] Failed to fetch ${provider} profile:`, messageOf(error))
      return undefined
    }
  }

  const signIn = async (provider: string, config: ProviderConfig, parent: Win): Promise<OauthAnswer> => {
    const verifier = generateCodeVerifier()
    const code = await openAuthPopup(shell, parent, config, verifier)
    if (!code) return { success: false, error: 'Authorization cancelled' }
    const { tokens } = await proxyTokenRequest(config, {
      grant_type: 'authorization_code',
      code,
      redirect_uri: config.redirectUri,
      code_verifier: verifier,
    })
    const { access_token, refresh_token, expires_in = usualLifeSeconds, error, error_description } = tokens
    if (!access_token) return { success: false, error: error_description || error || 'Token exchange failed' }
    const profile: OauthProfile | undefined = await fetchProfile(provider, config, access_token)
    return { success: true, tokens: { access_token, refresh_token, expires_in }, ...(profile && { profile }) }
  }

  return {
    async startOAuthFlow(provider: string, parent: Win): Promise<OauthAnswer> {
      const config = getProviderConfig(provider, backend, variables)
      if (!config) return { success: false, error: `Unknown provider: ${provider}` }
      if (!config.clientId) {
        try {
          const { clientId, redirectUri } = await fetchRemoteClientConfig(provider)
          Object.assign(config, { clientId, redirectUri: redirectUri || config.redirectUri })
        } catch (error) {
          return { success: false, error: `${config.name} sign-in is unavailable: ${messageOf(error)}` }
        }
      }
      try {
        return await signIn(provider, config, parent)
      } catch (error) {
        console.error(`[OAuth] ${provider} flow error:`, messageOf(error))
        return { success: false, error: messageOf(error) }
      }
    },

    async refreshToken(provider: string, token: string): Promise<OauthRefreshAnswer> {
      const config = getProviderConfig(provider, backend, variables)
      if (!config) return { success: false, error: `Unknown provider: ${provider}` }
      try {
        const { ok, tokens } = await proxyTokenRequest(config, { grant_type: 'refresh_token', refresh_token: token })
        const { access_token, refresh_token, expires_in = usualLifeSeconds, error, error_description } = tokens
        if (!ok || !access_token) return { success: false, error: error_description || error || 'Refresh failed' }
        return { success: true, access_token, expires_in, ...(refresh_token && { refresh_token }) }
      } catch (error) {
        return { success: false, networkError: true, error: messageOf(error) || 'Refresh failed' }
      }
    },
  }
}
