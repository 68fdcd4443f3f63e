import CropFree from '@mui/icons-material/CropFree'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { LayersPicture } from '../../ui/preview/LayersPicture.tsx'
import type { SiteSection } from '../sitePage.ts'
import { variantOfDesign } from './useProjectDesigns.ts'

const choice = {
  p: 0.75,
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover, &.Mui-focusVisible': { borderColor: 'primary.main' },
}

function SiteSlidePicker({ slides, onPick }: { slides: readonly StoreSlide[]; onPick: (slide: StoreSlide) => void }) {
  if (!slides.length) return <Typography color="textSecondary">No other slides are available to pick.</Typography>
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(140px, 1fr))', gap: 1.5 }}>
      {slides.map((slide) => {
        const variant = variantOfDesign(slide)
        return (
          <ButtonBase
            key={`${slide.fileId} ${slide.id}`}
            aria-label={slide.name}
            onClick={() => onPick(slide)}
            sx={{ ...choice, display: 'block' }}
          >
            {variant && (
              <LayersPicture
                layers={variant.layers}
                canvasSize={variant.canvasSize}
                backgroundColor={variant.backgroundColor}
                ratio="16 / 9"
                alt=""
              >
                <ImageOutlined />
              </LayersPicture>
            )}
            <Typography noWrap variant="body2" sx={{ mt: 0.5 }}>
              {slide.name}
            </Typography>
          </ButtonBase>
        )
      })}
    </Box>
  )
}

function SiteFramePicker({ layers, onPick }: { layers: readonly Layer[]; onPick: (frame: Layer) => void }) {
  // Rows first: each of their cards is a frame too.
  const frames = layers
    .filter(({ type }) => type === 'frame')
    .sort((a, b) => Number(!a.frame?.repeater) - Number(!b.frame?.repeater))
  if (!frames.length) return <Typography color="textSecondary">No frames on this slide.</Typography>
  return (
    <Box sx={{ display: 'grid', gap: 1 }}>
      {frames.map((frame) => (
        <ButtonBase key={frame.id} onClick={() => onPick(frame)} sx={{ ...choice, justifyContent: 'start', gap: 1 }}>
          <CropFree fontSize="small" color="action" />
          {frame.name}
        </ButtonBase>
      ))}
    </Box>
  )
}

interface Props {
  kind: 'design' | 'repeater'
  slides: readonly StoreSlide[]
  onPick: (section: SiteSection) => void
  onClose: () => void
}
export function SectionPicker({ kind, slides, onPick, onClose }: Props) {
  const [picked, setPicked] = useState<StoreSlide>()
  const addressOf = ({ id: slideId, fileId = '' }: StoreSlide) => ({ fileId, slideId })
  const title = kind === 'design' ? 'Pick a design for the hero' : picked ? 'Pick the repeater frame' : 'Pick a design'
  return (
    <DialogFrame title={title} maxWidth="sm" onClose={onClose}>
      {picked ? (
        <SiteFramePicker
          layers={variantOfDesign(picked)?.layers ?? []}
          onPick={({ id: layerId }) => onPick({ kind: 'repeater', ref: { ...addressOf(picked), layerId } })}
        />
      ) : (
        <SiteSlidePicker
          slides={slides}
          onPick={(slide) => (kind === 'design' ? onPick({ kind, ref: addressOf(slide) }) : setPicked(slide))}
        />
      )}
    </DialogFrame>
  )
}
