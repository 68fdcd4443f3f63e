import { googleClientId } from '../../services/google/googleSettings.ts'
import { isDropboxOffered } from '../../services/projectFolder/storage/dropbox/dropboxSettings.ts'

export type CloudAccountId = 'pco' | 'dropbox' | 'google'
/** Those that this build is known to. */
export const offeredAccounts = (): CloudAccountId[] => [
  'pco',
  ...(isDropboxOffered() ? (['dropbox'] as const) : []),
  ...(googleClientId() ? (['google'] as const) : []),
]
