import ExpandLess from '@mui/icons-material/ExpandLess'
import Button from '@mui/material/Button'
import { Suspense } from 'react'
import { ButtonRowSlot } from '../../slots.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ovcSetWorkspaceUi } from '../outputs/workspace.ts'

export function ConsoleButtonRow() {
  const isShown = useEditorStore((state) => state.ovcWorkspace?.ui.showButtonRow !== false)
  if (isShown)
    return (
      <Suspense>
        <ButtonRowSlot onHide={() => ovcSetWorkspaceUi({ showButtonRow: false })} />
      </Suspense>
    )
  return (
    <Button
      color="inherit"
      startIcon={<ExpandLess />}
      onClick={() => ovcSetWorkspaceUi({ showButtonRow: true })}
      sx={{ minHeight: 22, height: 22, borderRadius: 0, fontSize: 11 }}
    >
      Show buttons
    </Button>
  )
}
