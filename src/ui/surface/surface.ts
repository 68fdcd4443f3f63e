import { createContext, use, type ComponentType } from 'react'
import { defaultLayoutTheme, type LayoutTheme } from '../../hooks/home/homePage.ts'
import type { LayoutNode, Split, Widget, WidgetConfig } from '../../hooks/home/layoutTree.ts'

export interface WidgetFieldsProps {
  config: WidgetConfig
  change: (patch: WidgetConfig) => void
}
export interface WidgetKind {
  type: string
  label: string
  description: string
  View: ComponentType<{ config: WidgetConfig }>
  /** Its own settings in the layout editor. */
  Fields?: ComponentType<WidgetFieldsProps>
  defaultConfig?: WidgetConfig
  /** False for one that is only as high as its words, where another widget of the zone can use the rest. */
  flexHeight?: false
}

/** Changes one page, wherever that is kept. */
export interface LayoutController {
  /** Cancels the editing. */
  toggleEditLayout: () => void
  saveLayout: () => void
  splitZone: (zoneId: string, direction: Split['direction']) => void
  removeZone: (zoneId: string) => void
  resizeZone: (splitKey: string, ratio: number) => void
  updateZoneBackground: (zoneId: string, isShown: boolean) => void
  addComponent: (zoneId: string, widget: Widget) => void
  removeComponent: (zoneId: string, widgetId: string) => void
  moveComponent: (fromZoneId: string, widgetId: string, toZoneId: string, index: number) => void
  duplicateComponent: (zoneId: string, widgetId: string) => void
  updateComponentConfig: (zoneId: string, widgetId: string, config: WidgetConfig) => void
  updateTheme: (patch: Partial<LayoutTheme>) => void
}

/** A page of zones and widgets: the home screen, or a control page. */
export interface Surface {
  page: { layout: LayoutNode; theme?: LayoutTheme }
  controller: LayoutController
  /** What can stand on it. */
  widgets: readonly WidgetKind[]
}

export const SurfaceContext = createContext<Surface | null>(null)
export const useSurface = (): Surface => use(SurfaceContext)!
export const useLayoutTheme = (): LayoutTheme => useSurface().page.theme ?? defaultLayoutTheme
export const widgetLabel = ({ widgets }: Surface, type: string): string =>
  widgets.find((kind) => kind.type === type)?.label ?? 'Unknown'
