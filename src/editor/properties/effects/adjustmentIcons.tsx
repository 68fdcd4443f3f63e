import BarChart from '@mui/icons-material/BarChart'
import BlurCircular from '@mui/icons-material/BlurCircular'
import BlurLinear from '@mui/icons-material/BlurLinear'
import BlurOn from '@mui/icons-material/BlurOn'
import Contrast from '@mui/icons-material/Contrast'
import Details from '@mui/icons-material/Details'
import Gradient from '@mui/icons-material/Gradient'
import Grain from '@mui/icons-material/Grain'
import GridView from '@mui/icons-material/GridView'
import ShowChart from '@mui/icons-material/ShowChart'
import Tune from '@mui/icons-material/Tune'
import Vignette from '@mui/icons-material/Vignette'
import type { ReactNode } from 'react'
import type { AdjustmentId } from '../../../layers/adjustments.ts'

const sx = { fontSize: 16 }

export const adjustmentIcons: Record<AdjustmentId, ReactNode> = {
  colorAdjust: <Tune sx={sx} />,
  levels: <BarChart sx={sx} />,
  curves: <ShowChart sx={sx} />,
  threshold: <Contrast sx={sx} />,
  gradientMap: <Gradient sx={sx} />,
  gaussianBlur: <BlurOn sx={sx} />,
  motionBlur: <BlurLinear sx={sx} />,
  radialBlur: <BlurCircular sx={sx} />,
  sharpen: <Details sx={sx} />,
  noise: <Grain sx={sx} />,
  pixelate: <GridView sx={sx} />,
  vignette: <Vignette sx={sx} />,
}
