import BlurOn from '@mui/icons-material/BlurOn'
import CropFree from '@mui/icons-material/CropFree'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import GestureOutlined from '@mui/icons-material/GestureOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import InterestsOutlined from '@mui/icons-material/InterestsOutlined'
import InputOutlined from '@mui/icons-material/InputOutlined'
import PolylineOutlined from '@mui/icons-material/PolylineOutlined'
import TextFields from '@mui/icons-material/TextFields'
import Box from '@mui/material/Box'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer, LayerType } from '../../layers/layer.ts'
import { getLayerColor } from '../properties/layerPaint.ts'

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

/** What kind of layer it is; of shapes their paint, which tells them apart. */
export function LayerIcon({ layer }: { layer: Layer }) {
  const Icon = icons[layer.type] ?? CropFree
  const isPainted = layer.type === 'shape' || layer.type === 'vector'
  const shown = isPainted ? getLayerFills(layer).filter(({ visible }) => visible !== false) : []
  if (shown.some(({ type }) => type === 'image' || type === 'video')) return <ImageOutlined sx={{ fontSize: 18 }} />
  const stops = shown.find(({ type }) => type === 'gradient')?.gradient?.colorStops ?? []
  const gradient = `linear-gradient(90deg, ${stops.map(({ color }) => color).join()})`
  if (stops.length > 1) return <Box aria-hidden sx={tile} style={{ background: gradient }} />
  const color = isPainted ? getLayerColor(layer) : null
  if (color && color !== 'transparent') return <Box aria-hidden sx={tile} style={{ background: color }} />
  return <Icon aria-hidden sx={{ fontSize: 18 }} />
}
