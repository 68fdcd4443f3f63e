import AutoAwesomeIcon from '@mui/icons-material/AutoAwesome'
import AutoFixHighIcon from '@mui/icons-material/AutoFixHigh'
import BackHandOutlined from '@mui/icons-material/BackHandOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import CropFree from '@mui/icons-material/CropFree'
import DrawOutlined from '@mui/icons-material/DrawOutlined'
import GestureOutlined from '@mui/icons-material/GestureOutlined'
import GradientOutlined from '@mui/icons-material/GradientOutlined'
import HealingOutlined from '@mui/icons-material/HealingOutlined'
import HighlightAlt from '@mui/icons-material/HighlightAlt'
import LassoIcon from '@mui/icons-material/AllOut'
import PanoramaFishEye from '@mui/icons-material/PanoramaFishEye'
import PolylineOutlined from '@mui/icons-material/PolylineOutlined'
import TextFields from '@mui/icons-material/TextFields'
import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { InteractModeToggle } from './InteractModeToggle.tsx'
import { ShapeButton } from './ShapeButton.tsx'
import { ToolGroup, type Tool } from './ToolGroup.tsx'

const text: Tool = { id: 'text', label: 'Text', hint: 'Drag a box on the slide and type', Icon: TextFields }
const drawing: readonly Tool[] = [
  { id: 'draw', label: 'Pencil', hint: 'Draw freely', Icon: GestureOutlined },
  {
    id: 'pen',
    label: 'Pen',
    hint: 'Set point after point, and drag for a curve. Enter ends the path.',
    Icon: DrawOutlined,
  },
]
const frame: Tool = { id: 'frame', label: 'Frame', hint: 'A box that holds other layers', Icon: CropFree }
const masking: readonly Tool[] = [
  {
    id: 'mask-eraser',
    label: 'Hide',
    hint: 'Paint away parts of a layer. Nothing of it is lost.',
    Icon: HealingOutlined,
  },
  { id: 'mask-brush', label: 'Reveal', hint: 'Paint back what was hidden', Icon: BrushOutlined },
  {
    id: 'mask-gradient',
    label: 'Fade',
    hint: 'Drag across the layer to fade it out — hold Shift to snap the angle',
    Icon: GradientOutlined,
  },
  { id: 'mask-wand', label: 'Wand', hint: 'Click an object in a picture to show or hide it', Icon: AutoFixHighIcon },
]
const marking: readonly Tool[] = [
  {
    id: 'select-rect',
    label: 'Area',
    hint: 'Mark a part of a picture to cut out, hide or copy. Shift adds, Alt takes away.',
    Icon: HighlightAlt,
  },
  { id: 'select-ellipse', label: 'Oval', hint: 'Mark an oval part of the slide', Icon: PanoramaFishEye },
  { id: 'select-lasso', label: 'Lasso', hint: 'Mark a part of the slide by drawing around it', Icon: LassoIcon },
  {
    id: 'select-polygon',
    label: 'Corners',
    hint: 'Mark a part of the slide corner by corner. Enter closes it.',
    Icon: PolylineOutlined,
  },
  { id: 'select-smart', label: 'Smart', hint: 'Paint over an object in a picture to mark it', Icon: AutoAwesomeIcon },
]
const hand: Tool = {
  id: 'pan',
  label: 'Hand',
  hint: 'Move the slide. Holding Space does the same.',
  Icon: BackHandOutlined,
}

export function ToolRail({ left }: { left: number }) {
  const isSelecting = useEditorStore((state) => state.activeTool === 'select')
  const isDisabled = useEditorStore((state) => state.activeSlideId === null)
  return (
    <Box
      role="toolbar"
      aria-label="Tools"
      aria-orientation="vertical"
      sx={{
        position: 'absolute',
        left,
        top: '50%',
        transform: 'translateY(-50%)',
        zIndex: 9,
        display: 'grid',
        gap: 0.25,
        p: 0.5,
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-xl)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      <InteractModeToggle
        isSelectToolActive={isSelecting}
        onSelectTool={() => useEditorStore.getState().setActiveTool('select')}
        isDisabled={isDisabled}
      />
      <ToolGroup name="Text" tools={[text]} isDisabled={isDisabled} />
      <ShapeButton isDisabled={isDisabled} />
      <ToolGroup name="Pencil and pen" tools={drawing} isDisabled={isDisabled} />
      <ToolGroup name="Frame" tools={[frame]} isDisabled={isDisabled} />
      <ToolGroup name="Hide and reveal" tools={masking} isDisabled={isDisabled} />
      <ToolGroup name="Mark an area" tools={marking} isDisabled={isDisabled} />
      <ToolGroup name="Hand" tools={[hand]} isDisabled={isDisabled} />
    </Box>
  )
}
