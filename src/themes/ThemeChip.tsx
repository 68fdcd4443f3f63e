import ChevronRight from '@mui/icons-material/ChevronRight'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type MouseEvent } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { releasePicture, resolveThemeCoverUrl } from './useThemeCoverUrls.ts'

interface Props {
  /** A theme's id or a project's folder. */
  themeId: string | null | undefined
  label?: string
  /** The cover alone. */
  isCompact?: boolean
  isHighlighted?: boolean
  onClick: (event: MouseEvent<HTMLElement>) => void
}

function Cover({ theme }: { theme: Theme | null }) {
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    if (!theme) return undefined
    let isWanted = true
    const cover = resolveThemeCoverUrl(theme).catch(() => null)
    void cover.then((found) => isWanted && setUrl(found))
    return () => {
      isWanted = false
      setUrl(null)
      void cover.then((found) => found && releasePicture(found))
    }
  }, [theme])
  const box = { width: 30, height: 30, flexShrink: 0, borderRadius: 'var(--radius-sm)' }
  if (url) return <Box component="img" src={url} alt="" sx={{ ...box, objectFit: 'cover' }} />
  return <PaletteOutlined sx={{ ...box, p: 0.75, color: 'text.secondary' }} />
}

/** The theme that something is shown in, as a button. */
export function ThemeChip({ themeId, label = 'Theme', isCompact = false, isHighlighted = false, onClick }: Props) {
  const theme = useEditorStore((state) => state.getThemeById(themeId ?? null))
  const name = theme?.name ?? (themeId?.includes('/') ? lastSegment(themeId) : 'No theme')
  return (
    <Tooltip title={isCompact ? `${label}: ${name}` : ''}>
      <ButtonBase
        aria-label={`${label}: ${name}`}
        onClick={onClick}
        sx={{
          gap: 1,
          p: isCompact ? '1px' : 0.75,
          textAlign: 'left',
          bgcolor: 'var(--bg-elevated)',
          border: `1px solid var(${isHighlighted ? '--accent-main' : '--border-default'})`,
          borderRadius: 'var(--radius-md)',
          '&:hover': { bgcolor: 'var(--bg-surface)' },
          '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
        }}
      >
        <Cover theme={theme} />
        {!isCompact && (
          <>
            <Box sx={{ flex: 1, minWidth: 0 }}>
              <Typography variant="overline" component="div" color="textSecondary" sx={{ lineHeight: 1.2 }}>
                {label}
              </Typography>
              <Typography noWrap>{name}</Typography>
            </Box>
            <ChevronRight fontSize="small" color="disabled" />
          </>
        )}
      </ButtonBase>
    </Tooltip>
  )
}
