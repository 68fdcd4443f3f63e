import CircularProgress from '@mui/material/CircularProgress'
import Divider from '@mui/material/Divider'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import ListSubheader from '@mui/material/ListSubheader'
import { useEffect, useState } from 'react'
import { loadTemplates } from '../hooks/themes/applyTheme.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreSlide } from '../model/records.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { QuietButton } from '../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { told } from './themeActions.ts'

interface TemplateRows {
  theme: Theme
  templates: readonly StoreSlide[]
}

export async function loadTemplateRows(theme: Theme): Promise<TemplateRows> {
  const templates = await loadTemplates(theme).catch((error: unknown) => {
    console.warn('[UseTemplateDialog] failed to load slides for theme', theme.name, error)
    return []
  })
  return { theme, templates }
}

/** One of the global theme's templates for a slide, or the first of another theme. */
export function UseTemplateDialog({ slideId, onClose }: { slideId: string; onClose: () => void }) {
  const themes = useEditorStore((state) => state.themes)
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const [rows, setRows] = useState<TemplateRows[] | null>(null)
  useEffect(() => {
    void Promise.all(themes.map(loadTemplateRows)).then((all) =>
      setRows(all.filter(({ templates }) => templates.length)),
    )
  }, [themes])
  const entry = (theme: Theme, { id }: StoreSlide, primary: string, secondary?: string) => {
    const pick = () => {
      const state = useEditorStore.getState()
      state.setSlideTemplate(slideId, { projectId: theme.projectPath, fileId: '', slideId: id })
      told('The template could not be used.', () => state.applyTemplateToSlide(slideId, theme.id, id)).catch(() => {})
      onClose()
    }
    return (
      <ListItemButton key={`${theme.id} ${id}`} onClick={pick}>
        <ListItemText primary={primary} secondary={secondary} />
      </ListItemButton>
    )
  }
  const own = rows?.find(({ theme }) => theme.id === activeThemeId)
  return (
    <DialogFrame
      title="Use template"
      isBare
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Cancel</QuietButton>}
    >
      {!rows && <CircularProgress aria-label="Loading" size={24} sx={{ m: 'auto' }} />}
      <List dense sx={{ overflowY: 'auto', px: 1 }}>
        {own && <ListSubheader disableSticky>{`From active theme: ${own.theme.name}`}</ListSubheader>}
        {own?.templates.map((template, at) =>
          entry(own.theme, template, template.name || `Template ${at + 1}`, template.id.slice(0, 8)),
        )}
        {own && <Divider />}
        {rows && <ListSubheader disableSticky>Other themes</ListSubheader>}
        {rows
          ?.filter((row) => row !== own)
          .map(({ theme, templates }) =>
            entry(theme, templates[0]!, theme.name, `${templates.length} templates — uses first`),
          )}
      </List>
    </DialogFrame>
  )
}
