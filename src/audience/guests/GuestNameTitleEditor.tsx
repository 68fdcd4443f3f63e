import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import InputBase from '@mui/material/InputBase'
import { useState, type FocusEvent, type KeyboardEvent } from 'react'
import type { LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { focusRing, oneLine } from '../../presenting/console/forAudience/index.ts'
import { inRow } from '../panels/parts.tsx'
import { guestSetNameplate, nameplateOverlayId } from './onScreen.ts'

export const lineLook = {
  flex: 1,
  px: 0.75,
  fontSize: 13,
  border: '1px solid',
  borderColor: 'divider',
  borderRadius: 1,
}

function Fields({ guest, onDone }: { guest: LiveGuest; onDone: () => void }) {
  const { inputKey, label, intakeName = '', intakeTitle = '' } = guest
  const [typed, setTyped] = useState({ name: intakeName, title: intakeTitle })
  const commit = () => {
    const store = useEditorStore.getState()
    store.guestIntakeUpdated(inputKey, { name: typed.name.trim(), title: typed.title.trim() })
    if (store.ovcActiveOverlayIds.includes(nameplateOverlayId(inputKey))) void guestSetNameplate(inputKey, true)
    onDone()
  }
  const onBlur = ({ currentTarget, relatedTarget }: FocusEvent) => currentTarget.contains(relatedTarget) || commit()
  const onKeyDown = ({ key }: KeyboardEvent) => (key === 'Enter' ? commit() : key === 'Escape' && onDone())
  return (
    <Box sx={{ ...inRow, gap: 0.5 }} onBlur={onBlur} onKeyDown={onKeyDown}>
      {(['name', 'title'] as const).map((field) => (
        <InputBase
          key={field}
          autoFocus={field === 'name'}
          placeholder={field === 'name' ? 'Name' : 'Title'}
          value={typed[field]}
          onChange={({ target }) => setTyped({ ...typed, [field]: target.value })}
          inputProps={{ 'aria-label': `${label} ${field}`, maxLength: 80 }}
          sx={lineLook}
        />
      ))}
    </Box>
  )
}

export function GuestNameTitleEditor({ guest }: { guest: LiveGuest }) {
  const { label, intakeName, intakeTitle } = guest
  const [isEditing, setEditing] = useState(false)
  // What the guest types meanwhile takes the fields' place.
  if (isEditing) return <Fields key={`${intakeName}|${intakeTitle}`} guest={guest} onDone={() => setEditing(false)} />
  return (
    <ButtonBase
      aria-label={`${label} — click to edit name and title`}
      onClick={() => setEditing(true)}
      sx={{ ...oneLine, display: 'block', textAlign: 'left', fontSize: 13, fontFamily: 'inherit', ...focusRing }}
    >
      {intakeName || label}
      {intakeTitle && <Box component="span" sx={{ color: 'text.secondary' }}>{` · ${intakeTitle}`}</Box>}
    </ButtonBase>
  )
}
