import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useCallback, useEffect } from 'react'
import { materializePresentationAssets } from '../../presenting/console/index.ts'
import { drawStill } from '../../previews/drawStill.ts'
import { enqueueThumbnailRender } from '../../previews/renderQueue.ts'
import { pickVariantEntry } from '../../services/projectFolder/model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../services/projectFolder/model/records.ts'
import { useAnswer } from '../useAnswer.ts'

async function drawSlide(file: HeskFile, stored: HeskSlide, projectPath: string): Promise<string | null> {
  try {
    const [slide] = (await materializePresentationAssets({ ...file, slides: [stored] }, projectPath)).slides
    const variant = slide && pickVariantEntry(slide)?.[1]
    if (!variant) return null
    return URL.createObjectURL(await enqueueThumbnailRender(() => drawStill(variant, 'tile', { projectPath, slide })))
  } catch (error) {
    console.warn('[itemContentSlide] failed to load first slide for', file.id, error)
    return null
  }
}

/** So that nobody has to trust a title alone. */
export function FirstSlide({ file, projectPath }: { file: HeskFile | undefined; projectPath: string }) {
  const slide = file?.slides.toSorted((a, b) => a.order - b.order)[0]
  const draw = useCallback(async () => file && slide && drawSlide(file, slide, projectPath), [file, slide, projectPath])
  const { value: url } = useAnswer(draw)
  useEffect(() => (url ? () => URL.revokeObjectURL(url) : undefined), [url])
  if (file && !slide) return null
  return (
    <Box component="figure" sx={{ m: 0 }}>
      <Box sx={{ aspectRatio: '16 / 9', overflow: 'hidden', bgcolor: '#000000', borderRadius: 'var(--radius-md)' }}>
        {url && <Box component="img" src={url} alt="First slide" sx={{ width: 1, height: 1, objectFit: 'contain' }} />}
      </Box>
      <Typography component="figcaption" variant="caption" color="textSecondary" noWrap sx={{ mt: 0.5, height: 18 }}>
        {slide?.name}
      </Typography>
    </Box>
  )
}
