import { routeTextToSource } from '../../content/projection/routeText.ts'
import type { SongWriteBack } from '../../content/projection/songSource.ts'
import { isRetyped, projectedKeysOf, streamKeyOf, withOrigin, withoutSlice } from '../../content/projection/streams.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import type { DrainOptions } from '../editorStore/projectionSlice.ts'
import { writeSlides } from '../editorStore/slideWrites.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { findPlace, slidesOfFile } from './projectedSlides.ts'

export interface ContentEdit extends VariantAddress {
  slot: string
  text: string
}
export type CommitOutcome = 'unchanged' | 'blocked' | 'unroutable' | 'routed'

/** The step stays open until the slides have followed, so that words and layout are taken back together. */
function commitSources(set: EditorSet, get: EditorGet, changed: readonly StoreSlide[], options: DrainOptions): void {
  const fileId = changed[0]?.fileId
  if (!fileId) return writeSlides(set, get, changed)
  get().beginFileMutation(fileId, 'Edit the words on this slide')
  // Beginning the step has saved the canvas into its slide.
  const withSource = ({ id, contentSource, variants }: StoreSlide): StoreSlide => {
    const slide = get().slides.find((one) => one.id === id)!
    const detached = projectedKeysOf(slide).filter((key) => variants[key]?.projection?.origin === 'detached')
    return detached.reduce((next, key) => withOrigin(next, key, 'detached'), {
      ...slide,
      contentSource,
      updatedAt: Date.now(),
    } as StoreSlide)
  }
  writeSlides(set, get, changed.map(withSource))
  const stale = changed.flatMap((slide) =>
    projectedKeysOf(slide).map((variantKey) => ({ slideId: slide.id, variantKey, reason: 'content-changed' as const })),
  )
  get().recordStaleProjections(fileId, stale)
  get().triggerAutoSave?.()
  void get()
    .runProjectionDrain(fileId, 'edit', options)
    .finally(() => get().commitFileMutation())
}

/** The slides whose source the edits change; null when none of the edits has a place in a source. */
export function routeEdits(get: EditorGet, edits: readonly ContentEdit[]): StoreSlide[] | null {
  const changed = new Map<string, StoreSlide>()
  const current = (slide: StoreSlide) => changed.get(slide.id) ?? slide
  let isRouted = false
  for (const { slideId, variantKey, slot, text } of edits) {
    const place = findPlace(get(), slideId, variantKey)
    if (place?.origin !== 'projected') continue
    const own = current(place.slide).contentSource!
    const routed = routeTextToSource(withoutSlice(own), own.slice, slot, text)
    isRouted ||= routed !== 'unroutable'
    if (typeof routed === 'string') continue
    const stream = get().slides.filter(
      (slide) =>
        slide.fileId === place.slide.fileId && slide.contentSource && streamKeyOf(slide) === streamKeyOf(place.slide),
    )
    for (const slide of stream.map(current)) {
      const { slice } = slide.contentSource!
      changed.set(slide.id, {
        ...slide,
        contentSource: { ...routed.source, ...(slice && { slice: routed.moveSlice(slice) }) },
      })
    }
  }
  const isStale = (slide: StoreSlide) =>
    get().staleProjections[slide.fileId ?? '']?.some(({ slideId }) => slideId === slide.id)
  const keepRetyped = (slide: StoreSlide) =>
    projectedKeysOf(slide)
      .filter((key) => !edits.some(({ slideId }) => slideId === slide.id) && !isStale(slide) && isRetyped(slide, key))
      .reduce((next, key) => withOrigin(next, key, 'detached'), slide)
  return isRouted ? [...changed.values()].map(keepRetyped) : null
}

export function commitContentSourceEdits(set: EditorSet, get: EditorGet, edits: readonly ContentEdit[]): CommitOutcome {
  if (!edits.length) return 'unchanged'
  if (!edits.every(({ slideId, variantKey }) => get().canEditContentSource(slideId, variantKey))) return 'blocked'
  const changed = routeEdits(get, edits)
  if (!changed?.length) return changed ? 'unchanged' : 'unroutable'
  commitSources(set, get, changed, { slicesHold: true })
  return 'routed'
}

export function commitSongSourceWriteBacks(
  set: EditorSet,
  get: EditorGet,
  runs: readonly SongWriteBack[],
): Exclude<CommitOutcome, 'unroutable'> {
  if (!runs.every(({ slideIds }) => slideIds.every((id) => get().canEditContentSource(id)))) return 'blocked'
  const changed = runs.flatMap(({ runKey, fileId, source, slideIds, slices }) =>
    (fileId ? slidesOfFile(get(), fileId) : get().slides)
      .filter((slide) => slide.contentSource && streamKeyOf(slide) === runKey)
      .map((slide) => {
        const slice = slices?.[slideIds.indexOf(slide.id)] ?? slide.contentSource!.slice
        return { ...slide, contentSource: { ...withoutSlice(source), ...(slice && { slice }) } }
      }),
  )
  if (!changed.length) return 'unchanged'
  commitSources(set, get, changed, { slicesHold: runs.every(({ slices }) => slices) })
  return 'routed'
}
