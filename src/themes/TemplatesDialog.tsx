import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { loadTemplates } from '../hooks/themes/applyTheme.ts'
import { templatePicture } from '../hooks/themes/templatePictures.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreSlide } from '../services/projectFolder/model/records.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { takeTemplate } from './themeActions.ts'

function TemplatePicture({ template, projectPath }: { template: StoreSlide; projectPath: string }) {
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    let [made, isOver] = ['', false]
    const show = (picture: Blob | null) => {
      if (!picture || isOver) return
      made = URL.createObjectURL(picture)
      setUrl(made)
    }
    templatePicture(template, projectPath).then(show, () => {})
    return () => {
      isOver = true
      if (made) URL.revokeObjectURL(made)
    }
  }, [template, projectPath])
  return (
    <Box sx={{ aspectRatio: '16 / 9', bgcolor: '#111', display: 'grid', placeItems: 'center' }}>
      {url ? (
        <Box
          component="img"
          src={url}
          alt=""
          sx={{ display: 'block', width: '100%', height: '100%', objectFit: 'contain' }}
        />
      ) : (
        <CircularProgress size={20} aria-label={`Drawing ${template.name}`} />
      )}
    </Box>
  )
}

interface TileProps {
  template: StoreSlide
  projectPath: string
  isChosen: boolean
  choose: () => void
}
const TemplateTile = ({ template, projectPath, isChosen, choose }: TileProps) => (
  <ButtonBase
    data-testid={`slide-tile-${template.id}`}
    aria-pressed={isChosen}
    onClick={choose}
    sx={{
      display: 'block',
      textAlign: 'left',
      overflow: 'hidden',
      bgcolor: 'var(--bg-elevated)',
      border: `2px solid ${isChosen ? 'var(--accent-main)' : 'transparent'}`,
      borderRadius: 'var(--radius-lg)',
      '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
    }}
  >
    <TemplatePicture template={template} projectPath={projectPath} />
    <Typography noWrap sx={{ px: 1, py: 0.5 }}>
      {template.name || 'Untitled'}
    </Typography>
  </ButtonBase>
)

/** Null while they are read. */
function useTemplates(theme: Theme | null): readonly StoreSlide[] | null {
  const [found, setFound] = useState<{ path: string; templates: readonly StoreSlide[] } | null>(null)
  const path = theme?.projectPath ?? ''
  useEffect(() => {
    let isOver = false
    const keep = (templates: readonly StoreSlide[]) => !isOver && setFound({ path, templates })
    if (theme) loadTemplates(theme).then(keep, () => keep([]))
    return () => {
      isOver = true
    }
  }, [theme, path])
  return found?.path === path ? found.templates : null
}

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
    <Dialog
      open
      onClose={() => !isBusy && onClose()}
      maxWidth="md"
      fullWidth
      aria-labelledby="templates-title"
      slotProps={{ paper: { sx: { height: 'min(620px, calc(100vh - 64px))' } } }}
    >
      <DialogTitle id="templates-title" sx={{ display: 'flex', alignItems: 'center', gap: 2 }}>
        <Box sx={{ flex: 1 }}>Theme templates</Box>
        {theme && (
          <TextField
            select
            size="small"
            label="Theme"
            value={theme.id}
            onChange={(event) => setThemeId(event.target.value)}
            sx={{ width: 220 }}
          >
            {themes.map(({ id, name }) => (
              <MenuItem key={id} value={id}>
                {name}
              </MenuItem>
            ))}
          </TextField>
        )}
      </DialogTitle>
      <DialogContent>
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
      </DialogContent>
      <DialogActions>
        <Button color="inherit" disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isBusy || !template || !hasSlide} onClick={() => void act('current')}>
          Apply to This Slide
        </Button>
        <Button variant="contained" disabled={isBusy || !template} onClick={() => void act('new')}>
          Add as New Slide
        </Button>
      </DialogActions>
    </Dialog>
  )
}
