import { startFromTemplate } from '../../layers/templates/lendTemplate.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { partitionDeckForTheming, templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import { toastService } from '../../services/app/toastService.ts'
import { normalizeFormatId } from '../../services/projectFolder/model/canvasFormats.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { resolveThemeForContent } from '../../services/projectFolder/model/themeResolution.ts'
import { getVariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import type { TemplateRef, Theme } from '../../services/themes/themeRecords.ts'
import { activePlace, formatSize } from '../editorStore/canvasSize.ts'
import type { EditorGet, EditorSet, EditorState } from '../editorStore/state.ts'
import { loadTemplates, mergeInOneStep, prepareTemplates, restyle } from './applyTheme.ts'

const projectedMessage =
  'This slide is flowed from its words, so a single template cannot be merged onto it. Apply the theme to the whole file, or edit it as a design first.'

/** The theme whose template it is; one without a project is the theme of new slides. */
export const themeOfRef = (get: EditorGet, { projectId }: TemplateRef): Theme | null =>
  projectId
    ? (get().themes.find((theme) => theme.projectPath === projectId || theme.id === projectId) ?? null)
    : get().getCreationTheme()

function pickFor(slide: StoreSlide, theme: Theme, templates: readonly StoreSlide[], wantedId?: string) {
  if (wantedId) return templates.find(({ id }) => id === wantedId)
  const bound = slide.groupId ? theme.groupTemplates?.[slide.groupId]?.slideId : undefined
  const picked = pickTemplateForSlide(slide, templateCandidates(templates), 0, bound, pickOptions)
  return templates.find(({ id }) => id === picked?.slideId)
}

/** One step for undo. Without a template's id, the theme's own choice for the slide. */
export async function applyTemplate(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  themeId: string,
  templateSlideId?: string,
): Promise<void> {
  const theme = get().getThemeById(themeId)
  const slide = get().slides.find(({ id }) => id === slideId)
  if (!theme?.projectPath || !slide) return console.warn('[themes:apply-to-slide] theme or slide not found', themeId)
  if (partitionDeckForTheming([slide]).projected.length) return toastService.info(projectedMessage)
  const found = pickFor(slide, theme, await loadTemplates(theme), templateSlideId)
  if (!found) return console.warn('[themes:apply-to-slide] template not found', themeId, templateSlideId)
  const [template] = await prepareTemplates(get, theme, [found])
  const merge = (slides: readonly StoreSlide[]) =>
    slides.flatMap((one) => (one.id === slideId ? restyle(one, template!, theme.id) : []))
  mergeInOneStep(set, get, 'Apply template', merge, slide.fileId)
}

/** Forgets what the user chose for the slide and gives it the theme that governs it. */
export async function resetSlideToTheme(set: EditorSet, get: EditorGet, slideId: string): Promise<void> {
  set(({ slideOverrides: { [slideId]: _gone, ...slideOverrides } }) => ({ slideOverrides }))
  const { slides, files, activeThemeId, themes } = get()
  const slide = slides.find(({ id }) => id === slideId)
  const { themeId } = resolveThemeForContent({
    slide: slide ?? null,
    file: files.find(({ id }) => id === slide?.fileId) ?? null,
    globalActiveThemeId: activeThemeId,
    themeExists: (id) => themes.some((theme) => theme.id === id),
  })
  if (themeId) await applyTemplate(set, get, slideId, themeId)
}

/** In the formats that the file has: a template's other formats are not the file's business. */
export function slideFromTemplate(state: EditorState, theme: Theme, template: StoreSlide) {
  const { languageCode, formatId } = activePlace(state)
  const formats = [formatId, ...state.availableFormats.map(({ id }) => id)].map(normalizeFormatId)
  const wanted = new Map(
    formats.map((format) => [getVariantKey(languageCode, format, 'main'), formatSize(state, format)]),
  )
  return {
    name: template.name.replace(/ Template$/, '') || 'New slide',
    ...(template.designRole && { designRole: template.designRole }),
    variants: startFromTemplate(template, wanted, theme.id),
    themeRef: { themeId: theme.id, templateSlideId: template.id },
  }
}

export async function addSlideFromTemplate(
  get: EditorGet,
  ref: TemplateRef & { insertBeforeSlideId?: string },
): Promise<string | null> {
  const { insertBeforeSlideId } = ref
  const place = insertBeforeSlideId ? { insertBeforeSlideId } : {}
  const theme = themeOfRef(get, ref)
  const templates = theme?.projectPath ? await loadTemplates(theme).catch(() => []) : []
  const found = templates.find(({ id }) => id === ref.slideId)
  if (!theme || !found) return get().createSlide({ name: 'New slide', ...place })
  const [template] = await prepareTemplates(get, theme, [found])
  return get().createSlide({ ...slideFromTemplate(get(), theme, template!), ...place })
}
