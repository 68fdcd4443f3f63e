import Check from '@mui/icons-material/Check'
import Send from '@mui/icons-material/Send'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import InputBase from '@mui/material/InputBase'
import { useEffect, useState, type SubmitEvent } from 'react'
import type { LiveGuest, ThreadNote } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { caption, focusRing, IconAction } from '../../presenting/console/forAudience/index.ts'
import { GUEST_NOTE_MAX_CHARS } from '../../services/liveInputs/guestSignal.ts'
import { inRow, Quiet, stacked } from '../panels/parts.tsx'
import { lineLook } from './GuestNameTitleEditor.tsx'
import { sendGuestNote } from './guestOperations.ts'

const SHOWN_NOTES = 4

function Note({ note: { from, text, ackedAt } }: { note: ThreadNote }) {
  const look =
    from === 'guest'
      ? { justifySelf: 'start', bgcolor: 'action.hover' }
      : { justifySelf: 'end', bgcolor: 'action.selected' }
  return (
    <Box sx={{ maxWidth: '85%', px: 1, py: 0.25, borderRadius: 2, fontSize: 13, overflowWrap: 'anywhere', ...look }}>
      {text}
      {from === 'operator' && ackedAt !== null && (
        <Check titleAccess="Seen on their phone" aria-label="Seen" sx={{ ml: 0.5, fontSize: 13, verticalAlign: -2 }} />
      )}
    </Box>
  )
}

interface Props {
  guest: LiveGuest
  admitted: LiveGuest[]
  onSelect: (inputKey: string) => void
}
/** A private thread with one guest. */
export function GuestChatStrip({ guest, admitted, onSelect }: Props) {
  const { inputKey, label, notes = [], unreadNotes } = guest
  const [text, setText] = useState('')
  useEffect(() => {
    if (unreadNotes) useEditorStore.getState().guestNotesMarkedRead(inputKey)
  }, [inputKey, unreadNotes])
  const send = (event: SubmitEvent) => {
    event.preventDefault()
    if (!text.trim()) return
    sendGuestNote(guest, text)
    setText('')
  }
  return (
    <Box data-testid="guest-chat-strip" sx={{ ...stacked, gap: 0.5, mt: 0.5 }}>
      <Box sx={{ ...inRow, ...caption }}>
        {`Message — ${label}`}
        {admitted.length > 1 &&
          admitted.map((one) => (
            <ButtonBase
              key={one.inputKey}
              onClick={() => onSelect(one.inputKey)}
              sx={{ font: 'inherit', textDecoration: one === guest ? 'underline' : 'none', ...focusRing }}
            >
              {one.label}
            </ButtonBase>
          ))}
      </Box>
      <Box
        role="log"
        aria-label={`Guest chat with ${label}`}
        sx={{ ...stacked, gap: 0.5, maxHeight: 140, overflowY: 'auto' }}
      >
        {!notes.length && <Quiet>Nothing sent yet — this is a private thread with just them.</Quiet>}
        {notes.slice(-SHOWN_NOTES).map((note) => (
          <Note key={`${note.id} ${note.sentAt}`} note={note} />
        ))}
      </Box>
      <Box component="form" onSubmit={send} sx={inRow}>
        <InputBase
          placeholder="Message — only they see it"
          value={text}
          onChange={({ target }) => setText(target.value)}
          // Else the next guest who is admitted would take the place of what is being typed.
          onFocus={() => onSelect(inputKey)}
          inputProps={{ 'aria-label': `Message for ${label}`, maxLength: GUEST_NOTE_MAX_CHARS }}
          sx={lineLook}
        />
        <IconAction type="submit" label="Send guest message" Icon={Send} disabled={!text.trim()} />
      </Box>
    </Box>
  )
}
