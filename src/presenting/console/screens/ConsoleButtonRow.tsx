import ExpandLess from '@mui/icons-material/ExpandLess'
import Button from '@mui/material/Button'
import { ButtonRow } from '../../../control/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ovcSetWorkspaceUi } from '../outputs/workspace.ts'

export function ConsoleButtonRow() {
  const isShown = useEditorStore((state) => state.ovcWorkspace?.ui.showButtonRow !== false)
  if (isShown) return <ButtonRow onHide={() => ovcSetWorkspaceUi({ showButtonRow: false })} />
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
