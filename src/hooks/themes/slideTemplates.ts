import { findTemplateVariant, lendTextFlows, startFromTemplate } from '../../layers/templates/lendTemplate.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { partitionDeckForTheming, templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import { toastService } from '../../services/app/toastService.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import type { StoreSlide } from '../../model/records.ts'
import { resolveThemeForContent } from '../../model/themeResolution.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { TemplateRef, Theme } from '../../services/themes/themeRecords.ts'
import { activePlace, formatSize } from '../editorStore/canvasSize.ts'
import type { EditorGet, EditorSet, EditorState } from '../editorStore/state.ts'
import { loadAllTemplates, loadTemplates, mergeInOneStep, prepareTemplates, restyle } from './applyTheme.ts'

const projectedMessage =
  'This slide is flowed from its words, so a single template cannot be merged onto it. Apply the theme to the whole file, or edit it as a design first.'

/** The theme whose template it is; one without a project is the theme of new slides. */
export const themeOfRef = (get: EditorGet, { projectId }: TemplateRef): Theme | null =>
  projectId
    ? (get().themes.find((theme) => theme.projectPath === projectId || theme.id === projectId) ?? null)
    : get().getCreationTheme()

/** Whoever names a template can mean any: an overlay and a stage layout too. */
const findTemplate = async (theme: Theme, slideId: string): Promise<StoreSlide | undefined> =>
  (await loadAllTemplates(theme)).find(({ id }) => id === slideId)

async function pickFor(slide: StoreSlide, theme: Theme) {
  const templates = await loadTemplates(theme)
  const bound = slide.groupId ? theme.groupTemplates?.[slide.groupId]?.slideId : undefined
  const picked = pickTemplateForSlide(slide, templateCandidates(templates), 0, bound, pickOptions)
  return templates.find(({ id }) => id === picked?.slideId)
}

function refuse(reason: string, ...ids: unknown[]): false {
  console.warn(reason, ...ids)
  return false
}

/** One step for undo. */
async function applyTemplateToOneSlide(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  projectPath: string,
  found: StoreSlide,
  themeId: string,
): Promise<void> {
  const [template] = await prepareTemplates(get, { projectPath }, [found])
  const merge = (slides: readonly StoreSlide[]) =>
    slides.flatMap((one) => (one.id === slideId ? restyle(one, template!, themeId) : []))
  mergeInOneStep(set, get, 'Apply template', merge, get().slides.find(({ id }) => id === slideId)?.fileId)
}

/** Without a template's id, the theme's own choice for the slide. False when nothing was applied. */
export async function applyTemplate(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  themeId: string,
  templateSlideId?: string,
): Promise<boolean> {
  const theme = get().getThemeById(themeId)
  const slide = get().slides.find(({ id }) => id === slideId)
  if (!theme) return refuse('[themes:apply-to-slide] theme not found', themeId)
  if (!theme.projectPath) return refuse('[themes:apply-to-slide] theme has no projectPath', themeId)
  if (!slide) return false
  if (partitionDeckForTheming([slide]).projected.length) {
    toastService.info(projectedMessage)
    return false
  }
  const found = await (templateSlideId ? findTemplate(theme, templateSlideId) : pickFor(slide, theme))
  if (!found && templateSlideId)
    return refuse('[themes:apply-template-to-slide] template not found', themeId, templateSlideId)
  if (!found) return refuse('[themes:apply-to-slide] no templates in theme', themeId)
  if (
    !Object.keys(slide.variants).some((key) => findTemplateVariant(found, key) || !getVariantLayers(slide, key).length)
  ) {
    toastService.info(`“${found.name}” has no layout for this slide’s screen format, so the slide is left as it is.`)
    return false
  }
  await applyTemplateToOneSlide(set, get, slideId, theme.projectPath, found, theme.id)
  return true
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
    ...lendTextFlows(template),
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
  const found = theme?.projectPath ? await findTemplate(theme, ref.slideId).catch(() => undefined) : undefined
  if (!theme || !found) return get().createSlide({ name: 'New slide', ...place }) || null
  const [template] = await prepareTemplates(get, theme, [found])
  return get().createSlide({ ...slideFromTemplate(get(), theme, template!), ...place }) || null
}
