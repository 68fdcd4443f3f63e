import type { ProjectionTemplate } from '../../content/projection/projectContent.ts'
import { programLookId } from '../../content/projection/streams.ts'
import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import { ensurePourFontsReady, textEngine } from '../../services/content/textEngine.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import type { SongProjectionContext } from '../../services/songs/projectSongSections.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { programDefaultSlides, buildProjectionDeps } from '../projection/projectionDeps.ts'
import { prepareTemplates, restyle } from '../themes/applyTheme.ts'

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

export async function inProgramLook(slides: readonly StoreSlide[]): Promise<StoreSlide[]> {
  const templates = programDefaultSlides().filter(({ designRole }) => designRole === 'lyrics')
  await ensurePourFontsReady(templates)
  return styleSongSlides(slides, templates, null)
}

interface SongProjectionRequest {
  fileId: string
  variantKey: VariantKey
  getState: EditorGet
  /** Null for the program's look. */
  theme: Theme | null
  streamId?: string | undefined
}
/** A song is poured plainly rather than not at all. */
export async function resolveSongProjection({
  fileId,
  variantKey,
  getState,
  theme,
  streamId,
}: SongProjectionRequest): Promise<SongProjectionContext> {
  const context = buildProjectionDeps(getState, fileId, theme?.id ?? programLookId)
  const templateFor = (groupId: string) =>
    context.resolveTemplate({ contentSource: { role: 'lyrics' }, groupId }, variantKey)
  const given = { measure: context.measure(), projectedAt: context.projectedAt, streamId }
  try {
    const groupTemplates: Record<string, ProjectionTemplate> = {}
    for (const groupId of Object.keys(theme?.groupTemplates ?? {})) {
      const template = await templateFor(groupId)
      if (template) groupTemplates[groupId] = template
    }
    return { ...given, groupTemplates, template: await templateFor(''), fonts: await context.availableFonts() }
  } catch (error) {
    console.warn('[song] no theme resolved for this import; pouring plain', error)
    return { ...given, template: null, fonts: [] }
  }
}

/** The slides, once the swatches and media that they took from a theme are in the open project. */
export const carryThemeAssetsIntoProject = async (
  get: EditorGet,
  slides: StoreSlide[],
  projectPath: string | undefined,
): Promise<StoreSlide[]> => (projectPath ? prepareTemplates(get, { projectPath }, slides) : slides)
