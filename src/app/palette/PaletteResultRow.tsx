import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import BoltOutlined from '@mui/icons-material/BoltOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import MusicNoteOutlined from '@mui/icons-material/MusicNoteOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import { useEffect, useRef, useState } from 'react'
import { OriginChip } from '../../services/projectFolder/library/OriginChip.tsx'
import { commandPalette, useCommandPalette } from '../../ui/palette/paletteState.ts'
import { PRESENTATION_DRAG_TYPE } from '../../ui/palette/presentationDrag.ts'
import type { Icon, PaletteContext, PaletteResult } from '../../ui/palette/types.ts'
import { mediaDragType } from '../../services/projectFolder/assets/placeableMedia.ts'

const icons: Record<PaletteResult['kind'], Icon> = {
  project: FolderOutlined,
  presentation: SlideshowOutlined,
  song: MusicNoteOutlined,
  document: ArticleOutlined,
  asset: ImageOutlined,
  icon: ImageOutlined,
  'stock-photo': ImageOutlined,
  scripture: MenuBookOutlined,
  command: BoltOutlined,
}
const nearPx = 200

/** Pictures of rows far below would keep the first ones waiting. */
function Thumbnail({ kind, url }: { kind: PaletteResult['kind']; url: string | undefined }) {
  const box = useRef<HTMLSpanElement>(null)
  const [isNear, setNear] = useState(false)
  const [isLoaded, setLoaded] = useState(false)
  const KindIcon = icons[kind]
  useEffect(() => {
    if (!url) return
    const observer = new IntersectionObserver(([entry]) => entry!.isIntersecting && setNear(true), {
      root: box.current!.closest('[cmdk-list]'),
      rootMargin: `${nearPx}px`,
    })
    observer.observe(box.current!)
    return () => observer.disconnect()
  }, [url])
  return (
    <Box
      ref={box}
      component="span"
      aria-hidden
      sx={{
        position: 'relative',
        flexShrink: 0,
        display: 'grid',
        placeItems: 'center',
        width: 40,
        height: 40,
        overflow: 'hidden',
        bgcolor: 'var(--bg-surface)',
        borderRadius: 'var(--radius-sm)',
        '& img': {
          position: 'absolute',
          inset: 0,
          width: '100%',
          height: '100%',
          objectFit: 'cover',
          p: kind === 'icon' ? 1 : 0,
          boxSizing: 'border-box',
        },
      }}
    >
      {!isLoaded && <KindIcon sx={{ fontSize: 20, color: 'text.secondary' }} />}
      {url && isNear && <img src={url} alt="" draggable={false} hidden={!isLoaded} onLoad={() => setLoaded(true)} />}
    </Box>
  )
}

export const PaletteResultRow = ({ result, context }: { result: PaletteResult; context: PaletteContext }) => {
  const { title, subtitle, kind, thumbnailUrl, presentation, media, origin, sharedLabel, available } = result
  const [primary] = result.actions(context)
  return (
    <Box
      // Only a playlist takes a presentation.
      draggable={Boolean(media ?? (presentation && context.addToCurrentPlaylist))}
      onDragStart={({ dataTransfer }) => {
        dataTransfer.effectAllowed = 'copy'
        dataTransfer.setData(media ? mediaDragType : PRESENTATION_DRAG_TYPE, JSON.stringify(media ?? presentation))
        useCommandPalette.setState({ isDragging: true })
      }}
      onDragEnd={({ dataTransfer }) => {
        if (dataTransfer.dropEffect === 'none') useCommandPalette.setState({ isDragging: false })
        else commandPalette.close()
      }}
      sx={{ display: 'flex', alignItems: 'center', gap: 1.5, width: '100%', minWidth: 0 }}
    >
      {kind === 'command' ? (
        <BoltOutlined aria-hidden sx={{ width: 40, fontSize: 18, color: 'text.disabled' }} />
      ) : (
        <Thumbnail kind={kind} url={thumbnailUrl} />
      )}
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>{title}</Box>
        {(subtitle || origin === 'shared') && (
          <Box sx={{ display: 'flex', gap: 1, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>
            {subtitle}
            <OriginChip
              dense
              {...{ origin }}
              {...(sharedLabel && { sharedLabel })}
              {...(available === false && { available })}
            />
          </Box>
        )}
      </Box>
      <Box component="span" sx={{ flexShrink: 0, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>
        {primary?.label}
      </Box>
    </Box>
  )
}
