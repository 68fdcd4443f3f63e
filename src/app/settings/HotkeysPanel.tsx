import KeyboardOutlined from '@mui/icons-material/KeyboardOutlined'
import RestartAlt from '@mui/icons-material/RestartAlt'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import { lazy, Suspense, useState } from 'react'
import { listCommands, type ListedCommand } from '../../ui/commands/registry.ts'
import { chooseKeys } from '../../ui/keys/bindings.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import { Intro } from './parts.tsx'

const ChangeHotkeyDialog = lazy(async () => ({
  default: (await import('./ChangeHotkeyDialog.tsx')).ChangeHotkeyDialog,
}))
const listHotkeys = () => listCommands().filter(({ ownKeys }) => ownKeys.length > 0)

interface RowProps {
  command: ListedCommand
  change: () => void
  reset: () => void
}
const HotkeyRow = ({ command: { title, keys, ownKeys }, change, reset }: RowProps) => (
  <Box
    component="li"
    sx={{
      display: 'flex',
      alignItems: 'center',
      gap: 1.25,
      minHeight: 40,
      pl: 1.5,
      pr: 0.75,
      '& + &': { borderTop: '1px solid var(--border-subtle)' },
    }}
  >
    <KeyboardOutlined aria-hidden sx={{ fontSize: 18, color: 'text.disabled' }} />
    <Box component="span" sx={{ flex: 1 }}>
      {title}
    </Box>
    {keys[0] !== ownKeys[0] && (
      <IconButton size="small" title="Reset to default" aria-label={`Reset to default: ${title}`} onClick={reset}>
        <RestartAlt sx={{ fontSize: 18 }} />
      </IconButton>
    )}
    <Chip size="small" variant="outlined" label={showKeys(keys[0]!)} sx={{ borderRadius: 'var(--radius-sm)' }} />
    <Button size="small" color="inherit" aria-label={`Change… ${title}`} onClick={change}>
      Change…
    </Button>
  </Box>
)

export function HotkeysPanel() {
  const [commands, setCommands] = useState(listHotkeys)
  const [changing, setChanging] = useState<ListedCommand | null>(null)
  const choose = (command: ListedCommand, keys: string | null) => {
    chooseKeys(command.id, keys === command.ownKeys[0] ? null : keys)
    setCommands(listHotkeys())
    setChanging(null)
  }
  return (
    <>
      <Intro>Keyboard shortcuts for built-in actions — work anywhere in the app, not just on a Control page.</Intro>
      <Box
        component="ul"
        sx={{
          m: 0,
          p: 0,
          listStyle: 'none',
          bgcolor: 'var(--bg-elevated)',
          border: '1px solid var(--border-default)',
          borderRadius: 'var(--radius-lg)',
        }}
      >
        {commands.map((command) => (
          <HotkeyRow
            key={command.id}
            command={command}
            change={() => setChanging(command)}
            reset={() => choose(command, null)}
          />
        ))}
      </Box>
      <Suspense fallback={null}>
        {changing && (
          <ChangeHotkeyDialog
            command={changing}
            others={commands.filter(({ id }) => id !== changing.id)}
            onClose={() => setChanging(null)}
            onSave={(keys) => choose(changing, keys)}
          />
        )}
      </Suspense>
    </>
  )
}
