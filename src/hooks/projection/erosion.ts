import type { ErodedSlide } from '../../content/projection/projectionScheduler.ts'
import { toastService } from '../../services/app/toastService.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { sliceContentHash, streamHashOf } from '../../model/contentFingerprints.ts'
import { findSpineStamp } from '../../model/contentRules.ts'
import type { ContentSource, HeskFile, StoreVariant } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { writeSlides } from '../editorStore/slideWrites.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { setOfFile } from './projectedSlides.ts'

const isSourceOf = (lost: ErodedSlide, source: ContentSource) =>
  source.role === lost.role &&
  (!lost.streamId || source.streamId === lost.streamId) &&
  sliceContentHash(source, streamHashOf(source)) === lost.contentHash

/** Looks through the file's versions for the very words that its eroded slides were laid out from. */
export async function findErosionRecovery(
  set: EditorSet,
  get: EditorGet,
  fileId: string,
  filePath: string,
): Promise<number> {
  const eroded = get().erodedSlides[fileId] ?? []
  if (!eroded.length) return 0
  const found = new Map<string, ContentSource>()
  for (const version of await fileVersions.list(filePath).catch(() => [])) {
    const missing = eroded.filter(({ slideId }) => !found.has(slideId))
    if (!missing.length) break
    const file = (await fileVersions.read(version.path).catch(() => null)) as Partial<HeskFile> | null
    const sources = (file?.slides ?? []).map(({ contentSource }) => contentSource).filter((one) => one !== undefined)
    for (const lost of missing) {
      const source = sources.find((one) => isSourceOf(lost, one))
      if (source) found.set(lost.slideId, source)
    }
  }
  setOfFile(set, fileId, {
    erosionRecovery: Array.from(found, ([slideId, contentSource]) => ({ slideId, contentSource })),
  })
  return found.size
}

export function recoverErodedSource(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  contentSource: ContentSource,
): void {
  const slide = get().slides.find(({ id }) => id === slideId)
  if (!slide) return
  const seeded = Object.entries(slide.variants).flatMap(([key, variant]): [string, StoreVariant][] => {
    const spine = variant.projection ? undefined : findSpineStamp(getVariantLayers(slide, key))
    const projection = { origin: 'projected' as const, contentHash: spine?.contentHash }
    return spine ? [[key, { ...variant, projection, projectionStale: 'meta-missing' }]] : []
  })
  if (!seeded.length)
    console.warn(
      '[projection] recovered a source with no tombstone to seed provenance from; the slide keeps its bake and stays a design',
    )
  const variants = { ...slide.variants, ...Object.fromEntries(seeded) }
  writeSlides(set, get, [{ ...slide, contentSource, variants, updatedAt: Date.now() }])
  const fileId = slide.fileId ?? ''
  const places = seeded.map(([variantKey]) => ({ slideId, variantKey }))
  const others = <T extends { slideId: string }>(list: readonly T[] = []) =>
    list.filter((one) => one.slideId !== slideId)
  const note = 'The words are back. Apply your theme to re-flow this slide from them.'
  setOfFile(set, fileId, {
    erodedSlides: others(get().erodedSlides[fileId]),
    projectionNotices: [
      ...others(get().projectionNotices[fileId]),
      ...places.map((place) => ({ ...place, kind: 'stale' as const, note })),
    ],
    staleProjections: places.map((place) => ({ ...place, reason: 'meta-missing' })),
  })
  get().triggerAutoSave?.()
  toastService.success('The words are back — this slide can be re-themed again.')
}
