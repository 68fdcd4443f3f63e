import { useEffect, useState } from 'react'
import { previewSlideInTheme } from '../../hooks/themes/templatePictures.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { releasePicture } from '../useThemeCoverUrls.ts'

type Previews = Readonly<Record<string, string>>
const none: Previews = {}

/** One slide in each theme, drawn one after the other. An edit of the slide draws nothing anew. */
export function useThemeContentPreviews(slideId: string | null): Previews {
  const themeIds = useEditorStore((state) => state.themes.map(({ id }) => id).join())
  const [previews, setPreviews] = useState(none)
  useEffect(() => {
    const { slides, themes } = useEditorStore.getState()
    // Of an empty slide, a theme's cover says more.
    const slide = slides.find(({ id, layers }) => id === slideId && layers.length)
    const made: Record<string, string> = {}
    let isOver = false
    const run = async () => {
      for (const theme of slide && themeIds ? themes : []) {
        const picture = await previewSlideInTheme(slide!, theme).catch((error: unknown) =>
          console.warn('[useThemeContentPreviews] failed to render preview for', theme.id, error),
        )
        if (isOver) return
        if (picture) made[theme.id] = URL.createObjectURL(picture)
        setPreviews({ ...made })
      }
    }
    void run()
    return () => {
      isOver = true
      setPreviews(none)
      Object.values(made).forEach(releasePicture)
    }
  }, [slideId, themeIds])
  return previews
}
