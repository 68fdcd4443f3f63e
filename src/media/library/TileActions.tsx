import Add from '@mui/icons-material/Add'
import Check from '@mui/icons-material/Check'
import Download from '@mui/icons-material/Download'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Typography from '@mui/material/Typography'
import { useState, type MouseEvent } from 'react'

export interface TileRendition {
  format: string
  label: string
  sizeLabel: string
  local: boolean
}
export interface TileActionsProps {
  isVideo?: boolean
  onAdd?: (event: MouseEvent) => void
  renditions?: readonly TileRendition[]
  onDownloadRendition?: (format: string) => void
  /** 0 to 1, while a download runs. */
  downloadProgress?: number
}

const look = { p: 0.25, color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.7)', '&:hover': { bgcolor: 'var(--accent-main)' } }

export const ProgressRing = ({ share }: { share: number }) => (
  <CircularProgress
    size={22}
    thickness={6}
    variant={share > 0 ? 'determinate' : 'indeterminate'}
    value={Math.round(share * 100)}
    aria-label="Downloading"
    sx={{ flexShrink: 0 }}
  />
)

/** In the corner of a tile, while the pointer or the keyboard is there. */
export function TileActions(props: TileActionsProps) {
  const { isVideo, onAdd, renditions = [], onDownloadRendition, downloadProgress } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const isDownloading = downloadProgress !== undefined
  const addLabel = isVideo ? 'Add clip to canvas' : 'Add to canvas'
  const download = (format: string) => {
    setAnchor(null)
    onDownloadRendition?.(format)
  }
  return (
    <Box
      data-on-hover={anchor || isDownloading ? undefined : ''}
      sx={{ position: 'absolute', right: 4, bottom: 4, display: 'flex', gap: 0.5 }}
    >
      {isDownloading && <ProgressRing share={downloadProgress} />}
      {!isDownloading && renditions.some(({ local }) => !local) && (
        <IconButton
          aria-label="Download clip"
          title="Download clip"
          onClick={(event) => setAnchor(event.currentTarget)}
          sx={look}
        >
          <Download sx={{ fontSize: 18 }} />
        </IconButton>
      )}
      {onAdd && (
        <IconButton aria-label={addLabel} title={`${addLabel}; with Alt as its background`} onClick={onAdd} sx={look}>
          <Add sx={{ fontSize: 18 }} />
        </IconButton>
      )}
      {anchor && (
        <Menu open anchorEl={anchor} onClose={() => setAnchor(null)}>
          {renditions.map(({ format, label, sizeLabel, local }) => (
            <MenuItem key={format} disabled={local} onClick={() => download(format)} sx={{ gap: 1 }}>
              <Box sx={{ flex: 1, mr: 2 }}>{label}</Box>
              {local && <Check sx={{ fontSize: 16 }} />}
              <Typography variant="caption" color="text.secondary">
                {local ? 'Downloaded' : sizeLabel}
              </Typography>
            </MenuItem>
          ))}
        </Menu>
      )}
    </Box>
  )
}
