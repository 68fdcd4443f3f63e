import type { OauthProvider } from '../../bridge/areas/account.ts'

type Variables = Record<string, string | undefined>
type Answer = Record<string, unknown>

export interface OauthProfile {
  id: string
  name?: string
  email?: string
  avatar?: string
}
export interface ProviderConfig {
  /** As a person knows the service. */
  name: string
  authUrl: string
  tokenProxyPath: string
  /** Empty: the backend is asked for it. */
  clientId: string
  redirectUri: string
  scopes: string[]
  /** What this provider wants beside the common fields. */
  extraParameters: Record<string, string>
  profileUrl?: string
  parseProfile?: (answer: Answer) => OauthProfile
}

const googleScope = (name: string) => `https://www.googleapis.com/auth/${name}`
const googleScopes =
  'drive.file drive.readonly documents presentations calendar.readonly calendar.events userinfo.email userinfo.profile'
    .split(' ')
    .map(googleScope)

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const idOf = (value: unknown) => (typeof value === 'number' ? String(value) : (text(value) ?? ''))

function parsePlanningCenterProfile(answer: Answer): OauthProfile {
  const { id, attributes = {} } = (answer.data ?? {}) as { id?: unknown; attributes?: Answer }
  const fullName = [attributes.first_name, attributes.last_name].map((part) => text(part) ?? '').join(' ')
  return {
    id: idOf(id),
    name: text(attributes.name) || fullName.trim(),
    email: text(attributes.login_identifier),
    avatar: text(attributes.avatar),
  }
}
const parseGoogleProfile = (answer: Answer): OauthProfile => ({
  id: idOf(answer.id),
  name: text(answer.name) ?? '',
  email: text(answer.email),
  avatar: text(answer.picture),
})

/** Public names of the program at each service come from the build; none of them is a secret. */
export function getProviderConfig(provider: string, backend: string, variables: Variables): ProviderConfig | null {
  const named = (...names: string[]) =>
    names.flatMap((name) => [variables[name], variables[`VITE_${name}`]]).find(Boolean) ?? ''
  const configs: Record<OauthProvider, () => ProviderConfig> = {
    pco: () => ({
      name: 'Planning Center',
      authUrl: 'https://api.planningcenteronline.com/oauth/authorize',
      tokenProxyPath: '/api/pco/oauth-token',
      clientId: named('PCO_CLIENT_ID'),
      redirectUri: `${backend}/api/auth/callback/pco`,
      scopes: ['services', 'people', 'calendar'],
      extraParameters: {},
      profileUrl: 'https://api.planningcenteronline.com/people/v2/me',
      parseProfile: parsePlanningCenterProfile,
    }),
    google: () => ({
      name: 'Google',
      authUrl: 'https://accounts.google.com/o/oauth2/v2/auth',
      tokenProxyPath: '/api/google/oauth-token',
      clientId: named('GOOGLE_CLIENT_ID'),
      redirectUri: `${backend}/api/auth/callback/google`,
      scopes: googleScopes,
      extraParameters: { access_type: 'offline', prompt: 'consent', include_granted_scopes: 'true' },
      profileUrl: 'https://www.googleapis.com/oauth2/v2/userinfo',
      parseProfile: parseGoogleProfile,
    }),
    dropbox: () => ({
      name: 'Dropbox',
      authUrl: 'https://www.dropbox.com/oauth2/authorize',
      tokenProxyPath: '/api/auth/dropbox/token',
      clientId: named('DROPBOX_APP_KEY', 'DROPBOX_CLIENT_ID'),
      redirectUri: variables.DROPBOX_REDIRECT_URI || 'http://localhost:3000/auth/dropbox/callback',
      scopes: [],
      extraParameters: { token_access_type: 'offline' },
    }),
  }
  return Object.hasOwn(configs, provider) ? configs[provider as OauthProvider]() : null
}
