import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { decideProjectionAction } from '../../content/projection/projectionAction.ts'
import { projectedKeysOf, projectorOwnsSlide } from '../../content/projection/streams.ts'
import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { mergeTemplateIntoTarget } from '../../layers/templates/mergeTemplate.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import {
  applyableTemplateSlides,
  planThemeApply,
  templateCandidates,
  type ThemeApplyPlan,
} from '../../layers/templates/themeApplyPlan.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import { ensurePourFontsReady, textEngine } from '../../services/content/textEngine.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { restoreLayerAssetUrls } from '../../services/projectFolder/assets/assetRefs.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { copyAssetsForSlides } from '../../services/themes/themeAssets.ts'
import { loadThemeSwatches } from '../../services/themes/themeProjectService.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { importThemeSwatches, newerThemeSwatches } from '../../services/themes/themeSwatches.ts'
import { slidesOfActiveFile, writeSlides } from '../editorStore/slideWrites.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { undoOfNewestMutation, withFileMutation } from '../editorStore/withFileMutation.ts'
import { resolveCurrentProjectPath } from './currentProject.ts'

export interface ApplyThemeOptions {
  /** One of the files in the editor; the open one when absent. */
  fileId?: string
  /** Asks first. */
  confirm?: boolean
  /** False when a new file only starts from the theme's look: its slides then follow the theme that is active. */
  stampThemeRef?: boolean
}

/** Why a projected slide can't take a theme; null when it can. */
function projectedNote(slide: StoreSlide): string | null {
  const facts = {
    source: slide.contentSource,
    themeResolves: true,
    themeChangeConsented: true,
    trigger: 'edit' as const,
  }
  const decisions = Object.values(slide.variants).map(({ projection }) =>
    decideProjectionAction({ ...facts, projection }),
  )
  return decisions.find(({ impossible }) => impossible)?.note ?? null
}

/** Never those of every file, also while a document without slides is open: undo brings back one file's. */
const targetSlides = (get: EditorGet, fileId?: string): StoreSlide[] =>
  fileId ? get().slides.filter((slide) => slide.fileId === fileId) : slidesOfActiveFile(get())
/** The slides as they are on the canvas. */
function currentTargets(get: EditorGet, fileId?: string): StoreSlide[] {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  return targetSlides(get, fileId)
}

/** Overlays and stage layouts too. */
export const loadAllTemplates = async ({ projectPath }: Theme): Promise<StoreSlide[]> =>
  (await loadProjectSlides(projectPath)).filter(({ variants }) => Object.keys(variants).length)
export const loadTemplates = async (theme: Theme): Promise<StoreSlide[]> =>
  applyableTemplateSlides(await loadProjectSlides(theme.projectPath))

function planFor(get: EditorGet, theme: Theme, templates: readonly StoreSlide[], fileId?: string): ThemeApplyPlan {
  return planThemeApply({
    fileId: fileId ?? get().activeFileId,
    themeId: theme.id,
    themeName: theme.name,
    slides: currentTargets(get, fileId),
    templates,
    groupTemplates: theme.groupTemplates,
    pickTemplate: pickTemplateForSlide,
    pickOptions,
    projectedNote,
  })
}

async function repointSlideMedia(template: StoreSlide, projectPath: string): Promise<StoreSlide> {
  const assets = getAssetServiceForProjectPath(projectPath)
  if (!assets) return template
  const variants = { ...template.variants }
  for (const [key, variant] of Object.entries(variants)) {
    const layers = await restoreLayerAssetUrls(getVariantLayers(template, key), (hash) => assets.getAssetUrl(hash))
    variants[key] = { ...variant, layers }
  }
  const primary = variants[getPrimaryKey(template)]
  return { ...template, variants, ...(primary && { layers: primary.layers }) }
}

/** A theme's records, once the swatches that they follow are in the open project. */
export async function importThemeSwatchesIntoStore<T>(get: EditorGet, themePath: string, records: T): Promise<T> {
  const swatches = await loadThemeSwatches(themePath).catch(() => ({}))
  get().takeSwatchValues(newerThemeSwatches(swatches, get().swatches))
  const { value, added } = importThemeSwatches(records, swatches, get().swatches)
  for (const swatch of Object.values(added)) get().addSwatch(swatch)
  return value
}

/** Templates ready to be merged: their swatches, media and fonts are in the open project. */
export async function prepareTemplates(
  get: EditorGet,
  theme: Pick<Theme, 'projectPath'>,
  templates: readonly StoreSlide[],
): Promise<StoreSlide[]> {
  const lent = await importThemeSwatchesIntoStore(get, theme.projectPath, templates)
  const projectPath = resolveCurrentProjectPath(get())
  if (!projectPath) return [...lent]
  const copied = await copyAssetsForSlides(theme.projectPath, projectPath, lent).catch((error: unknown) => {
    console.warn('[themes:apply] the theme’s media could not be copied:', error)
    return []
  })
  if (copied.length) console.log('[themes:apply] copied assets:', copied)
  await ensurePourFontsReady(lent)
  return Promise.all(lent.map((template) => repointSlideMedia(template, projectPath)))
}

/** One step for undo. Nothing waits between reading the slides and writing them, so no edit falls in between. */
export function mergeInOneStep(
  set: EditorSet,
  get: EditorGet,
  label: string,
  merge: (slides: readonly StoreSlide[]) => StoreSlide[],
  givenFileId?: string,
): void {
  const targets = currentTargets(get, givenFileId)
  const fileId = givenFileId ?? get().activeFileId ?? targets[0]?.fileId
  const changed = merge(targets)
  if (!changed.length) return
  withFileMutation(get, fileId, label, () => {
    writeSlides(set, get, changed)
    if (changed.some(({ id }) => id === get().activeSlideId)) get().reloadWorkingCopy()
  })
  get().triggerAutoSave?.()
}

export function restyle(slide: StoreSlide, template: StoreSlide, themeId: string, stampThemeRef = true): StoreSlide {
  const merged = mergeTemplateIntoTarget(slide, template, { themeId, engine: textEngine, carryDecorations: true })
  return {
    ...slide,
    ...merged,
    updatedAt: Date.now(),
    ...(stampThemeRef && { themeRef: { themeId, templateSlideId: template.id } }),
  }
}

/** Of a slide that follows its words: the formats and languages that were made from it, and so are designs. */
function restyleCopies(slide: StoreSlide, template: StoreSlide, themeId: string): StoreSlide[] {
  const projected = projectedKeysOf(slide)
  if (projected.length === Object.keys(slide.variants).length) return []
  const variants = {
    ...restyle(slide, template, themeId).variants,
    ...Object.fromEntries(projected.map((key) => [key, slide.variants[key]!])),
  }
  return [{ ...slide, variants, layers: variants[getPrimaryKey(slide)]?.layers ?? slide.layers }]
}

/** Restyles the slides of the open file after the plan that holds at that moment. */
async function applyTemplatesNow(
  set: EditorSet,
  get: EditorGet,
  theme: Theme,
  found: readonly StoreSlide[],
  options: ApplyThemeOptions,
): Promise<void> {
  const label = `Apply theme “${theme.name}”`
  const fileId = options.fileId ?? get().activeFileId
  const templates = await prepareTemplates(get, theme, found)
  const { rows } = planFor(get, theme, templates, options.fileId)
  const restyled = (slide: StoreSlide) => {
    const bound = theme.groupTemplates?.[slide.groupId ?? '']?.slideId
    const isProjected = projectorOwnsSlide(slide)
    const wanted = isProjected
      ? pickTemplateForSlide(slide, templateCandidates(templates), 0, bound, pickOptions)?.slideId
      : rows.find(({ slideId }) => slideId === slide.id)?.templateSlideId
    const template = templates.find(({ id }) => id === wanted)
    if (!template) return []
    return isProjected
      ? restyleCopies(slide, template, theme.id)
      : restyle(slide, template, theme.id, options.stampThemeRef)
  }
  if (fileId) get().beginFileMutation(fileId, label)
  try {
    if (fileId && rows.some(({ effect }) => effect === 'reproject'))
      await get().runProjectionDrain(fileId, 'edit', { themeChangeConsented: true, themeId: theme.id })
    mergeInOneStep(
      set,
      get,
      label,
      (slides) => keepLinesWhole(slides.flatMap(restyled), textEngine.measure),
      options.fileId,
    )
    // New slides of a song take the file's theme before the active one.
    const isFileThemed = get().files.some(
      (file) => file.id === fileId && (file.themeId || rows.some(({ effect }) => effect === 'reproject')),
    )
    if (isFileThemed) get().setFileThemeId(fileId!, theme.id)
  } finally {
    if (fileId) get().commitFileMutation()
  }
}

function activeThemeWithProject(get: EditorGet): Theme | null {
  const theme = get().getActiveTheme()
  if (theme?.projectPath && !theme.missing) return theme
  console.warn('[themes:apply] no active theme or missing projectPath')
  return null
}
/** Two at once would each start from slides that the other is changing. */
const applyTemplates = (...given: Parameters<typeof applyTemplatesNow>): Promise<void> =>
  withKeyLock('apply a theme', () => applyTemplatesNow(...given))

export async function applyActiveThemeToAllSlides(
  set: EditorSet,
  get: EditorGet,
  options: ApplyThemeOptions = {},
): Promise<void> {
  const theme = activeThemeWithProject(get)
  if (!theme || !targetSlides(get, options.fileId).length) return
  const templates = await loadTemplates(theme)
  if (!templates.length) return console.warn('[themes:apply] theme project has no templates')
  await applyTemplates(set, get, theme, templates, options)
}

function askToApply(slides: readonly StoreSlide[], { themeName, counts }: ThemeApplyPlan): Promise<boolean> {
  const formats = new Set(slides.map((slide) => slide.primaryFormatId || 'default'))
  const changed = counted(counts.reproject + counts.restyle, 'slide')
  return confirmService.confirm({
    title: `Re-theme with "${themeName}"?`,
    body: `This re-themes ${changed} across ${counted(formats.size, 'format')}.`,
    confirmLabel: 'Re-theme',
  })
}
function tellResult(get: EditorGet, { fileId, themeName, counts }: ThemeApplyPlan): void {
  if (!fileId || fileId !== get().activeFileId || !get().fileMutationIsNext()) return
  const parts = [
    `${counts.reproject} re-flowed`,
    `${counts.restyle} re-styled`,
    ...(counts.designed ? [`${counts.designed} left as designed`] : []),
    ...(counts.untouched ? [`${counts.untouched} untouched`] : []),
  ]
  toastService.successWithAction(`"${themeName}" applied — ${parts.join(' · ')}`, {
    label: 'Undo',
    onClick: undoOfNewestMutation(get, fileId),
  })
}

/** True when the active theme was put on the file. */
export async function requestThemeApplyToFile(
  set: EditorSet,
  get: EditorGet,
  options: ApplyThemeOptions = {},
): Promise<boolean> {
  const theme = activeThemeWithProject(get)
  const fileId = options.fileId ?? get().activeFileId ?? undefined
  if (!theme || !targetSlides(get, options.fileId).length) return false
  const templates = await loadTemplates(theme).catch(() => [])
  if (!templates.length) {
    console.warn('[themes:apply] theme project has no templates')
    toastService.warning(`“${theme.name}” has no templates yet, so nothing changed.`)
    return false
  }
  const plan = planFor(get, theme, templates, options.fileId)
  if (plan.isNoOp) {
    console.log('[themes:apply] nothing this theme would change', plan.counts)
    if (plan.noOpReason) toastService.info(plan.noOpReason)
    return false
  }
  if (options.confirm && !(await askToApply(targetSlides(get, options.fileId), plan))) return false
  // Whoever opened another file meanwhile was asked about this one.
  if (!options.fileId && (get().activeFileId ?? undefined) !== fileId) return false
  await applyTemplates(set, get, theme, templates, options)
  tellResult(get, plan)
  return true
}

/** Why the active theme changes nothing in the open file; null when it does. */
export async function explainThemeNoOp(get: EditorGet): Promise<string | null> {
  const theme = get().getActiveTheme()
  if (!theme?.projectPath || !targetSlides(get).length) return null
  const plan = planFor(get, theme, await loadTemplates(theme))
  return plan.noOpReason ?? null
}
