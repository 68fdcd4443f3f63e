import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { getProgramDefaultTemplates } from '../../layers/templates/builtInThemes.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import { ensurePourFontsReady, textEngine } from '../../services/content/textEngine.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { heskSlideToStoreSlide } from '../../services/projectFolder/model/slideConversion.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import { restyle } from '../themes/applyTheme.ts'

/** Each slide in the template of its group, else in the theme's first one for lyrics: a song keeps one look. */
export function styleSongSlides(
  slides: readonly StoreSlide[],
  templates: readonly StoreSlide[],
  theme: Pick<Theme, 'id' | 'groupTemplates'> | null,
): StoreSlide[] {
  const candidates = templateCandidates(templates)
  const styled = slides.map((slide) => {
    const bound = slide.groupId ? theme?.groupTemplates?.[slide.groupId]?.slideId : undefined
    const picked = pickTemplateForSlide(slide, candidates, 0, bound, pickOptions)
    const template = templates.find(({ id }) => id === picked?.slideId)
    return template ? restyle(slide, template, theme?.id ?? '', theme !== null) : slide
  })
  return keepLinesWhole(styled, textEngine.measure)
}

/** For songs without a theme. */
export const programDefaultSlides = (): StoreSlide[] =>
  getProgramDefaultTemplates().map((slide) => heskSlideToStoreSlide(slide, '', 'design'))

export async function inProgramLook(slides: readonly StoreSlide[]): Promise<StoreSlide[]> {
  const templates = programDefaultSlides().filter(({ designRole }) => designRole === 'lyrics')
  await ensurePourFontsReady(templates)
  return styleSongSlides(slides, templates, null)
}
