import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import { useState, type DragEvent, type ReactNode } from 'react'
import type { DraftMedia } from '../../services/brands/brandKitDraft.ts'

/** Logos are often white or black on nothing: both show on this. */
export const checkerboard = 'repeating-conic-gradient(#8a8a8a 0 25%, #767676 0 50%) 0 0 / 12px 12px'

export function Thumb({
  src,
  alt = '',
  heightPx,
  fit = 'contain',
}: {
  src: string | undefined
  alt?: string
  heightPx: number
  fit?: 'contain' | 'cover'
}) {
  return (
    <Box
      sx={{
        height: heightPx,
        display: 'grid',
        placeItems: 'center',
        borderRadius: 1,
        overflow: 'hidden',
        background: checkerboard,
      }}
    >
      {src ? (
        <Box component="img" {...{ src, alt }} sx={{ width: '100%', height: heightPx, objectFit: fit }} />
      ) : (
        <CircularProgress size={18} />
      )}
    </Box>
  )
}

export function DropArea({
  label,
  onFiles,
  children,
}: {
  label: string
  onFiles: (files: File[]) => void
  children: ReactNode
}) {
  const [isOver, setOver] = useState(false)
  const mark = (isNowOver: boolean) => (event: DragEvent) => {
    // Else the window would take it for a deck or a project to open.
    event.preventDefault()
    event.stopPropagation()
    setOver(isNowOver)
  }
  const drop = (event: DragEvent) => {
    mark(false)(event)
    onFiles([...event.dataTransfer.files])
  }
  const border = `1px ${isOver ? 'solid var(--accent-main)' : 'dashed var(--border-default)'}`
  return (
    <Box
      role="group"
      aria-label={label}
      onDragOver={mark(true)}
      onDragLeave={mark(false)}
      onDrop={drop}
      sx={{
        display: 'grid',
        gap: 1,
        alignContent: 'start',
        minWidth: 0,
        p: 1.5,
        border,
        borderRadius: 2,
        bgcolor: isOver ? 'action.hover' : undefined,
      }}
    >
      {children}
    </Box>
  )
}

export const tileGrid = {
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fill, minmax(104px, 1fr))',
  gap: 1,
  alignItems: 'start',
}
export const tileHeightPx = 76

export const RemovableTile = ({
  media,
  src,
  fit,
  onRemove,
  children,
}: {
  media: DraftMedia
  src: string | undefined
  fit?: 'cover'
  onRemove: () => void
  children?: ReactNode
}) => (
  <Box sx={{ position: 'relative', display: 'grid', gap: 0.5, gridTemplateColumns: 'minmax(0, 1fr)' }}>
    <Thumb src={src} heightPx={tileHeightPx} {...(fit && { fit })} />
    <IconButton
      aria-label={`Remove ${media.name}`}
      size="small"
      onClick={onRemove}
      sx={{ position: 'absolute', top: 2, right: 2, p: 0.25, color: '#fff', '&, &:hover': { bgcolor: '#000a' } }}
    >
      <Close sx={{ fontSize: 14 }} />
    </IconButton>
    {children}
  </Box>
)

export const AddTile = ({ label, isBusy, onClick }: { label: string; isBusy: boolean; onClick: () => void }) => (
  <Button
    color="inherit"
    variant="outlined"
    disabled={isBusy}
    onClick={onClick}
    sx={{ height: tileHeightPx, borderColor: 'var(--border-default)' }}
  >
    {isBusy ? 'Importing…' : label}
  </Button>
)
