import { useEffect, useState } from 'react'
import { errorText } from '../../services/app/errorText.ts'
import {
  checkGoogleDriveConnection,
  connectGoogleDrive,
  disconnectGoogleDrive,
  getGoogleDriveAccount,
} from '../../services/google/index.ts'
import { getPlanningCenter, restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { connectDropbox } from '../../services/projectFolder/storage/dropbox/connectDropbox.ts'
import { clearDropboxAuth, readDropboxAuth } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import type { CloudAccountId } from './cloudAccounts.ts'

export interface CloudAccount {
  name: string
  description: string
  /** Told by the window when somebody connects or disconnects. */
  event: string
  read: () => Promise<{ name: string; email: string } | null>
  connect: () => Promise<unknown>
  disconnect: () => Promise<void>
}
export const accounts: Record<CloudAccountId, CloudAccount> = {
  pco: {
    name: 'Planning Center',
    description: 'Service plans, songs, and team data',
    event: 'pco-auth-changed',
    read: async () => {
      const user = (await restoredPlanningCenter()).getUser()
      return user && { name: user.name, email: user.email ?? '' }
    },
    connect: () => getPlanningCenter().connect(),
    disconnect: () => getPlanningCenter().disconnect(),
  },
  dropbox: {
    name: 'Dropbox',
    description: 'Open and save projects there',
    event: 'dropbox-auth-changed',
    read: async () => {
      const record = readDropboxAuth()
      return record && { name: record.account_name, email: record.account_email }
    },
    connect: connectDropbox,
    disconnect: clearDropboxAuth,
  },
  google: {
    name: 'Google Drive',
    description: 'Documents and files of your Google account',
    event: 'gdrive-auth-changed',
    read: async () => {
      await checkGoogleDriveConnection()
      return getGoogleDriveAccount()
    },
    connect: connectGoogleDrive,
    disconnect: disconnectGoogleDrive,
  },
}

/** Who is signed in to a service, and what became of the last try. */
export function useCloudAccount({ event, read, connect, disconnect }: CloudAccount) {
  const [account, setAccount] = useState<{ name: string; email: string } | null>(null)
  const [last, setLast] = useState<{ isBusy?: true; isCancelled?: boolean; failure?: string }>({})
  useEffect(() => {
    const refresh = () => void read().then(setAccount, () => {})
    refresh()
    window.addEventListener(event, refresh)
    return () => window.removeEventListener(event, refresh)
  }, [event, read])
  const after =
    (work: () => Promise<unknown>, { wantsAccount = false } = {}) =>
    async () => {
      setLast({ isBusy: true })
      try {
        await work()
        const found = await read()
        setAccount(found)
        setLast({ isCancelled: wantsAccount && !found })
      } catch (error) {
        setLast({ failure: errorText(error, 'Connection failed') })
      }
    }
  return {
    account,
    ...last,
    connect: after(connect, { wantsAccount: true }),
    disconnect: after(() => disconnect().catch(() => {})),
    refresh: after(async () => {}),
  }
}
