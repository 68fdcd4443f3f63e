import Check from '@mui/icons-material/Check'
import ChevronRight from '@mui/icons-material/ChevronRight'
import Box from '@mui/material/Box'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { canRun, type ListedCommand } from '../../../ui/commands/registry.ts'
import { showKeys } from '../../../ui/keys/chords.ts'

export interface MenuActions {
  /** The cursor stood in a text when the menu opened. */
  isTyping: boolean
  run: (command: ListedCommand) => void
  close: () => void
  /** To the menu beside this one. */
  move: (step: -1 | 1) => void
}

const rowStyle = {
  display: 'flex',
  alignItems: 'center',
  gap: 1,
  minHeight: 28,
  mx: '4px',
  px: 1,
  borderRadius: 'var(--radius-sm)',
  fontSize: 'var(--font-size-md)',
  cursor: 'default',
  userSelect: 'none',
  whiteSpace: 'nowrap',
  outline: 'none',
  '&:focus': { bgcolor: 'var(--accent-main)', color: '#0d1b2a' },
  '&[aria-disabled=true]': { color: 'var(--text-disabled)' },
  '&[aria-disabled=true]:focus': { bgcolor: 'var(--bg-elevated)' },
} as const
const focusRow = (event: { currentTarget: HTMLElement }) => event.currentTarget.focus({ preventScroll: true })

interface CommandRowProps {
  command: ListedCommand
  label: string
  state: EditorState
  actions: MenuActions
}
export function CommandRow({ command, label, state, actions }: CommandRowProps) {
  const isEnabled = canRun(command, state) || (actions.isTyping && command.inText !== undefined)
  const isOn = command.isOn?.(state)
  return (
    <Box
      tabIndex={-1}
      role={isOn === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={isOn}
      aria-disabled={!isEnabled}
      title={command.disabledReason?.(state) ?? undefined}
      onPointerMove={focusRow}
      onClick={() => isEnabled && actions.run(command)}
      sx={rowStyle}
    >
      <Box component="span" aria-hidden sx={{ width: 16, display: 'inline-flex' }}>
        {isOn && <Check sx={{ fontSize: 15 }} />}
      </Box>
      <Box component="span" sx={{ flex: 1, pr: 3 }}>
        {label}
      </Box>
      {command.keys[0] && (
        <Box component="span" aria-hidden sx={{ opacity: 0.65, fontSize: 'var(--font-size-sm)' }}>
          {showKeys(command.keys[0])}
        </Box>
      )}
    </Box>
  )
}

interface SubMenuRowProps {
  label: string
  isOpen: boolean
  /** By pointer it only shows; by key or press the focus goes in. */
  open: (row: HTMLElement, takesFocus: boolean) => void
}
export const SubMenuRow = ({ label, isOpen, open }: SubMenuRowProps) => (
  <Box
    tabIndex={-1}
    role="menuitem"
    aria-haspopup="menu"
    aria-expanded={isOpen}
    onPointerMove={(event) => {
      if (isOpen) return
      focusRow(event)
      open(event.currentTarget, false)
    }}
    onClick={(event) => open(event.currentTarget, true)}
    sx={{ ...rowStyle, ...(isOpen && { bgcolor: 'var(--bg-surface)' }) }}
  >
    <Box component="span" sx={{ flex: 1, pl: 3, pr: 3 }}>
      {label.replace(/\.\.\.$/, '')}
    </Box>
    <ChevronRight aria-hidden sx={{ fontSize: 16, opacity: 0.7 }} />
  </Box>
)
