import CloudOutlined from '@mui/icons-material/CloudOutlined'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import {
  checkGoogleDriveConnection,
  connectGoogleDrive,
  disconnectGoogleDrive,
  getGoogleDriveAccount,
} from '../../services/google/index.ts'
import { getPlanningCenter, restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { connectDropbox } from '../../services/projectFolder/storage/dropbox/connectDropbox.ts'
import { clearDropboxAuth, readDropboxAuth } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import { ConnectionCard } from './ConnectionCard.tsx'
import { offeredAccounts, type CloudAccountId } from './cloudAccounts.ts'
import { FreeShowCard, ProPresenterCard } from './PresentationSystemCards.tsx'

interface CloudAccount {
  name: string
  description: string
  /** Told by the window when somebody connects or disconnects. */
  event: string
  read: () => Promise<{ name: string; email: string } | null>
  connect: () => Promise<unknown>
  disconnect: () => Promise<void>
}
const accounts: Record<CloudAccountId, CloudAccount> = {
  pco: {
    name: 'Planning Center',
    description: 'Service plans, songs and teams',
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

function useAccount({ event, read, connect, disconnect, name }: CloudAccount) {
  const [account, setAccount] = useState<{ name: string; email: string } | null>(null)
  const [isBusy, setBusy] = useState(false)
  useEffect(() => {
    const refresh = () => void read().then(setAccount)
    refresh()
    window.addEventListener(event, refresh)
    return () => window.removeEventListener(event, refresh)
  }, [event, read])
  const change = async () => {
    setBusy(true)
    try {
      await (account ? disconnect() : connect())
      setAccount(await read())
    } catch (error) {
      toastService.error((error instanceof Error && error.message) || `${name} connection failed`)
    }
    setBusy(false)
  }
  return { account, isBusy, change }
}

function AccountCard({ service }: { service: CloudAccount }) {
  const { account, isBusy, change } = useAccount(service)
  const status = isBusy && !account ? 'connecting' : account ? 'connected' : 'disconnected'
  return (
    <ConnectionCard
      icon={<CloudOutlined />}
      name={service.name}
      description={service.description}
      status={status}
      meta={
        account && (
          <>
            Signed in as <b>{account.name || account.email}</b>
            {account.name && account.email && account.name !== account.email && ` (${account.email})`}
          </>
        )
      }
    >
      <Button
        variant={account ? 'text' : 'outlined'}
        color={account ? 'inherit' : 'primary'}
        disabled={isBusy}
        aria-label={`${account ? 'Disconnect' : 'Connect'} ${service.name}`}
        onClick={() => void change()}
      >
        {account ? 'Disconnect' : isBusy ? 'Connecting...' : 'Connect'}
      </Button>
    </ConnectionCard>
  )
}

export const ConnectionsPanel = () => (
  <>
    <ProPresenterCard />
    <FreeShowCard />
    {offeredAccounts().map((id) => (
      <AccountCard key={id} service={accounts[id]} />
    ))}
  </>
)
