import ExpandLess from '@mui/icons-material/ExpandLess'
import Button from '@mui/material/Button'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ovcSetWorkspaceUi } from '../outputs/workspace.ts'
import { consoleParts } from './parts.ts'

export function ConsoleButtonRow() {
  const isShown = useEditorStore((state) => state.ovcWorkspace?.ui.showButtonRow !== false)
  const { ButtonRow } = consoleParts
  if (!ButtonRow) return null
  if (isShown) return <ButtonRow />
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
