import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState, type KeyboardEvent } from 'react'
import { WithButtons } from '../fields/fieldLayout.tsx'
import { fieldLook, inputLook } from '../fields/fieldLook.ts'

interface Props {
  placeholder?: string
  onSave: (name: string) => void
  onClose: () => void
}

/** Asks what the present settings are to be called. */
export function SaveNameRow({ placeholder = 'Preset name…', onSave, onClose }: Props) {
  const [name, setName] = useState('')
  const save = () => {
    if (!name.trim()) return
    onSave(name.trim())
    onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Enter') save()
    if (event.key === 'Escape') onClose()
  }
  return (
    <WithButtons>
      <Box sx={fieldLook}>
        <Box
          component="input"
          autoFocus
          aria-label={placeholder}
          placeholder={placeholder}
          value={name}
          onChange={({ currentTarget }) => setName(currentTarget.value)}
          onKeyDown={onKeyDown}
          sx={inputLook}
        />
      </Box>
      <Button size="small" onClick={save} sx={{ minWidth: 0 }}>
        Save
      </Button>
    </WithButtons>
  )
}
