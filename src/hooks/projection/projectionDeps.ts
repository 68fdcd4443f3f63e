import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { roleSchemaFor } from '../../content/pour/roleSchemas.ts'
import type { ProjectionTemplate } from '../../content/projection/projectContent.ts'
import type { ProjectionDeps } from '../../content/projection/projectionScheduler.ts'
import { programLookId } from '../../content/projection/streams.ts'
import { getProgramDefaultTemplates } from '../../layers/templates/builtInThemes.ts'
import { nearestTemplateVariant, templateLayersAtSize } from '../../layers/templates/lendTemplate.ts'
import { applyableTemplateSlides } from '../../layers/templates/themeApplyPlan.ts'
import { findRoleTemplate } from '../../services/content/templateChoice.ts'
import { collectPourFontFaces, createTextMeasurer, readyFaces } from '../../services/content/textEngine.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { canvasContentText, fingerprintOf, layersContentText } from '../../model/contentFingerprints.ts'
import { randomBase36 } from '../../model/ids.ts'
import type { StoreSlide } from '../../model/records.ts'
import { heskSlideToStoreSlide } from '../../model/slideConversion.ts'
import { parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { lendingBrand } from '../themes/roleSlides.ts'

type Asker = Parameters<ProjectionDeps['resolveTemplate']>[0]
type Lender = Pick<Theme, 'id' | 'projectPath' | 'groupTemplates'>

const programLook: Lender = { id: programLookId, projectPath: '' }
/** For words without a theme. */
export const programDefaultSlides = (): StoreSlide[] =>
  getProgramDefaultTemplates().map((slide) => heskSlideToStoreSlide(slide, '', 'design'))

/** The template for a slide's words, at the size of its variant. */
export function resolveRoleTemplate(
  slide: Asker,
  key: VariantKey,
  themeSlides: readonly StoreSlide[],
  theme: Lender,
): ProjectionTemplate | null {
  const role = slide.contentSource?.role
  const templates = applyableTemplateSlides(themeSlides)
  const bound = templates.find(({ id }) => id === theme.groupTemplates?.[slide.groupId ?? '']?.slideId)
  const roles = [roleSchemaFor(role)?.slideRole ?? role ?? '', 'key_point']
  const template = bound ?? roles.map((one) => findRoleTemplate(templates, one)).find(Boolean) ?? templates[0]
  if (!role || !template) return null
  const format = getCanvasFormat(parseVariantKey(key)?.formatId ?? 'hd')
  const { width, height } =
    slide.variants?.[key]?.canvasSize ?? format ?? Object.values(template.variants)[0]!.canvasSize
  const canvasSize = { width, height }
  const donorKey = nearestTemplateVariant(template, key, canvasSize)!
  const donor = template.variants[donorKey]!
  const { backgroundColor = '#000000', backgroundColorRef } = donor
  return {
    slideId: template.id,
    layers: templateLayersAtSize(template, donorKey, canvasSize),
    canvasSize,
    backgroundColor,
    ...(backgroundColorRef && { backgroundColorRef }),
    themeId: theme.id,
    themeVersion: fingerprintOf([layersContentText(donor.layers), canvasContentText(donor)]).slice(0, 16),
    themeProjectPath: theme.projectPath,
  }
}

/** The theme that a file's projected slides are meant to follow. */
export function themeIdOfFile(get: EditorGet, fileId: string): string | undefined {
  const { files, activeThemeId } = get()
  return files.find(({ id }) => id === fileId)?.themeId ?? activeThemeId ?? undefined
}

/**
 * What laying out a file's words needs. A slide stays in the theme that laid it out for as long as that one is there, unless
 * `appliedThemeId` names another: a corrected word must not change the look of its song.
 */
export function buildProjectionDeps(get: EditorGet, fileId: string, appliedThemeId?: string): ProjectionDeps {
  const usable = (id: string | null | undefined): Lender | undefined =>
    id === programLookId ? programLook : get().themes.find((one) => one.id === id && one.projectPath && !one.missing)
  const themeFor = (slide: Asker, key: VariantKey) =>
    [appliedThemeId, slide.variants?.[key]?.projection?.themeId, themeIdOfFile(get, fileId), get().activeThemeId]
      .map(usable)
      .find(Boolean)
  const brand = lendingBrand(get)
  const ofBrand = brand?.templates.map(({ slide, designRole }) => ({ ...slide, designRole })) ?? []
  const templatesOf = async (theme: Lender | undefined): Promise<StoreSlide[]> => {
    try {
      if (theme === programLook) return [...ofBrand, ...programDefaultSlides()]
      return theme ? [...ofBrand, ...(await loadProjectSlides(theme.projectPath))] : []
    } catch (error) {
      console.warn('[projection] theme templates unavailable; slides keep their bakes', error)
      return []
    }
  }
  return {
    async resolveTemplate(slide, key) {
      const theme = themeFor(slide, key)
      const template = theme ? resolveRoleTemplate(slide, key, await templatesOf(theme), theme) : null
      const isBrand = ofBrand.some(({ id }) => id === template?.slideId)
      return template && isBrand ? { ...template, themeProjectPath: brand!.brandPath } : template
    },
    async availableFonts() {
      const slides = get().slides.filter((slide) => slide.fileId === fileId && slide.contentSource)
      const themes = [
        themeFor({}, ''),
        ...slides.flatMap((slide) => Object.keys(slide.variants).map((key) => themeFor(slide, key))),
      ]
      const templates = (await Promise.all([...new Set(themes)].map(templatesOf))).flat()
      return readyFaces(collectPourFontFaces([...templates, ...slides]))
    },
    measure: createTextMeasurer,
    projectedAt: new Date().toISOString(),
    newSlideId: () => `slide_${Date.now()}_${randomBase36(9)}`,
  }
}
