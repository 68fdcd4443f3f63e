import { create } from 'zustand'
import { listZones, type LayoutNode } from '../../hooks/home/layoutTree.ts'

export type SidePanel = 'catalogue' | 'theme' | 'widget'
interface LayoutSelection {
  zoneId: string | null
  widgetId: string | null
  panel: SidePanel | null
}
export const nothingSelected: LayoutSelection = { zoneId: null, widgetId: null, panel: null }
export const useLayoutSelection = create<LayoutSelection>()(() => nothingSelected)
export const select = (change: Partial<LayoutSelection>): void => useLayoutSelection.setState(change)

/** Where a widget stands now; nothing once it is removed. */
export function placeOfWidget(layout: LayoutNode, widgetId: string | null) {
  for (const zone of listZones(layout)) {
    const index = zone.components.findIndex(({ id }) => id === widgetId)
    if (index >= 0) return { zone, index, widget: zone.components[index]! }
  }
  return null
}
