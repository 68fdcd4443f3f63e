const built = (import.meta.env ?? {}) as Record<string, string | undefined>

/** Addresses and names of a deployment. Tests point them at a server of their own. */
export const googleSettings = {
  apiHost: 'https://www.googleapis.com',
  authorizeUrl: 'https://accounts.google.com/o/oauth2/v2/auth',
  revokeUrl: 'https://oauth2.googleapis.com/revoke',
  /** Holds the program's secret, which no page may know. */
  tokenProxyUrl: built['VITE_GOOGLE_TOKEN_ADDRESS'] ?? 'https://api.vantry.example/api/google/oauth-token',
  clientId: built['VITE_GOOGLE_CLIENT_ID'] ?? '',
  callbackPath: '/auth/google/callback',
  cookieDomains: ['google.com', 'googleapis.com'],
  closedCheckMs: 800,
}
/** An account that was connected before one was added keeps a token without it until it connects again. */
export const googleScopes =
  'drive.file drive.readonly documents presentations calendar.readonly calendar.events userinfo.email userinfo.profile'
    .split(' ')
    .map((name) => `https://www.googleapis.com/auth/${name}`)
export const googleRedirectUri = (): string => `${globalThis.location?.origin ?? ''}${googleSettings.callbackPath}`
