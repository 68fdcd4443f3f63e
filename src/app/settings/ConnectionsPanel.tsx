import CloudOutlined from '@mui/icons-material/CloudOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import { useState } from 'react'
import { errorText } from '../../services/app/errorText.ts'
import { listScriptureTranslations, lookupScripturePassage } from '../../services/scripture/scriptureService.ts'
import { offeredAccounts } from './cloudAccounts.ts'
import { ContentSourceCard } from './ContentSourceCard.tsx'
import { FreeShowCard, ProPresenterCard } from './PresentationSystemCards.tsx'
import { accounts, useCloudAccount, type CloudAccount } from './useCloudAccount.ts'

function AccountCard({ service }: { service: CloudAccount }) {
  const { account, isBusy, failure, connect, disconnect, refresh } = useCloudAccount(service)
  return (
    <ContentSourceCard
      icon={<CloudOutlined />}
      name={service.name}
      description={service.description}
      isConnected={account !== null}
      user={account}
      isLoading={isBusy}
      failure={failure}
      onConnect={connect}
      onRefresh={refresh}
      onDisconnect={disconnect}
    />
  )
}

/** It needs no account: it counts as connected until a look-up says otherwise. */
function BibleCard() {
  const [last, setLast] = useState<{ isBusy?: true; failure?: string }>({})
  const codes = listScriptureTranslations().flatMap(({ code, available }) => (available ? [code] : []))
  const tryOut = () => {
    setLast({ ...last, isBusy: true })
    lookupScripturePassage('John 3:16').then(
      () => setLast({}),
      (error: unknown) => setLast({ failure: errorText(error) }),
    )
  }
  return (
    <ContentSourceCard
      icon={<MenuBookOutlined />}
      name="Bible"
      description={`Passages in ${codes.join(', ')}`}
      isConnected={!last.failure}
      isLoading={last.isBusy}
      failure={last.failure}
      onConnect={tryOut}
      onRefresh={tryOut}
    />
  )
}

export const ConnectionsPanel = () => (
  <>
    <ProPresenterCard />
    <FreeShowCard />
    {offeredAccounts().map((id) => (
      <AccountCard key={id} service={accounts[id]} />
    ))}
    <BibleCard />
  </>
)
