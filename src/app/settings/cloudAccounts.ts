import { googleSettings } from '../../services/google/googleSettings.ts'
import { isDropboxOffered } from '../../services/projectFolder/storage/dropbox/dropboxSettings.ts'

export type CloudAccountId = 'dropbox' | 'google'
/** Those that this build is known to. */
export const offeredAccounts = (): CloudAccountId[] => [
  ...(isDropboxOffered() ? (['dropbox'] as const) : []),
  ...(googleSettings.clientId ? (['google'] as const) : []),
]
