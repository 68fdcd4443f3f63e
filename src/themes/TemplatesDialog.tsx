import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../ui/dialogs/buttons.tsx'
import { TemplateTile, useTemplates } from './TemplateTile.tsx'
import { takeTemplate } from './themeActions.ts'

/** The templates of a theme: each can begin a new slide, or lend its look to the one that is shown. */
export function TemplatesDialog({ onClose }: { onClose: () => void }) {
  const themes = useEditorStore((state) => state.themes).filter(({ missing }) => !missing)
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const hasSlide = useEditorStore((state) => state.activeSlideId !== null)
  const [themeId, setThemeId] = useState<string | null>(null)
  const [templateId, setTemplateId] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const theme = themes.find(({ id }) => id === (themeId ?? activeThemeId)) ?? themes[0] ?? null
  const templates = useTemplates(theme)
  const template = templates?.find(({ id }) => id === templateId) ?? templates?.[0]
  const act = async (use: 'new' | 'current') => {
    if (!theme || !template) return
    setBusy(true)
    const ref = {
      projectId: theme.projectPath,
      fileId: template.fileId ?? '',
      slideId: template.id,
      name: template.name,
    }
    if (await takeTemplate(ref, use)) onClose()
    else setBusy(false)
  }
  return (
    <DialogFrame
      title="Theme templates"
      beside={
        theme && (
          <TextField
            select
            size="small"
            value={theme.id}
            onChange={(event) => setThemeId(event.target.value)}
            slotProps={{ select: { inputProps: { 'aria-label': 'Theme' } } }}
            sx={{ width: 220 }}
          >
            {themes.map(({ id, name }) => (
              <MenuItem key={id} value={id}>
                {name}
              </MenuItem>
            ))}
          </TextField>
        )
      }
      isBusy={isBusy}
      onClose={onClose}
      maxWidth="md"
      paperSx={{ height: 'min(620px, calc(100vh - 64px))' }}
      actions={
        <>
          <QuietButton disabled={isBusy} onClick={onClose}>
            Cancel
          </QuietButton>
          <QuietButton disabled={isBusy || !template || !hasSlide} onClick={() => void act('current')}>
            Apply to This Slide
          </QuietButton>
          <MainButton disabled={isBusy || !template} onClick={() => void act('new')}>
            Add as New Slide
          </MainButton>
        </>
      }
    >
      {templates?.length === 0 && <Typography color="text.secondary">This theme has no templates yet.</Typography>}
      <Box sx={{ display: 'grid', gap: 1.5, gridTemplateColumns: 'repeat(auto-fill, minmax(180px, 1fr))' }}>
        {theme &&
          templates?.map((one) => (
            <TemplateTile
              key={one.id}
              template={one}
              projectPath={theme.projectPath}
              isChosen={one === template}
              choose={() => setTemplateId(one.id)}
            />
          ))}
      </Box>
    </DialogFrame>
  )
}
