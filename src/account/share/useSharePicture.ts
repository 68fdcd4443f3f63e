import { useEffect, useState } from 'react'
import { renderSlideToBlob } from '../../exports/index.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'

/** Width over height; the slide's own where there is none. */
export const shareFormats = [
  { id: 'original', label: 'Whole slide' },
  { id: 'square', label: 'Square (1:1)', ratio: 1 },
  { id: 'portrait', label: 'Portrait (4:5)', ratio: 4 / 5 },
  { id: 'story', label: 'Story (9:16)', ratio: 9 / 16 },
  { id: 'landscape', label: 'Landscape (1.91:1)', ratio: 1.91 },
]
export const shareQualities = [
  { id: 'normal', label: 'Normal', scale: 1 },
  { id: 'medium', label: 'Medium', scale: 1.5 },
  { id: 'high', label: 'High', scale: 2 },
]

async function cropToRatio(picture: Blob, ratio: number): Promise<Blob> {
  const whole = await createImageBitmap(picture)
  const width = Math.round(Math.min(whole.width, whole.height * ratio))
  const canvas = new OffscreenCanvas(width, Math.round(width / ratio))
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('Could not create preview canvas')
  pen.drawImage(whole, Math.round((canvas.width - whole.width) / 2), Math.round((canvas.height - whole.height) / 2))
  whole.close()
  return canvas.convertToBlob({ type: 'image/png' })
}

async function drawSlide(formatId: string, qualityId: string): Promise<Blob> {
  const state = useEditorStore.getState()
  const { layers, backgroundColor, backgroundEnabled, backgroundUrl, activeLanguageCode: languageCode } = state
  const { width, height } = getActiveCanvasSize(state)
  const picture = await renderSlideToBlob(layers, width, height, {
    imageFormat: 'png',
    quality: 100,
    scale: shareQualities.find(({ id }) => id === qualityId)?.scale ?? 1,
    languageCode,
    backgroundColor,
    backgroundEnabled,
    ...(backgroundUrl && { backgroundUrl }),
  })
  const ratio = shareFormats.find(({ id }) => id === formatId)?.ratio
  return ratio ? cropToRatio(picture, ratio) : picture
}

interface SharePicture {
  blob?: Blob
  url?: string
  error?: string
}
/** The slide on the canvas, cut from its middle. Empty while it is drawn. */
export function useSharePicture(formatId: string, qualityId: string): SharePicture {
  const [picture, setPicture] = useState<SharePicture>({})
  useEffect(() => {
    const replaced = new AbortController()
    const show = (blob: Blob) => {
      if (replaced.signal.aborted) return
      const url = URL.createObjectURL(blob)
      replaced.signal.addEventListener('abort', () => URL.revokeObjectURL(url))
      setPicture({ blob, url })
    }
    drawSlide(formatId, qualityId).then(show, (error: unknown) => {
      console.error('Preview generation failed:', error)
      if (!replaced.signal.aborted) setPicture({ error: errorText(error, 'Failed to generate preview') })
    })
    return () => {
      replaced.abort()
      setPicture({})
    }
  }, [formatId, qualityId])
  return picture
}
