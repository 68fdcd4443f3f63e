import { hasHost } from './hasHost.ts'
import { readLocal, removeLocal, writeLocal } from './localValues.ts'
import { writeSecret } from './secrets.ts'

const doneKey = 'hesk-editor-config-migration-done'
type Records = Record<string, unknown>

/** Where sign-in records lay in older versions, readable for every script of the page. */
const oldRecords: { key: string; secret: string; read?: (stored: Records) => Records }[] = [
  {
    key: 'vty_auth_state',
    secret: 'auth',
    read: ({ token, expires_at, user }) => ({ token, expires_at, user }),
  },
  { key: 'gdrive_auth', secret: 'google_drive' },
  { key: 'dropbox_auth_state', secret: 'dropbox' },
]

/** Once, before anything asks for a sign-in record. What could not be moved stays, and is tried again. */
export async function runConfigMigration(): Promise<void> {
  if (readLocal(doneKey)) return
  let isComplete = true
  for (const { key, secret, read = (stored: Records) => stored } of hasHost() ? oldRecords : []) {
    const stored = readLocal<Records>(key)
    if (!stored || typeof stored !== 'object') continue
    try {
      await writeSecret(secret, read(stored))
      removeLocal(key)
    } catch (error) {
      isComplete = false
      console.error('[configMigration] Migration failed:', error)
    }
  }
  if (isComplete) writeLocal(doneKey, true)
}
