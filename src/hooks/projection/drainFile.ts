import { applyProjectionWrites, arrangementsAfter } from '../../content/projection/applyWrites.ts'
import { noticesOfDrain } from '../../content/projection/notices.ts'
import type { ProjectionTrigger } from '../../content/projection/projectionAction.ts'
import {
  drainProjections,
  type ProjectionDeps,
  type ProjectionDrainResult,
  type ProjectionWrite,
} from '../../content/projection/projectionScheduler.ts'
import { streamKeyOf, withOrigin } from '../../content/projection/streams.ts'
import { countSectionSlides } from '../../content/songs/sectionCounts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import { crossThemeAssetBoundary } from '../../services/themes/themeBoundary.ts'
import { mirrorSlides } from '../editorStore/documentMirror.ts'
import type { DrainOptions } from '../editorStore/projectionSlice.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { undoOfNewestMutation, withFileMutation } from '../editorStore/withFileMutation.ts'
import { versionedPathOf } from '../saving/restoreVersion.ts'
import { importThemeSwatchesIntoStore } from '../themes/applyTheme.ts'
import { resolveCurrentProjectPath } from '../themes/currentProject.ts'
import { waitForThemes } from '../themes/followThemes.ts'
import { buildProjectionDeps, themeIdOfFile } from './projectionDeps.ts'
import { setOfFile, slidesOfFile } from './projectedSlides.ts'

/** Somebody who goes on editing all the while is served by the drain of his next edit. */
const maxAttempts = 5

async function withThemeMedia(
  get: EditorGet,
  writes: ProjectionWrite[],
  lenders: Iterable<string>,
): Promise<ProjectionWrite[]> {
  const [themeProjectPath, ...additionalSourceProjectPaths] = lenders
  if (!writes.length || !themeProjectPath) return writes
  try {
    const layerSets = await importThemeSwatchesIntoStore(
      get,
      themeProjectPath,
      writes.map(({ layers }) => layers),
    )
    const crossing = { themeProjectPath, additionalSourceProjectPaths, layerSets, via: 'projection drain' }
    const crossed = await crossThemeAssetBoundary({ ...crossing, targetProjectPath: resolveCurrentProjectPath(get()) })
    return writes.map((write, at) => ({ ...write, layers: crossed[at]! }))
  } catch (error) {
    console.warn('[projection] theme media could not be brought across; words still poured', error)
    return writes
  }
}

async function compute(get: EditorGet, fileId: string, trigger: ProjectionTrigger, options: DrainOptions) {
  const { themeChangeConsented, slicesHold, streamKey } = options
  const appliedThemeId = themeChangeConsented ? (options.themeId ?? themeIdOfFile(get, fileId)) : undefined
  const own = buildProjectionDeps(get, fileId, appliedThemeId)
  const lenders = new Set<string>()
  const path = versionedPathOf(fileId)
  const deps: ProjectionDeps = {
    ...own,
    async resolveTemplate(slide, key) {
      const template = await own.resolveTemplate(slide, key)
      if (template?.themeProjectPath) lenders.add(template.themeProjectPath)
      return template
    },
    // Not for every corrected word: the few versions that are kept would all be of the last minutes.
    ...(path && (trigger === 'load' || themeChangeConsented) && { snapshot: () => fileVersions.snapshot(path) }),
  }
  const currentThemeId = appliedThemeId ?? themeIdOfFile(get, fileId)
  const slides = slidesOfFile(get(), fileId).filter((slide) => !streamKey || streamKeyOf(slide) === streamKey)
  const result = await drainProjections({ slides, trigger, deps, currentThemeId, themeChangeConsented, slicesHold })
  return { ...result, writes: await withThemeMedia(get, result.writes, lenders) }
}

function noteResult(set: EditorSet, get: EditorGet, fileId: string, result: ProjectionDrainResult): void {
  const hasWrite = (place: VariantAddress) =>
    result.writes.some(({ slideId, variantKey }) => slideId === place.slideId && variantKey === place.variantKey)
  setOfFile(set, fileId, {
    staleProjections: [],
    projectionNotices: noticesOfDrain(result, hasWrite),
    erodedSlides: result.eroded,
  })
  const refused = result.verdicts.find(({ action }) => action === 'refuse-edit')
  if (refused) get().canEditContentSource(refused.slideId, refused.variantKey)
}

function writeResult(set: EditorSet, get: EditorGet, fileId: string, result: ProjectionDrainResult): void {
  const { writes, removedSlideIds, retyped } = result
  const before = slidesOfFile(get(), fileId)
  const detach = (slide: StoreSlide) =>
    retyped
      .filter(({ slideId }) => slideId === slide.id)
      .reduce((next, { variantKey }) => withOrigin(next, variantKey, 'detached'), slide)
  const written = applyProjectionWrites(before.map(detach), writes)
  const counted = countSectionSlides(
    written.filter(({ id }) => !removedSlideIds.includes(id)),
    before,
  )
  const slides = written.map((slide) => counted.find(({ id }) => id === slide.id) ?? slide)
  set((state) => ({
    slides: state.slides.flatMap((slide) => (slide === before[0] ? slides : before.includes(slide) ? [] : slide)),
    isDirty: true,
  }))
  // Slides that kept their words can have a new number in their section.
  const changed = slides.filter((slide) => !before.includes(slide))
  mirrorSlides(
    get,
    changed.map(({ id }) => id),
    before,
  )
  const { activeSlideId, selectedLayerIds, files } = get()
  if (writes.some(({ slideId }) => slideId === activeSlideId)) {
    get().reloadWorkingCopy()
    set({ selectedLayerIds: selectedLayerIds.filter((id) => get().layers.some((layer) => layer.id === id)) })
  }
  const arrangements = files.find(({ id }) => id === fileId)?.arrangements
  if (arrangements?.length && (removedSlideIds.length || slides.length > before.length))
    get().setFileArrangements(fileId, arrangementsAfter(arrangements, writes, removedSlideIds))
  // The user stays near the words that he was at.
  const neighbour = slides
    .slice(
      0,
      slides.findIndex(({ id }) => id === activeSlideId),
    )
    .findLast(({ id }) => !removedSlideIds.includes(id))
  if (neighbour && removedSlideIds.includes(activeSlideId ?? '')) void get().setActiveSlide(neighbour.id)
  get().deleteSlides(removedSlideIds)
  get().triggerAutoSave?.()
}

function applyResult(set: EditorSet, get: EditorGet, fileId: string, result: ProjectionDrainResult): void {
  noteResult(set, get, fileId, result)
  const count = new Set(result.writes.map(({ slideId }) => slideId)).size
  if (!count && !result.removedSlideIds.length) return
  withFileMutation(get, fileId, count === 1 ? 'Re-flow slide' : `Re-flow ${count} slides`, () =>
    writeResult(set, get, fileId, result),
  )
  const told = result.verdicts.find(({ action }) => action === 'reproject-loud')
  const undo = { label: 'Undo', onClick: undoOfNewestMutation(get, fileId) }
  if (told) toastService.successWithAction(`${told.note} (${count} ${count === 1 ? 'slide' : 'slides'})`, undo)
}

/** All that a layout depends on or replaces; pictures and names may change meanwhile. */
function standOf(get: EditorGet, fileId: string): unknown[] {
  get().recordProjectedStyleEdits()
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  return slidesOfFile(get(), fileId).flatMap(({ id, contentSource, styleOverrides, variants }) =>
    contentSource
      ? [id, contentSource, styleOverrides, ...Object.values(variants).flatMap((one) => [one.layers, one.projection])]
      : id,
  )
}

/** Lays out anew what needs it. A result is never written over edits that came while it was worked out. */
export async function drainFile(
  set: EditorSet,
  get: EditorGet,
  fileId: string,
  trigger: ProjectionTrigger,
  options: DrainOptions,
): Promise<void> {
  await waitForThemes()
  for (let attempt = 0; attempt < maxAttempts; attempt++) {
    const stand = standOf(get, fileId)
    const result = await compute(get, fileId, trigger, options)
    const now = standOf(get, fileId)
    if (now.length === stand.length && now.every((part, at) => part === stand[at]))
      return applyResult(set, get, fileId, result)
  }
}
