import DragIndicator from '@mui/icons-material/DragIndicator'
import type { RowDrag } from './useListDrag.ts'

const look = { flexShrink: 0, mr: -0.25, fontSize: 15, color: 'text.disabled', cursor: 'grab', touchAction: 'none' }

export const RowGrip = ({ drag, name }: { drag: RowDrag; name: string }) => (
  <DragIndicator data-grip={name} onPointerDown={drag.onGripDown} sx={look} />
)
