import { lazy } from 'react'
import type { ToolOptions } from '../../canvas/optionsBar/barParts.tsx'
import { isMaskTool } from './maskKeys.ts'

export default {
  order: 15,
  isFor: ({ activeTool }) => isMaskTool(activeTool),
  Options: lazy(() => import('./MaskPaintBar.tsx')),
} satisfies ToolOptions
