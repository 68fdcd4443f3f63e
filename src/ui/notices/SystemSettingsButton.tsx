import Button from '@mui/material/Button'
import type { DesktopApi } from '../../../bridge/contract.ts'

type Pane = Parameters<DesktopApi['permissions']['openSettings']>[0]

/** Leads to the switch of a permission that was denied. Only macOS has such settings. */
export function SystemSettingsButton({ pane }: { pane: Pane }) {
  const permissions = globalThis.desktopAPI?.permissions
  if (permissions?.platform !== 'darwin') return null
  return (
    <Button size="small" variant="outlined" onClick={() => void permissions.openSettings(pane)}>
      Open System Settings
    </Button>
  )
}
