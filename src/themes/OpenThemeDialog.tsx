import { ChangeRoleDialog } from './ChangeRoleDialog.tsx'
import { CreateThemeDialog } from './CreateThemeDialog.tsx'
import { ThemeStyleModal } from './style/ThemeStyleModal.tsx'
import { SwitchThemeDialog } from './SwitchThemeDialog.tsx'
import { TemplatesDialog } from './TemplatesDialog.tsx'
import { createTheme } from './themeActions.ts'
import { themeDialogs, type ThemeDialog } from './themeDialogs.ts'
import { UseTemplateDialog } from './UseTemplateDialog.tsx'

const { close } = themeDialogs
export function OpenThemeDialog({ dialog }: { dialog: ThemeDialog }) {
  if (dialog.kind === 'new') return <CreateThemeDialog onClose={close} onSubmit={createTheme} />
  if (dialog.kind === 'style') return <ThemeStyleModal themeId={dialog.themeId} onClose={close} />
  if (dialog.kind === 'use-template') return <UseTemplateDialog slideId={dialog.slideId} onClose={close} />
  if (dialog.kind === 'templates') return <TemplatesDialog onClose={close} />
  if (dialog.kind === 'role') return <ChangeRoleDialog slideId={dialog.slideId} onClose={close} />
  return <SwitchThemeDialog fileId={dialog.fileId} onClose={close} />
}
