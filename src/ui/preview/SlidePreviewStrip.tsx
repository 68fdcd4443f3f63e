import Box from '@mui/material/Box'
import { useEffect, useState } from 'react'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'

interface Props {
  slides: readonly StoreSlide[]
  /** For slides of a theme: where their pictures and swatches lie. */
  themeProjectPath?: string
  maxTiles?: number
}
const settleMs = 120

/** A few of the slides side by side, each of another role where they have several. */
export function SlidePreviewStrip({ slides, themeProjectPath: lender, maxTiles = 3 }: Props) {
  const [pictures, setPictures] = useState<string[]>([])
  useEffect(() => {
    let isWanted = true
    const firstOfRole = slides.filter(
      (slide) => slides.find(({ designRole }) => designRole === slide.designRole) === slide,
    )
    const draw = async () => {
      const drawn: string[] = []
      for (const slide of [...new Set([...firstOfRole, ...slides])].slice(0, maxTiles)) {
        const variant = slide.variants[getPrimaryKey(slide)] ?? Object.values(slide.variants)[0]
        const picture =
          variant && (await renderPreviewWithTimeout(variant, { sizePx: 320, lender, isWanted: () => isWanted }))
        if (picture) drawn.push(picture)
      }
      if (isWanted) setPictures(drawn)
    }
    const timer = setTimeout(() => void draw(), settleMs)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [slides, lender, maxTiles])
  return (
    <Box sx={{ display: 'flex', gap: 0.5, '&:empty': { display: 'none' } }}>
      {pictures.map((src, at) => (
        <Box
          key={at}
          component="img"
          src={src}
          alt=""
          sx={{
            flex: 1,
            width: 0,
            minWidth: 80,
            maxWidth: 240,
            aspectRatio: '16 / 9',
            objectFit: 'contain',
            borderRadius: 1,
            bgcolor: '#000',
          }}
        />
      ))}
    </Box>
  )
}
