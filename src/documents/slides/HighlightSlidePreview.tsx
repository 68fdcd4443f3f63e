import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Dialog from '@mui/material/Dialog'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import DOMPurify from 'dompurify'
import { useEffect, useState } from 'react'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { plainTextStyle } from '../../hooks/documents/highlightLayouts.ts'

export interface PreviewSlide {
  type: string
  html: string
  name: string
}
const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }
const edge = { position: 'absolute', color: '#ffffff' }

function Stage({ slide }: { slide: PreviewSlide }) {
  const { fontSize, fontWeight, align } = plainTextStyle(slide.type)
  return (
    <Box
      sx={{
        position: 'relative',
        display: 'grid',
        placeItems: 'center',
        width: 'min(90vw, 1600px, 150vh)',
        aspectRatio: '16 / 9',
        overflow: 'hidden',
        containerType: 'size',
        bgcolor: '#161616',
      }}
    >
      <Typography variant="caption" sx={{ position: 'absolute', top: 12, left: 16, opacity: 0.5 }}>
        {slide.name}
      </Typography>
      <Box
        dangerouslySetInnerHTML={{ __html: DOMPurify.sanitize(slide.html) }}
        sx={{
          maxWidth: '80%',
          font: `${fontWeight} ${fontSize / 19.2}cqw/1.4 Inter, sans-serif`,
          textAlign: align,
          whiteSpace: 'pre-wrap',
          overflowWrap: 'anywhere',
        }}
      />
    </Box>
  )
}

/** The highlights one after the other, as plain words, without making a slide. */
export function HighlightSlidePreview({
  slides,
  initialIndex = 0,
  onClose,
}: {
  slides: PreviewSlide[]
  initialIndex?: number
  onClose: () => void
}) {
  const count = slides.length
  const [index, setIndex] = useState(Math.max(0, Math.min(initialIndex, count - 1)))
  const go = (step: number) => setIndex((index + step + count) % count)
  useEffect(() =>
    onKeys('overlay', ({ key }) => {
      if (key === 'Escape') onClose()
      else if (steps[key]) go(steps[key])
      return key === 'Escape' || key in steps
    }),
  )
  if (!count) return null
  return (
    <Dialog
      open
      fullScreen
      aria-label="Preview of the highlights"
      slotProps={{
        paper: {
          sx: {
            alignItems: 'center',
            justifyContent: 'center',
            gap: 1,
            border: 0,
            borderRadius: 0,
            background: '#000000',
            color: '#ffffff',
          },
        },
      }}
    >
      <Stage slide={slides[index]!} />
      {count > 1 && <Typography>{`${index + 1} / ${count}`}</Typography>}
      <Typography variant="caption" sx={{ opacity: 0.6, whiteSpace: 'pre' }}>
        {`ESC to close${count > 1 ? '  ·  ← → to navigate' : ''}`}
      </Typography>
      <IconButton aria-label="Close" onClick={onClose} sx={{ ...edge, top: 8, right: 8 }}>
        <Close />
      </IconButton>
      {count > 1 && (
        <>
          <IconButton aria-label="Previous slide" onClick={() => go(-1)} sx={{ ...edge, left: 4 }}>
            <ChevronLeft />
          </IconButton>
          <IconButton aria-label="Next slide" onClick={() => go(1)} sx={{ ...edge, right: 4 }}>
            <ChevronRight />
          </IconButton>
        </>
      )}
    </Dialog>
  )
}
