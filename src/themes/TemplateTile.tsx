import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { loadTemplates } from '../hooks/themes/applyTheme.ts'
import { templatePicture } from '../hooks/themes/templatePictures.ts'
import type { StoreSlide } from '../services/projectFolder/model/records.ts'
import type { Theme } from '../services/themes/themeRecords.ts'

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
/** A template slide that can be chosen. */
export const TemplateTile = ({ template, projectPath, isChosen, choose }: TileProps) => (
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

/** The templates of a theme; null while they are read. */
export function useTemplates(theme: Theme | null): readonly StoreSlide[] | null {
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
