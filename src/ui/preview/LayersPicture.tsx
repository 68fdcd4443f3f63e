import Box from '@mui/material/Box'
import { useEffect, useState, type ReactNode } from 'react'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'

interface Props {
  layers: Layer[]
  canvasSize: Size
  backgroundColor?: string | undefined
  alt: string
  /** Of its box; the canvas's own when left out. */
  ratio?: string
  /** Until the picture is there, and when none comes. */
  children: ReactNode
}
/** A picture of layers that are no slide of the open file. It is as wide as its parent. */
export function LayersPicture({ layers, canvasSize: { width, height }, backgroundColor, alt, ratio, children }: Props) {
  const [drawn, setDrawn] = useState<{ of: readonly Layer[]; url: string | null }>()
  useEffect(() => {
    let isWanted = true
    const variant = { layers, canvasSize: { width, height }, backgroundColor }
    void renderPreviewWithTimeout(variant, { sizePx: 440, isWanted: () => isWanted }).then(
      (url) => isWanted && setDrawn({ of: layers, url }),
    )
    return () => void (isWanted = false)
  }, [layers, width, height, backgroundColor])
  const url = drawn?.of === layers && drawn.url
  const look = {
    position: 'relative',
    display: 'grid',
    placeItems: 'center',
    overflow: 'hidden',
    borderRadius: 'var(--radius-md)',
  }
  return (
    <Box
      sx={{
        ...look,
        aspectRatio: ratio ?? `${width} / ${height}`,
        bgcolor: '#101010',
        color: 'text.secondary',
        fontSize: 12,
      }}
    >
      {url ? (
        <img
          src={url}
          alt={alt}
          style={{ position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' }}
        />
      ) : (
        children
      )}
    </Box>
  )
}
