import ImageOutlined from '@mui/icons-material/ImageOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useState, type DragEvent, type KeyboardEvent, type MouseEvent } from 'react'
import { mediaDragType, slideRefDragType } from '../../services/projectFolder/assets/placeableMedia.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { formatLength } from '../../services/app/amountTexts.ts'
import { cover, focusRing, Mark, Picture } from '../parts.tsx'
import { useAnswerWhenSeen } from '../useAnswer.ts'
import { TileActions, type TileActionsProps } from './TileActions.tsx'

export interface MediaTileProps extends TileActionsProps {
  label: string
  dragRef?: MediaDragItem
  slideRef?: TemplateRef
  thumbnailUrl?: string | null
  /** For a picture that has to be made first: asked once the tile can be seen. */
  loadThumbnail?: () => Promise<string | null>
  isVideo?: boolean
  hoverPreviewSources?: readonly { src: string; type?: string }[]
  badge?: string
  timestamp?: string
  aspectRatio?: string
  durationMs?: number
  onClick?: () => void
  onDoubleClick?: () => void
  onContextMenu?: (event: MouseEvent<HTMLElement>) => void
}

function startDrag({ dataTransfer }: DragEvent, { dragRef, slideRef, label }: MediaTileProps): void {
  if (dragRef) dataTransfer.setData(mediaDragType, JSON.stringify(dragRef))
  if (slideRef) dataTransfer.setData(slideRefDragType, JSON.stringify(slideRef))
  dataTransfer.setData('text/plain', label)
  dataTransfer.effectAllowed = 'copy'
}

const frame = {
  position: 'relative',
  overflow: 'hidden',
  bgcolor: 'var(--bg-dark)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover': { borderColor: 'var(--accent-main)' },
  '&:not(:hover, :has(:focus-visible)) [data-on-hover]': { opacity: 0 },
}

function Marks({ badge, timestamp, isVideo, durationMs = 0 }: MediaTileProps) {
  return (
    <>
      {badge && (
        <Mark sx={{ top: 4, left: 4, fontSize: 10 }}>
          {badge === 'downloading' && <CircularProgress size={9} color="inherit" />}
          {[badge.toUpperCase(), timestamp].filter(Boolean).join(' · ')}
        </Mark>
      )}
      {isVideo && <Mark sx={{ bottom: 4, left: 4 }}>▶ {durationMs > 0 && formatLength(durationMs / 1000)}</Mark>}
    </>
  )
}

/** A picture, a clip or a slide in a list: to be clicked, or dragged onto the canvas. */
export function MediaTile(props: MediaTileProps) {
  const { label, isVideo, hoverPreviewSources = [], aspectRatio = '1', onClick, onContextMenu } = props
  const [isOver, setOver] = useState(false)
  const [made, place] = useAnswerWhenSeen(props.loadThumbnail)
  const isDraggable = Boolean(props.dragRef ?? props.slideRef)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    event.stopPropagation()
    onClick?.()
  }
  return (
    <Box ref={place} sx={{ minWidth: 0 }}>
      <Box
        onPointerEnter={() => setOver(true)}
        onPointerLeave={() => setOver(false)}
        onContextMenu={(event) => {
          event.preventDefault()
          onContextMenu?.(event)
        }}
        sx={{ ...frame, aspectRatio }}
      >
        <Picture url={props.thumbnailUrl ?? made} instead={isVideo ? <MovieOutlined /> : <ImageOutlined />} />
        {isOver && hoverPreviewSources.length > 0 && (
          <video autoPlay muted loop playsInline preload="metadata" style={cover}>
            {hoverPreviewSources.map(({ src, type }) => (
              <source key={src} src={src} type={type} />
            ))}
          </video>
        )}
        <Box
          role="button"
          tabIndex={0}
          aria-label={label}
          title={label}
          draggable={isDraggable}
          onDragStart={(event) => {
            event.dataTransfer.setDragImage(event.currentTarget.parentElement!, 24, 24)
            startDrag(event, props)
          }}
          // The second click of a double click would place it twice.
          onClick={({ detail }) => detail < 2 && onClick?.()}
          onDoubleClick={props.onDoubleClick}
          onKeyDown={onKeyDown}
          sx={{ ...cover, ...focusRing, cursor: isDraggable ? 'grab' : 'pointer' }}
        />
        <Marks {...props} />
        <TileActions {...props} />
      </Box>
      <Typography aria-hidden noWrap variant="caption" component="p" color="text.secondary" sx={{ mt: 0.25 }}>
        {label}
      </Typography>
    </Box>
  )
}
