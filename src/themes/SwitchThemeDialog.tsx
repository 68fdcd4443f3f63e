import { useCallback, useState } from 'react'
import { previewSlideInTheme } from '../hooks/themes/templatePictures.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreSlide } from '../model/records.ts'
import { editThemeInDesigner, switchTheme } from './themeActions.ts'
import { ThemeChooserDialog } from './ThemeChooserDialog.tsx'
import { themeDialogs } from './themeDialogs.ts'
import type { RenderPreview } from './useThemePreviews.ts'

/** The slide on the canvas as it is now; of a file that is presented, its first one. */
function shownSlide(fileId?: string): StoreSlide | null {
  if (useEditorStore.getState().activeSlideId) useEditorStore.getState().saveCurrentLayersToVariant()
  const { slides, activeSlideId } = useEditorStore.getState()
  return slides.find((slide) => (fileId ? slide.fileId === fileId : slide.id === activeSlideId)) ?? null
}

export function SwitchThemeDialog({ fileId, onClose }: { fileId?: string | undefined; onClose: () => void }) {
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const [slide] = useState(() => shownSlide(fileId))
  const render: RenderPreview = useCallback(
    async (theme) => {
      const picture = slide && (await previewSlideInTheme(slide, theme))
      return picture && URL.createObjectURL(picture)
    },
    [slide],
  )
  return (
    <ThemeChooserDialog
      open
      isForSlides
      selectedProjectId={activeThemeId}
      onPick={(id) => void switchTheme(id, fileId)}
      onClose={onClose}
      onCreateNew={() => themeDialogs.open({ kind: 'new' })}
      onEditTheme={(themeId) => void editThemeInDesigner(themeId)}
      {...(slide && { renderPreview: render })}
    />
  )
}
