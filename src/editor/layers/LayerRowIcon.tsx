import BlurOn from '@mui/icons-material/BlurOn'
import CropFree from '@mui/icons-material/CropFree'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import GestureOutlined from '@mui/icons-material/GestureOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import InterestsOutlined from '@mui/icons-material/InterestsOutlined'
import InputOutlined from '@mui/icons-material/InputOutlined'
import PolylineOutlined from '@mui/icons-material/PolylineOutlined'
import SmartButton from '@mui/icons-material/SmartButton'
import TextFields from '@mui/icons-material/TextFields'
import Box from '@mui/material/Box'
import type { ReactNode } from 'react'
import { resolveColorRef } from '../../fills/resolveValue.ts'
import type { Layer, LayerType } from '../../layers/layer.ts'
import { rampCss, resolveStops } from '../../ui/colors/gradientStops.ts'
import { useFillSwatchContext } from '../../ui/colors/useBoundColor.ts'
import { MediaThumbnail } from '../inspector/fills/mediaOfFill.tsx'
import { fillsOf, getLayerColor, getLayerColorRef } from '../properties/layerPaint.ts'

const icons: Record<LayerType, typeof TextFields> = {
  text: TextFields,
  shape: InterestsOutlined,
  vector: PolylineOutlined,
  group: FolderOutlined,
  frame: CropFree,
  image: ImageOutlined,
  input: InputOutlined,
  drawing: GestureOutlined,
  adjustment: BlurOn,
}

const tile = { width: 14, height: 14, mx: '2px', flexShrink: 0, borderRadius: '3px', border: '1px solid #8888' }

function PaintIcon({ layer, children }: { layer: Layer; children: ReactNode }) {
  const context = useFillSwatchContext()
  const shown = fillsOf(layer).filter(({ visible }) => visible)
  const picture = shown.findLast(({ type }) => type === 'image' || type === 'video')
  const media = picture ? (picture.type === 'image' ? picture.image : picture.video) : layer.image
  if (media) {
    const icon = <ImageOutlined sx={{ fontSize: 18 }} />
    return media.source ? (
      icon
    ) : (
      <MediaThumbnail media={media} isClip={picture?.type === 'video'} sx={tile}>
        {icon}
      </MediaThumbnail>
    )
  }
  const stops = shown.findLast(({ type }) => type === 'gradient')?.gradient?.colorStops
  const color = getLayerColor(layer)
  const paint = stops
    ? rampCss(resolveStops(stops, context))
    : color && resolveColorRef(getLayerColorRef(layer), color, context)
  return paint && paint !== 'transparent' ? <Box aria-hidden sx={tile} style={{ background: paint }} /> : children
}

/** What kind of layer it is; of shapes and pictures their paint, which tells them apart. */
export function LayerRowIcon({ layer }: { layer: Layer }) {
  const Icon = layer.action && layer.type !== 'input' ? SmartButton : (icons[layer.type] ?? CropFree)
  const icon = <Icon aria-hidden sx={{ fontSize: 18 }} />
  const isPainted = !layer.action && ['shape', 'vector', 'image'].includes(layer.type)
  return isPainted ? <PaintIcon layer={layer}>{icon}</PaintIcon> : icon
}
