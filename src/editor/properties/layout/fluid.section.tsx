import { lazy } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { sameFormat } from '../../../model/canvasFormats.ts'
import { placeLayers } from '../../canvas/stage.ts'
import type { PropertySection } from '../section.ts'

/** Only there does anything lay a layer out at another size. */
function isLaidOutAnew(layer: Layer): boolean {
  const { layers, availableFormats, activeFormatId } = useEditorStore.getState()
  const isFluid = availableFormats.some(
    ({ id, layoutMode }) => layoutMode === 'fluid' && sameFormat(id, activeFormatId),
  )
  return isFluid || layer.constraints !== undefined || placeLayers(layers).tree.parentOf(layer)?.type === 'frame'
}

export default {
  key: 'fluidBounds',
  title: 'Fluid Layout',
  order: 84,
  isFor: isLaidOutAnew,
  Section: lazy(() => import('./FluidLayoutSection.tsx')),
} satisfies PropertySection
