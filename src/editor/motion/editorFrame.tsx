import Box from '@mui/material/Box'
import DialogActions from '@mui/material/DialogActions'
import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { defaultButtonLabel, inheritanceNotice, type InheritanceNote } from '../../motion/editing/labels.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { Hint, stackLook } from '../../ui/fields/fieldLayout.tsx'
import { onKeys } from '../../ui/keys/keyRouter.ts'

/** A record that the editor works on, and who stores it. */
export interface Binding<Read, Written> {
  value: Read | null | undefined
  /** Whether the scope may be left without a record of its own. */
  canClear?: boolean
  /** Takes nothing when the person chooses the default. */
  onCommit: (record: Written | undefined) => void
  inheritFrom?: InheritanceNote | undefined
}

const columnLook = { ...stackLook, alignContent: 'start', minHeight: 0, overflowY: 'auto', pb: 1 }

/** The preview on the left, the settings on the right; each scrolls by itself. */
export const Columns = ({ leftPx, left, children }: { leftPx: number; left: ReactNode; children: ReactNode }) => (
  <Box
    sx={{
      flex: 1,
      minHeight: 0,
      display: 'grid',
      gridTemplateColumns: `minmax(0, ${leftPx + 32}px) minmax(300px, 1fr)`,
      gridTemplateRows: 'minmax(0, 1fr)',
    }}
  >
    <Box sx={{ ...columnLook, pl: 3, pr: 1 }}>{left}</Box>
    <Box sx={{ ...columnLook, pl: 1.5, pr: 3 }}>{children}</Box>
  </Box>
)

export const InheritanceNotice = ({ note }: { note: InheritanceNote | undefined }) => (
  <Hint>
    <i>{inheritanceNotice(note)}</i>
  </Hint>
)

interface FooterProps {
  binding: Pick<Binding<unknown, never>, 'value' | 'canClear' | 'inheritFrom'>
  note?: string
  onUseDefault: () => void
  onApply: () => void
  onClose: () => void
  children?: ReactNode
}

export function EditorFooter({ binding, note, onUseDefault, onApply, onClose, children }: FooterProps) {
  const closing = (act: () => void) => () => {
    act()
    onClose()
  }
  const apply = useEffectEvent(closing(onApply))
  useEffect(
    () =>
      onKeys('overlay', ({ key, ctrlKey, metaKey, target }) => {
        if (key !== 'Enter' || !(ctrlKey || metaKey)) return false
        // What is still being typed belongs to it.
        ;(target as HTMLElement).blur()
        setTimeout(() => apply())
        return true
      }),
    [],
  )
  return (
    <DialogActions>
      <Box sx={{ flex: 1, fontStyle: 'italic' }}>{note && <Hint>{note}</Hint>}</Box>
      {children}
      {binding.canClear && !!binding.value && (
        <QuietButton onClick={closing(onUseDefault)}>{defaultButtonLabel(binding.inheritFrom)}</QuietButton>
      )}
      <QuietButton onClick={onClose}>Cancel</QuietButton>
      <MainButton onClick={closing(onApply)}>Apply</MainButton>
    </DialogActions>
  )
}
