import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, useState, type RefObject } from 'react'
import { loadAllTemplates, loadTemplates } from '../hooks/themes/applyTheme.ts'
import { renderThemeSlidePreview } from '../hooks/themes/templatePictures.ts'
import type { StoreSlide } from '../model/records.ts'
import type { Theme } from '../services/themes/themeRecords.ts'

function useWasSeen(element: RefObject<HTMLElement | null>): boolean {
  const [wasSeen, setSeen] = useState(false)
  useEffect(() => {
    const watch = new IntersectionObserver((entries) => entries.some((one) => one.isIntersecting) && setSeen(true))
    watch.observe(element.current!)
    return () => watch.disconnect()
  }, [element])
  return wasSeen
}

/** A theme has dozens of templates: those out of sight would be drawn before the ones that somebody waits for. */
export function TemplatePicture({ template, projectPath }: { template: StoreSlide; projectPath: string }) {
  const [url, setUrl] = useState<string | null>(null)
  const box = useRef<HTMLElement>(null)
  const wasSeen = useWasSeen(box)
  useEffect(() => {
    if (!wasSeen) return undefined
    let [made, isOver] = ['', false]
    const show = (picture: Blob | null) => {
      if (!picture || isOver) return
      made = URL.createObjectURL(picture)
      setUrl(made)
    }
    renderThemeSlidePreview(template, projectPath).then(show, () => {})
    return () => {
      isOver = true
      if (made) URL.revokeObjectURL(made)
    }
  }, [template, projectPath, wasSeen])
  return (
    <Box ref={box} sx={{ aspectRatio: '16 / 9', bgcolor: '#111', display: 'grid', placeItems: 'center' }}>
      {url ? (
        <Box
          component="img"
          src={url}
          alt=""
          draggable={false}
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
  /** What choosing it does, where its name doesn't say it. */
  label?: string
  testId?: string
}
/** A template slide that can be chosen. */
export const TemplateTile = ({ template, projectPath, isChosen, choose, label, testId }: TileProps) => (
  <ButtonBase
    data-testid={testId ?? `slide-tile-${template.id}`}
    aria-label={label}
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

/** The templates of a theme; null while they are read. Overlays and stage layouts restyle no slide, so only some lists want them. */
export function useTemplates(theme: Theme | null, { all = false } = {}): readonly StoreSlide[] | null {
  const [found, setFound] = useState<{ path: string; templates: readonly StoreSlide[] } | null>(null)
  const path = theme?.projectPath ?? ''
  useEffect(() => {
    let isOver = false
    const keep = (templates: readonly StoreSlide[]) => !isOver && setFound({ path, templates })
    const load = all ? loadAllTemplates : loadTemplates
    if (theme) load(theme).then(keep, () => keep([]))
    return () => {
      isOver = true
    }
  }, [theme, path, all])
  return found?.path === path ? found.templates : null
}
