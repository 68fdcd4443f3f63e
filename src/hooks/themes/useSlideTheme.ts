import { resolveThemeForContent } from '../../model/themeResolution.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { useEditorStore } from '../useEditorStore.ts'

/** The theme that governs a slide: its own, else that of its file, else the program's. */
export const useSlideTheme = (slideId: string): Theme | undefined =>
  useEditorStore(({ slides, files, themes, activeThemeId }) => {
    const slide = slides.find(({ id }) => id === slideId) ?? null
    const { themeId } = resolveThemeForContent({
      slide,
      file: files.find(({ id }) => id === slide?.fileId) ?? null,
      globalActiveThemeId: activeThemeId,
      themeExists: (id) => themes.some((theme) => theme.id === id),
    })
    return themes.find(({ id }) => id === themeId)
  })
