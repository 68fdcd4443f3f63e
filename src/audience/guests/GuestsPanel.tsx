import SettingsOutlined from '@mui/icons-material/SettingsOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import { openAudienceDialog } from '../panels/dialogRequests.ts'
import { bareList, inRow, Quiet, stacked } from '../panels/parts.tsx'
import { GuestChatStrip } from './GuestChatStrip.tsx'
import { GuestRow } from './GuestRow.tsx'

export function GuestsPanel() {
  const guests = useEditorStore((state) => state.liveGuests).toSorted((a, b) => a.slot - b.slot)
  const [picked, setPicked] = useState('')
  const admitted = guests.filter(({ admittedAt }) => admittedAt !== null)
  const newest = admitted.toSorted((a, b) => b.admittedAt! - a.admittedAt!)[0]
  const target = admitted.find(({ inputKey }) => inputKey === picked) ?? newest
  return (
    <Box role="group" aria-label="Guests" sx={{ ...stacked, mt: -0.5, gap: 0.5 }}>
      <Box sx={{ ...inRow, justifyContent: 'space-between' }}>
        <Button size="small" onClick={() => openAudienceDialog({ name: 'inviteGuest' })}>
          Invite a guest
        </Button>
        <IconAction
          label="Guest settings"
          Icon={SettingsOutlined}
          onClick={() => openAudienceDialog({ name: 'guestSettings' })}
        />
      </Box>
      {!guests.length && <Quiet>Send somebody a private link, and their phone’s camera joins the show.</Quiet>}
      <Box component="ul" sx={bareList}>
        {guests.map((guest) => (
          <GuestRow key={guest.inputKey} guest={guest} />
        ))}
      </Box>
      {target && <GuestChatStrip key={target.inputKey} guest={target} admitted={admitted} onSelect={setPicked} />}
    </Box>
  )
}
