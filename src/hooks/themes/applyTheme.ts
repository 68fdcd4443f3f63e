import { decideProjectionAction } from '../../content/projection/projectionAction.ts'
import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { mergeTemplateIntoTarget } from '../../layers/templates/mergeTemplate.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { applyableTemplateSlides, planThemeApply, type ThemeApplyPlan } from '../../layers/templates/themeApplyPlan.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import { ensurePourFontsReady, textEngine } from '../../services/content/textEngine.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { restoreLayerAssetUrls } from '../../services/projectFolder/assets/assetRefs.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { getPrimaryKey } from '../../services/projectFolder/model/variantKeys.ts'
import { variantLayers } from '../../services/projectFolder/model/variantLayers.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { copyAssetsForSlides } from '../../services/themes/themeAssets.ts'
import { loadThemeSlides, loadThemeSwatches } from '../../services/themes/themeProjectService.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { lendThemeSwatches } from '../../services/themes/themeSwatches.ts'
import { slidesOfActiveFile, writeSlides } from '../editorStore/slideWrites.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { currentProjectPath } from './currentProject.ts'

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

function targetSlides(get: EditorGet, fileId?: string): StoreSlide[] {
  if (fileId) return get().slides.filter((slide) => slide.fileId === fileId)
  const own = slidesOfActiveFile(get())
  return own.length ? own : get().slides
}
/** The slides as they are on the canvas. */
function currentTargets(get: EditorGet, fileId?: string): StoreSlide[] {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  return targetSlides(get, fileId)
}

export const loadTemplates = async (theme: Theme): Promise<StoreSlide[]> =>
  applyableTemplateSlides(await loadThemeSlides(theme.projectPath))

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

async function withAddresses(template: StoreSlide, projectPath: string): Promise<StoreSlide> {
  const assets = getAssetServiceForProjectPath(projectPath)
  if (!assets) return template
  const variants = { ...template.variants }
  for (const [key, variant] of Object.entries(variants)) {
    const layers = await restoreLayerAssetUrls(variantLayers(template, key), (hash) => assets.getAssetUrl(hash))
    variants[key] = { ...variant, layers }
  }
  const primary = variants[getPrimaryKey(template)]
  return { ...template, variants, ...(primary && { layers: primary.layers }) }
}

/** A theme's records, once the swatches that they follow are in the open project. */
export async function withLentSwatches<T>(get: EditorGet, themePath: string, records: T): Promise<T> {
  const swatches = await loadThemeSwatches(themePath).catch(() => ({}))
  const { value, added } = lendThemeSwatches(records, swatches, get().swatches)
  for (const swatch of Object.values(added)) get().addSwatch(swatch)
  return value
}

/** Templates ready to be merged: their swatches, media and fonts are in the open project. */
export async function prepareTemplates(
  get: EditorGet,
  theme: Pick<Theme, 'projectPath'>,
  templates: readonly StoreSlide[],
): Promise<StoreSlide[]> {
  const lent = await withLentSwatches(get, theme.projectPath, templates)
  const projectPath = currentProjectPath(get())
  if (!projectPath) return [...lent]
  const copied = await copyAssetsForSlides(theme.projectPath, projectPath, lent).catch((error: unknown) => {
    console.warn('[themes:apply] the theme’s media could not be copied:', error)
    return []
  })
  if (copied.length) console.log('[themes:apply] copied assets:', copied)
  await ensurePourFontsReady(lent)
  return Promise.all(lent.map((template) => withAddresses(template, projectPath)))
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

/** Restyles the slides of the open file after the plan that holds at that moment. */
async function applyTemplatesNow(
  set: EditorSet,
  get: EditorGet,
  theme: Theme,
  found: readonly StoreSlide[],
  options: ApplyThemeOptions,
): Promise<void> {
  const templates = await prepareTemplates(get, theme, found)
  const { rows } = planFor(get, theme, templates, options.fileId)
  const chosen = new Map(rows.map((row) => [row.slideId, row.templateSlideId]))
  const restyled = (slides: readonly StoreSlide[]) =>
    slides.flatMap((slide) => {
      const template = templates.find(({ id }) => id === chosen.get(slide.id))
      return template ? restyle(slide, template, theme.id, options.stampThemeRef) : []
    })
  const merge = (slides: readonly StoreSlide[]) => keepLinesWhole(restyled(slides), textEngine.measure)
  const label = `Apply theme “${theme.name}”`
  const fileId = options.fileId ?? get().activeFileId
  if (!fileId || !rows.some(({ effect }) => effect === 'reproject'))
    return mergeInOneStep(set, get, label, merge, options.fileId)
  get().beginFileMutation(fileId, label)
  try {
    mergeInOneStep(set, get, label, merge, options.fileId)
    await get().runProjectionDrain(fileId, 'edit', { themeChangeConsented: true, themeId: theme.id })
  } finally {
    get().commitFileMutation()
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

const counted = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`
function askToApply(slides: readonly StoreSlide[], { themeName, counts }: ThemeApplyPlan): Promise<boolean> {
  const formats = new Set(slides.map((slide) => slide.primaryFormatId || 'default'))
  const changed = counted(counts.reproject + counts.restyle, 'slide')
  return confirmService.confirm({
    title: `Re-theme with "${themeName}"?`,
    body: `This re-themes ${changed} across ${counted(formats.size, 'format')}.`,
    confirmLabel: 'Re-theme',
  })
}
function tellResult(get: EditorGet, { themeName, counts }: ThemeApplyPlan): void {
  if (!get().fileMutationIsNext()) return
  const parts = [
    `${counts.reproject} re-flowed`,
    `${counts.restyle} re-styled`,
    ...(counts.designed ? [`${counts.designed} left as designed`] : []),
    ...(counts.untouched ? [`${counts.untouched} untouched`] : []),
  ]
  toastService.successWithAction(`"${themeName}" applied — ${parts.join(' · ')}`, {
    label: 'Undo',
    onClick: () => get().undo(),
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
