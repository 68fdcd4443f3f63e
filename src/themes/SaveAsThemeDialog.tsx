import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { slidesOfActiveFile } from '../hooks/editorStore/slideWrites.ts'
import { saveSlidesAsTheme, type TemplateChoice } from '../hooks/themes/saveAsTheme.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useSlideStill } from '../previews/useSlideStill.ts'
import { toastService } from '../services/app/toastService.ts'
import { listDesignRoles } from '../services/projectFolder/library/roles/rolesRegistry.ts'
import type { StoreSlide } from '../services/projectFolder/model/records.ts'

interface RowProps {
  slide: StoreSlide
  choice: TemplateChoice
  change: (choice: TemplateChoice) => void
}
function SlideRoleRow({ slide, choice, change }: RowProps) {
  const address = { fileId: slide.fileId ?? '', slideId: slide.id, formatId: slide.primaryFormatId }
  const { url, place } = useSlideStill(address, slide)
  return (
    <Box
      component="li"
      data-testid={`slide-role-row-${slide.id}`}
      sx={{ display: 'flex', gap: 1.5, alignItems: 'center' }}
    >
      <Box ref={place} sx={{ width: 72, flexShrink: 0, aspectRatio: '16 / 9', bgcolor: '#000', borderRadius: 0.5 }}>
        {url && (
          <Box
            component="img"
            src={url}
            alt=""
            sx={{ display: 'block', width: '100%', height: '100%', objectFit: 'contain' }}
          />
        )}
      </Box>
      <TextField
        size="small"
        value={choice.name}
        onChange={(event) => change({ ...choice, name: event.target.value })}
        slotProps={{ htmlInput: { 'aria-label': `Name of ${slide.name || 'the slide'}` } }}
        sx={{ flex: 1 }}
      />
      <TextField
        select
        size="small"
        value={choice.role}
        onChange={(event) => change({ ...choice, role: event.target.value })}
        slotProps={{ select: { inputProps: { 'aria-label': `Role of ${slide.name || 'the slide'}` } } }}
        sx={{ width: 170 }}
      >
        {listDesignRoles().map(({ id, label }) => (
          <MenuItem key={id} value={id}>
            {label}
          </MenuItem>
        ))}
      </TextField>
    </Box>
  )
}

/** Lists the open project among the themes: each of its slides lends its look to those of its role. */
export function SaveAsThemeDialog({ onClose }: { onClose: () => void }) {
  const [slides] = useState(() => slidesOfActiveFile(useEditorStore.getState()))
  const [name, setName] = useState(() => {
    const { files, activeFileId } = useEditorStore.getState()
    return files.find(({ id }) => id === activeFileId)?.name ?? ''
  })
  const [choices, setChoices] = useState<readonly TemplateChoice[]>(() =>
    slides.map((slide) => ({ slideId: slide.id, name: slide.name || 'Untitled', role: slide.designRole ?? 'generic' })),
  )
  const [isBusy, setBusy] = useState(false)
  const save = async (event: SubmitEvent) => {
    event.preventDefault()
    if (!name.trim() || isBusy) return
    setBusy(true)
    try {
      await saveSlidesAsTheme(name.trim(), choices)
      toastService.success(`"${name.trim()}" is now one of your themes`)
      onClose()
    } catch (error) {
      console.error('[themes] save theme failed:', error)
      toastService.error(`Failed to save theme: ${error instanceof Error ? error.message : 'Unknown error'}`)
      setBusy(false)
    }
  }
  return (
    <Dialog open onClose={() => !isBusy && onClose()} maxWidth="sm" fullWidth aria-labelledby="save-theme-title">
      <Box component="form" onSubmit={(event) => void save(event as SubmitEvent)} sx={{ display: 'contents' }}>
        <DialogTitle id="save-theme-title">Save as Theme</DialogTitle>
        <DialogContent>
          <TextField
            autoFocus
            required
            fullWidth
            label="Theme Name"
            value={name}
            disabled={isBusy}
            onChange={(event) => setName(event.target.value)}
            helperText="Adds this project to your themes list — nothing is copied or moved."
            slotProps={{ htmlInput: { maxLength: 100 }, inputLabel: { shrink: true } }}
            sx={{ mt: 1 }}
          />
          <Typography component="h3" sx={{ mt: 2.5, mb: 1, fontWeight: 600 }}>
            Slides in this theme
          </Typography>
          {slides.length === 0 && <Typography color="text.secondary">No slides selected.</Typography>}
          <Box component="ul" sx={{ display: 'grid', gap: 1, m: 0, p: 0 }}>
            {slides.map((slide, at) => (
              <SlideRoleRow
                key={slide.id}
                slide={slide}
                choice={choices[at]!}
                change={(choice) => setChoices(choices.with(at, choice))}
              />
            ))}
          </Box>
        </DialogContent>
        <DialogActions>
          <Button color="inherit" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!name.trim() || isBusy}>
            {isBusy ? 'Saving…' : 'Save Theme'}
          </Button>
        </DialogActions>
      </Box>
    </Dialog>
  )
}
