import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { GuestInviteDialog } from '../guests/GuestInviteDialog.tsx'
import { GuestSettingsDialog } from '../guests/GuestSettingsDialog.tsx'
import { SessionRecordsDialog } from '../records/SessionRecordsDialog.tsx'
import { SessionReplayDialog } from '../records/SessionReplayDialog.tsx'
import { SendToScreenDialog } from '../screens/SendToScreenDialog.tsx'
import { closeAudienceDialog, useAudienceDialog } from './dialogRequests.ts'
import { LiveSessionSettingsDialog } from './LiveSessionSettingsDialog.tsx'
import { PublicPreflightDialog } from './PublicPreflightDialog.tsx'

export function OpenDialogs() {
  const { open } = useAudienceDialog()
  const preflight = useEditorStore((state) => state.ovcPublicPreflight)
  return (
    <>
      {open?.name === 'settings' && <LiveSessionSettingsDialog onClose={closeAudienceDialog} />}
      {open?.name === 'inviteGuest' && <GuestInviteDialog onClose={closeAudienceDialog} />}
      {open?.name === 'guestSettings' && <GuestSettingsDialog onClose={closeAudienceDialog} />}
      {open?.name === 'replay' && <SessionReplayDialog onClose={closeAudienceDialog} />}
      {open?.name === 'records' && <SessionRecordsDialog onClose={closeAudienceDialog} />}
      {open?.name === 'send' && <SendToScreenDialog {...open} onClose={closeAudienceDialog} />}
      {preflight && <PublicPreflightDialog {...preflight} />}
    </>
  )
}
