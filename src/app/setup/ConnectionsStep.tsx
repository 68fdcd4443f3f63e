import AppsOutlined from '@mui/icons-material/AppsOutlined'
import CloudOutlined from '@mui/icons-material/CloudOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Button from '@mui/material/Button'
import { useEffect, useState, type ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { thisComputer } from '../../services/app/thisComputer.ts'
import { probeCompanion } from '../../services/presentationSystems/probeCompanion.ts'
import { offeredAccounts, type CloudAccountId } from '../settings/cloudAccounts.ts'
import { accounts, useCloudAccount } from '../settings/useCloudAccount.ts'
import { BackAndContinue, StepHeading, StepRow } from './stepParts.tsx'
import type { StepProps } from './steps.ts'

const { getState } = useEditorStore

interface RowProps {
  icon: ReactNode
  name: string
  status: 'not-found' | 'connecting' | 'connected' | 'error'
  detail: string
  connectLabel?: string
  onConnect: () => unknown
  onDisconnect?: () => unknown
}
function ConnectionRow({ status, connectLabel = 'Connect', onConnect, onDisconnect, ...row }: RowProps) {
  const isConnected = status === 'connected'
  const [label, act] = isConnected ? ['Disconnect', onDisconnect] : [connectLabel, onConnect]
  return (
    <StepRow {...row} isGood={isConnected} isFailed={status === 'error'}>
      {act && (
        <Button
          size="small"
          variant={isConnected ? 'text' : 'outlined'}
          color={isConnected ? 'inherit' : 'primary'}
          aria-label={`${label} ${row.name}`}
          disabled={status === 'connecting'}
          onClick={act}
        >
          {status === 'connecting' ? 'Connecting…' : label}
        </Button>
      )}
    </StepRow>
  )
}

function AccountRow({ id }: { id: CloudAccountId }) {
  const { account, isBusy, isCancelled, failure, connect, disconnect } = useCloudAccount(accounts[id])
  const isPlans = id === 'pco'
  const who = account && ((isPlans && account.name) || account.email || 'Connected')
  const offer = isCancelled ? 'Connection cancelled' : isPlans ? 'Import worship setlists' : 'Open and save files'
  return (
    <ConnectionRow
      icon={<CloudOutlined />}
      name={accounts[id].name}
      status={isBusy ? 'connecting' : failure ? 'error' : account ? 'connected' : 'not-found'}
      detail={failure ?? who ?? offer}
      onConnect={connect}
      onDisconnect={disconnect}
    />
  )
}

function ProgramRow(props: { name: string; status: string; version: string | null; find: () => unknown }) {
  const { name, status, version, find } = props
  const isLooking = status === 'connecting' || status === 'reconnecting'
  const detail = status === 'error' ? `Not running on ${thisComputer()}` : `Send slides to ${name}`
  return (
    <ConnectionRow
      icon={<SlideshowOutlined />}
      name={name}
      status={status === 'connected' ? status : isLooking ? 'connecting' : 'not-found'}
      detail={status === 'connected' ? version || 'Connected' : detail}
      connectLabel="Find"
      onConnect={find}
    />
  )
}
function ProgramRows() {
  const { ppStatus, ppVersion, ppSilentSearch, fsStatus, fsVersion } = useEditorStore()
  const status = ppSilentSearch && ppStatus !== 'connected' ? 'disconnected' : ppStatus
  return (
    <>
      <ProgramRow
        name="ProPresenter"
        status={status}
        version={ppVersion}
        find={() => getState().discoverAndConnect()}
      />
      <ProgramRow
        name="FreeShow"
        status={fsStatus}
        version={fsVersion}
        find={() => getState().discoverAndConnectFreeShow()}
      />
    </>
  )
}

function CompanionRow() {
  const [found, setFound] = useState<Awaited<ReturnType<typeof probeCompanion>> | null>(null)
  useEffect(() => {
    if (!found) void probeCompanion().then(setFound)
  }, [found])
  const running = found?.version ? `Bitfocus Companion ${found.version}` : `Running on ${thisComputer()}`
  return (
    <ConnectionRow
      icon={<AppsOutlined />}
      name="Companion"
      status={!found ? 'connecting' : found.reachable ? 'connected' : 'not-found'}
      detail={!found ? 'Buttons of a Stream Deck' : found.reachable ? running : `Not running on ${thisComputer()}`}
      connectLabel="Retry"
      onConnect={() => setFound(null)}
    />
  )
}

export const ConnectionsStep = ({ onNext, onBack }: StepProps) => (
  <>
    <StepHeading title="Connect your tools">All of these can also be connected later, in Settings.</StepHeading>
    {offeredAccounts().map((id) => (
      <AccountRow key={id} id={id} />
    ))}
    <ProgramRows />
    <CompanionRow />
    <BackAndContinue {...{ onBack, onNext }} />
  </>
)
