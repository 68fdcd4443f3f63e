import { create } from 'zustand'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

export type RightTab = 'Properties' | 'Layers' | 'Media' | 'Assets'
export const useRightTab = create<{ tab: RightTab }>(() => ({ tab: 'Properties' }))

/** Beside the canvas, from whatever screen. */
export function showAssets(): void {
  useRightTab.setState({ tab: 'Assets' })
  useEditorStore.getState().setEditorMode('design')
  useEditorStore.getState().setRightPanelOpen(true)
}
