import type { PlaylistThemes, RenderTemplateInfo, VariantSource } from '../../../hooks/editorStore/consoleRecords.ts'
import { buildResolverContext } from '../../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import {
  findAuthoredVariant,
  resolveVariantForFormat,
  type FormatRequest,
} from '../../../services/content/formatFallback.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../../model/records.ts'
import {
  isDeliberateThemeOverride,
  resolveThemeForContent,
  type ThemeResolution,
} from '../../../model/themeResolution.ts'
import type { RenderTarget } from '../outputs/renderGroups.ts'

export interface ShownVariant {
  variantKey: string
  variant: HeskSlideVariant
  source: VariantSource
  template?: RenderTemplateInfo
}
export interface VariantRequest {
  slide: HeskSlide
  following?: HeskSlide[] | undefined
  file: HeskFile
  target: Pick<RenderTarget, 'formatId' | 'format' | 'themeId' | 'hasScreenTheme'>
  themes: PlaylistThemes
}

function themeOfRequest({ slide, file, target, themes }: VariantRequest): ThemeResolution {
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

export const themeIdFor = (request: VariantRequest): ThemeResolution['themeId'] => themeOfRequest(request).themeId

function formatRequestOf(request: VariantRequest): FormatRequest {
  const { slide, file, target } = request
  const state = useEditorStore.getState()
  const { themeId, source } = themeOfRequest(request)
  return {
    slide,
    file,
    following: request.following,
    formatId: target.formatId,
    format: target.format,
    theme: state.getThemeById(themeId),
    // A slide that has the theme already keeps what was changed on it by hand.
    forceTheme: isDeliberateThemeOverride(source) && themeId !== slide.themeRef?.themeId,
    screenThemeOverride: target.hasScreenTheme,
    values: buildResolverContext(state),
  }
}

/** Null when the slide has to be made anew for this screen. */
export const authoredVariant = (request: VariantRequest): ShownVariant | null =>
  findAuthoredVariant(formatRequestOf(request))

export async function resolveShownVariant(request: VariantRequest): Promise<ShownVariant | null> {
  const asked = formatRequestOf(request)
  const found = await resolveVariantForFormat(asked)
  if (!found?.templateSlideId) return found
  const { templateSlideId, templateName = '', intentFallback } = found
  const themeId = found.source === 'theme' ? asked.theme!.id : null
  return { ...found, template: { templateSlideId, templateName, themeId, ...(intentFallback && { intentFallback }) } }
}
