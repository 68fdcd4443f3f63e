import { noticesOfSlide, type ProjectionNotice } from '../../content/projection/notices.ts'
import type { ImpossibleReason, ProjectionTrigger } from '../../content/projection/projectionAction.ts'
import type { ErodedSlide } from '../../content/projection/projectionScheduler.ts'
import type { SongWriteBack } from '../../content/projection/songSource.ts'
import { streamKeyOf, withOrigin } from '../../content/projection/streams.ts'
import type { Layer } from '../../layers/layer.ts'
import { toastService } from '../../services/app/toastService.ts'
import { findSpineStamp } from '../../model/contentRules.ts'
import type { StaleProjection } from '../../model/contentSourceHeals.ts'
import type { ContentSource, StoreSlide } from '../../model/records.ts'
import type { VariantAddress, VariantKey } from '../../model/variantKeys.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { recordProjectedStyleEdits } from '../projection/canvasEdits.ts'
import { findPlace, setOfFile, slidesOfFile } from '../projection/projectedSlides.ts'
import {
  commitContentSourceEdits,
  commitSongSourceWriteBacks,
  type CommitOutcome,
  type ContentEdit,
} from '../projection/sourceEdits.ts'
import { writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'
import { withFileMutation } from './withFileMutation.ts'

export interface DrainOptions {
  /** The user asked for the theme: the one named, else the file's. */
  themeChangeConsented?: boolean
  themeId?: string | undefined
  /** Lays out only this stream. */
  streamKey?: string
  /** The slides' slices were moved with the words. */
  slicesHold?: boolean
}
export interface ProjectionFileLists {
  staleProjections: StaleProjection[]
  projectionNotices: ProjectionNotice[]
  erodedSlides: ErodedSlide[]
  erosionRecovery: { slideId: string; contentSource: ContentSource }[]
}
type ByFile = { [Name in keyof ProjectionFileLists]: Record<string, ProjectionFileLists[Name]> }
export interface RefuseEditPrompt extends VariantAddress {
  slideName: string
  reason: ImpossibleReason
  note: string
}

/** Keeps slides that were laid out from words in step with them. */
export interface ProjectionSlice extends ByFile {
  /** The file whose slides are being laid out. */
  projectionDraining: string | null
  refuseEditPrompt: RefuseEditPrompt | null
  /** What the canvas shows over its layers while a style is tried out, by layer id. */
  previewStyleOverlay: Record<string, Partial<Layer>> | null
  setPreviewStyleOverlay(overlay: ProjectionSlice['previewStyleOverlay']): void
  recordStaleProjections(fileId: string, stale: StaleProjection[]): void
  /** Never fails: what can't be laid out stays as it is, with a notice. */
  runProjectionDrain(fileId: string, trigger?: ProjectionTrigger, options?: DrainOptions): Promise<void>
  /** False asks the user what to do instead. */
  canEditContentSource(slideId: string, variantKey?: VariantKey): boolean
  dismissRefuseEditPrompt(): void
  detachVariantForEditing(slideId: string, variantKey: VariantKey, message?: string): void
  spineSlideState(
    slideId: string,
    variantKey?: VariantKey,
  ): { variantKey: VariantKey; state: 'projected' | 'detached' } | null
  detachSlideToDesign(slideId: string, variantKey?: VariantKey): void
  reattachSlideToSource(slideId: string, variantKey?: VariantKey): Promise<boolean>
  /** Takes in what was done on the canvas since the last step. */
  recordProjectedStyleEdits(): void
  commitContentSourceText(slideId: string, variantKey: VariantKey, slot: string, text: string): CommitOutcome
  commitContentSourceEdits(edits: readonly ContentEdit[]): CommitOutcome
  commitSongSourceWriteBacks(runs: readonly SongWriteBack[]): CommitOutcome
  /** Answers for how many slides an earlier version has the words. */
  findErosionRecovery(fileId: string, filePath: string): Promise<number>
  recoverErodedSource(slideId: string, source: ContentSource): Promise<void>
  clearProjectionNotices(fileId: string): void
}

export const projectionNoticesForFile = (state: EditorState, fileId: string): ProjectionNotice[] =>
  slidesOfFile(state, fileId).flatMap((slide) => noticesOfSlide(slide, state.projectionNotices[fileId]))

const erosion = () => import('../projection/erosion.ts')
const hasProjection = ({ contentSource, variants }: StoreSlide) =>
  contentSource !== undefined || Object.values(variants).some(({ layers }) => findSpineStamp(layers))

async function drain(
  set: EditorSet,
  get: EditorGet,
  fileId: string,
  trigger: ProjectionTrigger,
  options: DrainOptions,
) {
  set({ projectionDraining: fileId })
  try {
    await (await import('../projection/drainFile.ts')).drainFile(set, get, fileId, trigger, options)
  } catch (error) {
    console.warn('[projection] drain failed; every slide still renders as saved', error)
    const note = 'This slide could not be checked against its words on this build.'
    const projectionNotices = (get().staleProjections[fileId] ?? []).map(
      ({ slideId, variantKey, reason }): ProjectionNotice => ({
        slideId,
        variantKey,
        note,
        kind: reason === 'spine-eroded' ? 'eroded' : 'stale',
      }),
    )
    if (projectionNotices.length) setOfFile(set, fileId, { projectionNotices })
  } finally {
    if (get().projectionDraining === fileId) set({ projectionDraining: null })
  }
}

function canEditContentSource(set: EditorSet, get: EditorGet, slideId: string, variantKey?: VariantKey): boolean {
  const slide = get().slides.find(({ id }) => id === slideId)
  const notices = slide?.contentSource ? noticesOfSlide(slide, get().projectionNotices[slide.fileId ?? '']) : []
  const notice = notices.find((one) => one.impossible && (!variantKey || one.variantKey === variantKey))
  if (!notice) return true
  const slideName = slide!.name || 'This slide'
  set({
    refuseEditPrompt: {
      slideId,
      variantKey: notice.variantKey,
      slideName,
      reason: notice.impossible!,
      note: notice.note,
    },
  })
  return false
}

function detach(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  variantKey: VariantKey | undefined,
  message: string,
): void {
  const { fileId } = findPlace(get(), slideId, variantKey)?.slide ?? {}
  withFileMutation(get, fileId, 'Detach slide to a design', () => {
    const place = findPlace(get(), slideId, variantKey)
    if (place?.slide.variants[place.key]!.projection?.origin !== 'projected') return
    writeSlides(set, get, [withOrigin(place.slide, place.key, 'detached')], { refuseEditPrompt: null })
    get().triggerAutoSave?.()
    toastService.info(message)
  })
}

function reattachedMessage(get: EditorGet, fileId: string, { slideId, variantKey }: VariantAddress): string {
  const notice = get().projectionNotices[fileId]?.find(
    (one) => one.slideId === slideId && one.variantKey === variantKey,
  )
  if (!notice)
    return 'Re-attached to its words, but nothing was re-flowed — the slide still shows the design you edited. Apply your theme to re-flow it.'
  const why = notice.note[0]!.toLowerCase() + notice.note.slice(1)
  return `Re-attached, but this build could not re-flow it yet — ${why} The slide still shows the design you edited.`
}

async function reattach(set: EditorSet, get: EditorGet, slideId: string, wanted?: VariantKey): Promise<boolean> {
  const { origin, key: variantKey, slide } = findPlace(get(), slideId, wanted) ?? {}
  if (origin !== 'detached' || !slide?.fileId || !variantKey) return false
  const { fileId } = slide
  const now = () => findPlace(get(), slideId, variantKey)?.slide
  get().beginFileMutation(fileId, 'Re-attach slide to its words')
  const edited = now()!.variants[variantKey]!.layers
  writeSlides(set, get, [withOrigin(now()!, variantKey, 'projected')])
  get().recordStaleProjections(fileId, [{ slideId, variantKey, reason: 'content-changed' }])
  const { themeId } = slide.variants[variantKey]!.projection!
  await get().runProjectionDrain(fileId, 'edit', { themeChangeConsented: true, themeId, streamKey: streamKeyOf(slide) })
  get().commitFileMutation()
  get().triggerAutoSave?.()
  if (now()?.variants[variantKey]?.layers === edited)
    toastService.info(reattachedMessage(get, fileId, { slideId, variantKey }))
  else toastService.success('Re-attached. This slide follows its words and the theme again.')
  return true
}

export const createProjectionSlice: SliceCreator<ProjectionSlice> = (set, get) => ({
  staleProjections: {},
  projectionNotices: {},
  erodedSlides: {},
  erosionRecovery: {},
  projectionDraining: null,
  refuseEditPrompt: null,
  previewStyleOverlay: null,
  setPreviewStyleOverlay: (previewStyleOverlay) => set({ previewStyleOverlay }),
  recordStaleProjections(fileId, staleProjections) {
    if (staleProjections.length || get().staleProjections[fileId]) setOfFile(set, fileId, { staleProjections })
  },
  async runProjectionDrain(fileId, trigger = 'load', options = {}) {
    if (!slidesOfFile(get(), fileId).some(hasProjection)) return get().recordStaleProjections(fileId, [])
    await withKeyLock(`projection ${fileId}`, () => drain(set, get, fileId, trigger, options))
  },
  canEditContentSource: (slideId, variantKey) => canEditContentSource(set, get, slideId, variantKey),
  dismissRefuseEditPrompt: () => set({ refuseEditPrompt: null }),
  detachVariantForEditing: (
    slideId,
    key,
    message = 'This slide is now edited as a design. Its words are kept for later.',
  ) => detach(set, get, slideId, key, message),
  spineSlideState(slideId, variantKey) {
    const place = findPlace(get(), slideId, variantKey)
    return place?.origin ? { variantKey: place.key, state: place.origin } : null
  },
  detachSlideToDesign: (slideId, key) =>
    detach(set, get, slideId, key, "This slide is a design now — it won't follow theme changes. Its words are kept."),
  reattachSlideToSource: (slideId, variantKey) => reattach(set, get, slideId, variantKey),
  recordProjectedStyleEdits: () => recordProjectedStyleEdits(set, get),
  commitContentSourceText: (slideId, variantKey, slot, text) =>
    commitContentSourceEdits(set, get, [{ slideId, variantKey, slot, text }]),
  commitContentSourceEdits: (edits) => commitContentSourceEdits(set, get, edits),
  commitSongSourceWriteBacks: (runs) => commitSongSourceWriteBacks(set, get, runs),
  findErosionRecovery: async (fileId, filePath) => (await erosion()).findErosionRecovery(set, get, fileId, filePath),
  recoverErodedSource: async (slideId, source) => (await erosion()).recoverErodedSource(set, get, slideId, source),
  clearProjectionNotices: (fileId) =>
    setOfFile(set, fileId, { projectionNotices: [], erodedSlides: [], erosionRecovery: [] }),
})
