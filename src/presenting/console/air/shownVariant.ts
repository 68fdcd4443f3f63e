import type { PlaylistThemes, RenderTemplateInfo, VariantSource } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { sameFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../../services/projectFolder/model/formatLists.ts'
import { pickVariantEntry } from '../../../services/projectFolder/model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../../services/projectFolder/model/records.ts'
import { resolveThemeForContent, type ThemeResolution } from '../../../services/projectFolder/model/themeResolution.ts'
import type { RenderTarget } from '../outputs/renderGroups.ts'

export interface ShownVariant {
  variantKey: string
  variant: HeskSlideVariant
  source: VariantSource
  template?: RenderTemplateInfo
}
export interface VariantRequest {
  slide: HeskSlide
  file: HeskFile
  target: Pick<RenderTarget, 'formatId' | 'format' | 'themeId' | 'hasScreenTheme'>
  themes: PlaylistThemes
}

export function themeOfRequest({ slide, file, target, themes }: VariantRequest): ThemeResolution {
  const { activeThemeId, themes: known } = useEditorStore.getState()
  return resolveThemeForContent({
    ...themes,
    rendererThemeId: target.hasScreenTheme ? target.themeId : null,
    slide,
    file,
    globalActiveThemeId: activeThemeId,
    ...(known.length > 0 && { themeExists: (themeId: string) => known.some(({ id }) => id === themeId) }),
  })
}

/** What the slide itself has for a format; its primary design when that is nothing. */
function ownVariant({ slide, target }: VariantRequest): ShownVariant | null {
  const entry = pickVariantEntry(slide, target.formatId)
  if (!entry) return null
  const isOwn = sameFormat(formatIdOfVariantKey(entry[0]), target.formatId)
  return { variantKey: entry[0], variant: entry[1], source: isOwn ? 'authored' : 'primary' }
}

/** Null when the slide has to be made anew for this screen. */
export function authoredVariant(request: VariantRequest): ShownVariant | null {
  const own = ownVariant(request)
  return own?.source === 'authored' ? own : null
}

export async function resolveShownVariant(request: VariantRequest): Promise<ShownVariant | null> {
  return ownVariant(request)
}
