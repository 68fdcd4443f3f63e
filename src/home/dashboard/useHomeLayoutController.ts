import { useMemo } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { LayoutController, Surface } from '../../ui/surface/surface.ts'
import { widgetRegistry } from '../widgets/widgetRegistry.ts'

const home = useEditorStore.getState
const controller: LayoutController = {
  toggleEditLayout: () => home().homeToggleEditLayout(),
  saveLayout: () => home().homeSaveLayout(),
  splitZone: (...values) => home().homeSplitZone(...values),
  removeZone: (...values) => home().homeRemoveZone(...values),
  resizeZone: (...values) => home().homeResizeZone(...values),
  updateZoneBackground: (...values) => home().homeUpdateZoneBackground(...values),
  addComponent: (...values) => home().homeAddComponent(...values),
  removeComponent: (...values) => home().homeRemoveComponent(...values),
  moveComponent: (...values) => home().homeMoveComponent(...values),
  duplicateComponent: (...values) => home().homeDuplicateComponent(...values),
  updateComponentConfig: (...values) => home().homeUpdateComponentConfig(...values),
  updateTheme: (patch) => home().homeUpdateTheme(patch),
}

export function useHomeLayoutController(): Surface {
  const page = useEditorStore((state) => state.homePage)
  return useMemo(() => ({ page, controller, widgets: widgetRegistry }), [page])
}
