import { create } from 'zustand'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

/** What a person opened or closed, by the block's key. It stays so for the next layer. */
export const useOpenSections = create<Record<string, boolean>>(() => ({}))

/** Brings a block of the Properties tab into view, for the layer that is chosen. */
export function openSection(key: string): void {
  useOpenSections.setState({ [key]: true })
  useEditorStore.setState({ rightPanelOpen: true, _propertiesPanelFocusRequest: { key } })
  // By then the tab is in front, and the block has its height.
  setTimeout(() => document.querySelector(`[data-accordion-panel="${key}"]`)?.scrollIntoView({ block: 'start' }), 150)
}
