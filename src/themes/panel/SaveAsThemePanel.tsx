import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { saveSlidesAsTheme, type TemplateChoice } from '../../hooks/themes/saveAsTheme.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useSlideStill } from '../../previews/useSlideStill.ts'
import { toastService } from '../../services/app/toastService.ts'
import { listDesignRoles } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import type { StoreSlide } from '../../model/records.ts'
import { useSlideGroups } from '../../services/projectFolder/library/useSlideGroups.ts'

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
      sx={{ display: 'flex', gap: 0.75, alignItems: 'center' }}
    >
      <Box ref={place} sx={{ width: 40, flexShrink: 0, aspectRatio: '16 / 9', bgcolor: '#000', borderRadius: 0.5 }}>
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
        sx={{ width: 112 }}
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

function GroupTemplateHint({ slide, showsName }: { slide: StoreSlide; showsName: boolean }) {
  const group = useSlideGroups().find(({ id }) => id === slide.groupId)
  if (!group) return null
  return (
    <Typography data-testid={`group-template-hint-${group.id}`} variant="caption" component="p" color="textSecondary">
      {showsName ? `Slide “${slide.name}” → ` : 'This will become the '}
      <b>{group.name}</b>
      {showsName ? ' template' : ' template for this theme.'}
    </Typography>
  )
}

/** Lists the open project among the themes: each of its slides lends its look to those of its role. */
export function SaveAsThemePanel({ slideIds, onClose }: { slideIds: readonly string[]; onClose: () => void }) {
  const [slides] = useState(() => useEditorStore.getState().slides.filter(({ id }) => slideIds.includes(id)))
  const [name, setName] = useState(() => {
    const { files, activeFileId } = useEditorStore.getState()
    return files.find(({ id }) => id === activeFileId)?.name ?? ''
  })
  const [choices, setChoices] = useState<readonly TemplateChoice[]>(() =>
    slides.map((slide) => ({ slideId: slide.id, name: slide.name || 'Untitled', role: slide.designRole ?? 'generic' })),
  )
  const [isBusy, setBusy] = useState(false)
  const save = async () => {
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
    <Box
      component="form"
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
      sx={{ px: 1.5, pb: 1.5, overflowY: 'auto' }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1 }}>
        <Button size="small" disabled={isBusy} onClick={onClose}>
          Back
        </Button>
        <Typography component="h3" sx={{ fontWeight: 600 }}>
          Save as Theme
        </Typography>
      </Box>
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
      {slides.map((slide) => (
        <GroupTemplateHint key={slide.id} slide={slide} showsName={slides.length > 1} />
      ))}
      <Button fullWidth type="submit" variant="outlined" disabled={!name.trim() || isBusy} sx={{ mt: 2 }}>
        {isBusy ? 'Saving…' : 'Save Theme'}
      </Button>
    </Box>
  )
}
