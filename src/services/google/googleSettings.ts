import { backendBase, makerSettings } from '../app/makerServices.ts'

/** Addresses and names of a deployment. Tests point them at a server of their own. */
export const googleSettings = {
  apiHost: 'https://www.googleapis.com',
  authorizeUrl: 'https://accounts.google.com/o/oauth2/v2/auth',
  revokeUrl: 'https://oauth2.googleapis.com/revoke',
  callbackPath: '/auth/google/callback',
  cookieDomains: ['google.com', 'googleapis.com'],
  closedCheckMs: 800,
}
export const googleDriveHost = (): string => makerSettings.GOOGLE_API_ADDRESS || googleSettings.apiHost
export const googleSlidesHost = (): string => makerSettings.GOOGLE_API_ADDRESS || 'https://slides.googleapis.com'
export const googleClientId = (): string => makerSettings.GOOGLE_CLIENT_ID ?? ''
/** Holds the program's secret, which no page may know. */
export const googleTokenProxyUrl = (): string =>
  makerSettings.GOOGLE_TOKEN_ADDRESS || `${backendBase()}/api/google/oauth-token`
/** An account that was connected before one was added keeps a token without it until it connects again. */
export const googleScopes =
  'drive.file drive.readonly documents presentations calendar.readonly calendar.events userinfo.email userinfo.profile'
    .split(' ')
    .map((name) => `https://www.googleapis.com/auth/${name}`)
export const googleRedirectUri = (): string => `${globalThis.location?.origin ?? ''}${googleSettings.callbackPath}`
