import LinkOff from '@mui/icons-material/LinkOff'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Tooltip from '@mui/material/Tooltip'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { guestConnectionLabel } from '../../services/liveInputs/guestTexts.ts'
import { revokeGuestInvite } from '../../services/orvane/client/guestCalls.ts'
import { renderJoinQrDataUrl } from '../../services/orvane/joinQr.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { CopyLine, inRow, Problem, Quiet, stacked, useCall, useReading } from '../panels/parts.tsx'
import { liveAccess } from '../session/access.ts'
import { inviteLiveGuest } from './guestOperations.ts'

const QR_EDGE = 220
async function invite() {
  const invitation = await inviteLiveGuest()
  return { ...invitation, code: await renderJoinQrDataUrl(invitation.joinUrl, QR_EDGE).catch(() => null) }
}

function Invitation({ onAgain }: { onAgain: () => void }) {
  const { value: invitation, error } = useReading(invite)
  const guest = useEditorStore((state) => state.liveGuests.find(({ inputKey }) => inputKey === invitation?.inputKey))
  const [isRevoked, setRevoked] = useState(false)
  const revoking = useCall()
  if (error || isRevoked)
    return (
      <>
        {error ? <Problem>{error}</Problem> : <Quiet>That link is revoked — it no longer opens anything.</Quiet>}
        <Button variant="outlined" sx={{ justifySelf: 'start' }} onClick={onAgain}>
          {error ? 'Try again' : 'New link'}
        </Button>
      </>
    )
  if (!invitation)
    return (
      <Box sx={inRow}>
        <CircularProgress size={16} />
        <Quiet>Opening the guest slot…</Quiet>
      </Box>
    )
  const { code, label, joinUrl, inviteId } = invitation
  const message = encodeURIComponent(`Join us live from your phone: ${joinUrl}`)
  const revoke = async () => {
    if (await revokeGuestInvite(liveAccess(), inviteId)) return setRevoked(true)
    throw new Error('Could not revoke that link — check the connection and try again.')
  }
  return (
    <>
      <Box sx={{ ...inRow, gap: 2 }}>
        {code && <img src={code} alt={`Join QR code for ${label}`} width={QR_EDGE} height={QR_EDGE} />}
        <Box sx={{ ...stacked, flex: 1 }}>
          <Box sx={{ fontWeight: 600 }}>{label}</Box>
          <Quiet>{guestConnectionLabel(guest?.state ?? 'waiting', null, guest?.admittedAt ?? null)}</Quiet>
          <CopyLine label="Copy join link" text={joinUrl}>
            <IconAction label="Revoke this link" Icon={LinkOff} onClick={() => void revoking.run(revoke)} />
          </CopyLine>
          <Box sx={inRow}>
            <Button size="small" variant="outlined" onClick={() => openWebAddress(`sms:?&body=${message}`)}>
              Message…
            </Button>
            <Button
              size="small"
              variant="outlined"
              onClick={() => openWebAddress(`mailto:?subject=Join%20us%20live&body=${message}`)}
            >
              Email…
            </Button>
          </Box>
          <Problem>{revoking.error}</Problem>
        </Box>
      </Box>
      <Quiet>
        {`Private to one person, and it expires when this session ends — nobody can reach this seat by guessing. To put them on screen, drop ${label} into any video fill.`}
      </Quiet>
    </>
  )
}

export function GuestInviteDialog({ onClose }: { onClose: () => void }) {
  const [attempt, setAttempt] = useState(0)
  const actions = (
    <>
      <Tooltip title="One guest per session for now" describeChild>
        <span>
          <QuietButton disabled>Invite another</QuietButton>
        </span>
      </Tooltip>
      <MainButton onClick={onClose}>Done</MainButton>
    </>
  )
  return (
    <DialogFrame title="Invite a guest" onClose={onClose} actions={actions} contentSx={{ ...stacked, gap: 1.5 }}>
      <Quiet>
        Send this to one person privately. They open it on any phone, tap Join, and their camera becomes an input you
        can put in any fill. Nothing here ever appears on a room screen.
      </Quiet>
      <Invitation key={attempt} onAgain={() => setAttempt(attempt + 1)} />
    </DialogFrame>
  )
}
