import Box from '@mui/material/Box'
import { useEffect, useState } from 'react'
import { drawVariant } from '../../hooks/themes/templatePictures.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { StoreSlide } from '../../model/records.ts'
import { withoutStyleLinks } from '../../services/themes/themeStyle.ts'

/** A colour that is being dragged would queue a picture for every step. */
const restMs = 150

/** Keeps the last picture until the next is drawn. */
export function StylePreview({ slide, projectPath }: { slide: StoreSlide; projectPath: string }) {
  const [url, setUrl] = useState('')
  useEffect(() => () => URL.revokeObjectURL(url), [url])
  useEffect(() => {
    let isOver = false
    const [, variant] = pickVariantEntry(slide, slide.primaryFormatId) ?? []
    const draw = async () => {
      const picture = variant && (await drawVariant(slide, withoutStyleLinks(variant), projectPath).catch(() => null))
      if (picture && !isOver) setUrl(URL.createObjectURL(picture))
    }
    const timer = setTimeout(draw, restMs)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [slide, projectPath])
  return (
    <Box sx={{ aspectRatio: '16 / 9', bgcolor: '#111', borderRadius: 1, overflow: 'hidden' }}>
      {url && <img src={url} alt={slide.name} style={{ width: '100%', height: '100%', objectFit: 'contain' }} />}
    </Box>
  )
}
