export { useFitSidePanels } from './useFitSidePanels.ts'
export { useResizablePanelWidth, type PanelWidth } from './useResizablePanelWidth.ts'
