/** Addresses and names of a deployment. Tests point them at a server of their own. */
export const dropboxSettings = {
  apiHost: 'https://api.dropboxapi.com',
  contentHost: 'https://content.dropboxapi.com',
  authorizeUrl: 'https://www.dropbox.com/oauth2/authorize',
  tokenUrl: 'https://api.dropboxapi.com/oauth2/token',
  appKey: (import.meta.env?.VITE_DROPBOX_APP_KEY as string | undefined) ?? '',
  callbackPath: '/auth/dropbox/callback',
  rootFolder: '/Hesk Editor',
  signInTimeoutMs: 300_000,
  /** Files above this size go in parts: one call takes 150 MB at most. */
  partBytes: 32 * 2 ** 20,
  /** Before the first repeat of a failed upload; each further one waits twice as long. */
  retryPauseMs: 1000,
}
/** A build without a key of its own can sign nobody in. */
export const isDropboxOffered = (): boolean => dropboxSettings.appKey !== ''
export const redirectUri = (): string => `${globalThis.location?.origin ?? ''}${dropboxSettings.callbackPath}`
