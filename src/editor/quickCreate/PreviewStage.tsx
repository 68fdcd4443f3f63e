import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useState } from 'react'
import type { Size } from '../../layers/mask.ts'
import { tileMove } from '../../services/site/tileLook.ts'
import { LayeredTile } from '../../ui/preview/LayeredTile.tsx'
import type { LayeredPreview } from './layeredPreview.ts'

const frameLook = {
  position: 'relative',
  aspectRatio: '16 / 9',
  display: 'grid',
  placeItems: 'center',
  bgcolor: '#050506',
  border: 1,
  borderColor: 'divider',
  borderRadius: 1,
  overflow: 'hidden',
}
const pictureLook = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'contain' }

interface Props {
  tile: LayeredPreview | null
  formatId: string
  imageSrc: string | null
  /** Of the format. */
  size: Size
  /** The exact picture of this format isn't there yet. */
  isRendering: boolean
  isFaded: boolean
}
/** The exact picture; from a switch of the format until the next is drawn, the pieces on their way to their new places. */
export function PreviewStage({ tile, formatId, imageSrc, size, isRendering, isFaded }: Props) {
  const [frameWidth, setFrameWidth] = useState(0)
  const [drawnFormat, setDrawnFormat] = useState(formatId)
  if (!isRendering && drawnFormat !== formatId) setDrawnFormat(formatId)
  const width = Math.min(frameWidth, (frameWidth * 9 * size.width) / (16 * size.height))
  const showsTile = tile !== null && (drawnFormat !== formatId || !imageSrc)
  const measure = (element: HTMLElement | null) => {
    if (element && element.clientWidth !== frameWidth) setFrameWidth(element.clientWidth)
  }
  const opacity = isFaded ? 0.45 : 1
  return (
    <Box ref={measure} sx={frameLook}>
      {tile && (
        <Box style={{ width, opacity, transition: `width ${tileMove}`, visibility: showsTile ? 'visible' : 'hidden' }}>
          <LayeredTile bundle={tile.layers} formatId={formatId} srcResolver={tile.srcResolver} width={width} />
        </Box>
      )}
      {imageSrc && !showsTile && (
        <Box component="img" src={imageSrc} alt="Slide preview" sx={pictureLook} style={{ opacity }} />
      )}
      {!imageSrc &&
        !showsTile &&
        (isRendering ? <CircularProgress size={22} aria-label="Rendering…" /> : <ImageOutlined color="disabled" />)}
    </Box>
  )
}
