import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useState, type KeyboardEvent } from 'react'
import type { ListedCommand } from '../../ui/commands/registry.ts'
import { keysOf } from '../../ui/keys/bindings.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

const focusOnce = (area: HTMLElement | null) => area?.focus()

interface AreaProps {
  keys: string | null
  capture: (keys: string) => void
}
function CaptureArea({ keys, capture }: AreaProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    // Whoever came by keyboard must get out again.
    if (['Tab', 'Escape'].includes(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    const pressed = keysOf(event.nativeEvent)
    if (pressed) capture(pressed)
  }
  return (
    <Box
      ref={focusOnce}
      tabIndex={0}
      role="group"
      aria-label="Press a key combination…"
      onKeyDown={onKeyDown}
      sx={{
        py: 3,
        textAlign: 'center',
        border: '1px solid var(--border-strong)',
        borderRadius: 'var(--radius-lg)',
        outline: 'none',
        '&:focus': { borderColor: 'var(--accent-main)' },
      }}
    >
      <Typography sx={{ color: 'text.secondary' }}>Press a key combination…</Typography>
      <Typography aria-live="polite" sx={{ mt: 1, fontSize: 24, fontFamily: 'monospace' }}>
        {keys ? showKeys(keys) : '—'}
      </Typography>
    </Box>
  )
}

interface Props {
  command: ListedCommand
  others: readonly ListedCommand[]
  onClose: () => void
  onSave: (keys: string) => void
}
export function ChangeHotkeyDialog({ command, others, onClose, onSave }: Props) {
  const [keys, setKeys] = useState<string | null>(null)
  const owner = others.find((other) => keys && other.keys.includes(keys))
  return (
    <DialogFrame
      title="Change hotkey"
      onClose={onClose}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton disabled={!keys || Boolean(owner)} onClick={() => onSave(keys!)}>
            Save
          </MainButton>
        </>
      }
    >
      <Typography sx={{ mb: 1.5 }}>{command.title}</Typography>
      <CaptureArea keys={keys} capture={setKeys} />
      <Typography role="status" variant="body2" sx={{ mt: 1, minHeight: 18, color: 'warning.main' }}>
        {owner && `“${owner.title}” has these keys already.`}
      </Typography>
    </DialogFrame>
  )
}
