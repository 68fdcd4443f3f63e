import { useEffect, useState } from 'react'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { manifestFromStore } from '../../hooks/saving/fileContent.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { resolveThemeForContent } from '../../model/themeResolution.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'
import { resolveVariantForFormat } from '../../services/content/formatFallback.ts'

const pictureSizePx = 320

/** How a screen will show a slide that has no design in its format. Null when it can't be told. */
async function getScreenDemandedPreview(
  slideId: string,
  fileId: string,
  format: CanvasFormat,
  isWanted: () => boolean,
): Promise<string | null> {
  const state = useEditorStore.getState()
  const stored = state.files.find(({ id }) => id === fileId)
  const file = stored && manifestFromStore(state, stored)
  const slide = file?.slides.find(({ id }) => id === slideId)
  if (!file || !slide) return null
  const { themeId } = resolveThemeForContent({ slide, file, globalActiveThemeId: state.activeThemeId })
  const theme = state.getThemeById(themeId)
  const values = buildResolverContext(state)
  const found = await resolveVariantForFormat({ slide, file, formatId: format.id, format, theme, values })
  if (!found) return null
  const lender = found.source === 'theme' ? theme?.projectPath : undefined
  return renderPreviewWithTimeout(found.variant, { sizePx: pictureSizePx, timeoutMs: 30_000, lender, isWanted })
}

/** The picture for a format that the file lacks; null while it is drawn, and without such a format. */
export function useScreenDemandedPreview(slide: StoreSlide, format: CanvasFormat | null): string | null {
  const [made, setMade] = useState<{ of: unknown; url: string | null }>({ of: null, url: null })
  useEffect(() => {
    if (!format) return undefined
    let isWanted = true
    void getScreenDemandedPreview(slide.id, slide.fileId ?? '', format, () => isWanted)
      .catch((error: unknown) => {
        console.warn('[screenDemandedPreview] render failed — showing no-content state:', error)
        return null
      })
      .then((url) => isWanted && setMade({ of: format, url }))
    return () => {
      isWanted = false
    }
  }, [slide, format])
  return made.of === format ? made.url : null
}
