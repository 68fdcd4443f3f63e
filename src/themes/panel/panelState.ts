import { create } from 'zustand'
import { slidesOfActiveFile } from '../../hooks/editorStore/slideWrites.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

interface PanelState {
  isOpen: boolean
  /** The slides that are about to be saved as a theme. */
  savedSlideIds: readonly string[] | null
}
export const useThemesPanel = create<PanelState>()(() => ({ isOpen: false, savedSlideIds: null }))
const { setState } = useThemesPanel
const shownSlideIds = () => slidesOfActiveFile(useEditorStore.getState()).map(({ id }) => id)

export const themesPanel = {
  open: (): void => setState({ isOpen: true, savedSlideIds: null }),
  close: (): void => setState({ isOpen: false, savedSlideIds: null }),
  saveAsTheme: (slideIds: readonly string[] = shownSlideIds()): void =>
    setState({ isOpen: true, savedSlideIds: slideIds }),
  endSaving: (): void => setState({ savedSlideIds: null }),
}
