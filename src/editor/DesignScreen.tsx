import Box from '@mui/material/Box'
import { SlidesPanel } from './slides/index.ts'
import { Stage } from './stage/Stage.tsx'

/** Where slides are made: the canvas, with its panels above it. */
export const DesignScreen = () => (
  <Box sx={{ position: 'relative', height: '100%', overflow: 'hidden' }}>
    <Stage />
    <SlidesPanel />
  </Box>
)
