import { toastService } from '../../services/app/toastService.ts'
import { currentMediaAddress } from '../../services/document/editor/mediaNodes.ts'
import type { DocumentMedia } from '../../services/document/highlights/highlightRuns.ts'
import { enqueueHighlightSlideTask } from '../../services/document/highlights/highlightTaskQueue.ts'
import {
  highlightLabel,
  highlightTypeOfRole,
  mapHighlightTypeToSlideRole,
} from '../../services/document/highlights/highlightTypes.ts'
import type { Passage, Segment, SlideSourceRef } from '../../services/document/highlights/passages.ts'
import { createBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { sourceOfPassage } from '../../services/document/highlights/highlightChunks.ts'
import { formatSize } from '../editorStore/canvasSize.ts'
import type { CreateSlideOptions } from '../editorStore/slideSlice.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { isFileContentConfirmed } from '../saving/loadedFiles.ts'
import { useEditorStore } from '../useEditorStore.ts'
import {
  anchorOf,
  documentKeyOf,
  findDocument,
  findSlidesForSource,
  firstSlideAfter,
  followsDocument,
  presentationFileForDocument,
  slidesOfPresentation,
} from './documentSlides.ts'
import { linkPresentation, refreshScriptForDocument } from './handoff.ts'
import {
  plainLayout,
  resolveHighlightTemplate,
  spokenType,
  typedPlainLayout,
  type HighlightLayout,
} from './highlightLayouts.ts'
import { isSongFile, ownerKeyOf } from './openDocuments.ts'

const get = useEditorStore.getState

interface OfDocument {
  documentId: string
  /** Of all highlights and media that the document has now. */
  liveIds: ReadonlySet<string | null>
}
export interface HighlightRequest extends OfDocument {
  /** In document order. */
  passages: Passage[]
  /** Their slides go, as far as the passages don't say the same. */
  replaced: SlideSourceRef[]
  /** Else nothing is made unless the replaced highlights had slides. */
  isAsked: boolean
  role?: string | undefined
  /** Every slide that follows the document is made anew, and named by its place. */
  isRebuild?: boolean
  /** Where a segment's words were cut into slides, as positions in the document. */
  reportAutoCuts?: (passage: Passage, segment: Segment, positions: number[]) => void
}

/** A presentation that was opened before the document was; it takes the slides of a document that has none. */
export function adoptablePresentation(documentId: string): string | null {
  const state = get()
  const file = state.files.find(({ id }) => id === state.activeFileId)
  const isFree = file?.fileType === 'presentation' && !ownerKeyOf(state, file.id) && !isSongFile(state, file)
  const isOpen = state.activeDocumentId === documentId && !findDocument(state, documentId)?.linkId
  return isFree && isOpen && !presentationFileForDocument(state, documentId) ? file.id : null
}

async function ensureTargetFile(documentId: string): Promise<string | null> {
  const adopted = adoptablePresentation(documentId)
  if (adopted) linkPresentation(findDocument(get(), documentId)!, adopted)
  const fileId = await get().ensurePresentationForDocument(documentId)
  if (!fileId || isFileContentConfirmed(fileId)) return fileId
  await get().setActiveFile(fileId, { keepEditorMode: true })
  // Slides that were added to a file that can't be read would never be saved.
  return isFileContentConfirmed(fileId) ? fileId : null
}

const slidesFrom = ({ documentId, liveIds }: OfDocument, source: SlideSourceRef) =>
  findSlidesForSource(slidesOfPresentation(get(), documentId), source, liveIds)
const firstSlideOfAny = (request: OfDocument, sources: readonly SlideSourceRef[]): string | undefined => {
  const slides = slidesOfPresentation(get(), request.documentId)
  for (const source of sources) {
    const [first] = findSlidesForSource(slides, source, request.liveIds)
    if (first) return first.id
  }
  return undefined
}
function replacedSlides(request: HighlightRequest): StoreSlide[] {
  const all = slidesOfPresentation(get(), request.documentId)
  const found = request.isRebuild
    ? all.filter(({ sourceHighlightText }) => sourceHighlightText)
    : request.replaced.flatMap((source) => findSlidesForSource(all, source, request.liveIds))
  return [...new Set(found)].filter(followsDocument)
}

function addSlide(fileId: string, slide: CreateSlideOptions, insertBeforeSlideId: string | undefined): string {
  const setActive = get().activeFileId === fileId && !get().activeSlideId
  const place = { fileId, setActive, ...(insertBeforeSlideId && { insertBeforeSlideId }) }
  return get().createSlide({ ...slide, source: 'document', fileType: 'presentation', ...place })
}

interface Job {
  passage: Passage
  role: string
  layout: HighlightLayout
  /** Among the request's passages. */
  index: number
}
async function prepareJob(request: HighlightRequest, passage: Passage, index: number): Promise<Job> {
  const { type } = passage
  // A kind that was chosen from the menu outlasts edits of the words.
  const chosen = slidesFrom(request, passage)[0]?.designRole
  const kept = chosen && highlightTypeOfRole(chosen) === type ? chosen : undefined
  const role = request.role ?? kept ?? mapHighlightTypeToSlideRole(type)
  const wanted = { type, role, index: request.isRebuild ? index : 0 }
  const themed = await resolveHighlightTemplate(request.documentId, wanted).catch((error: unknown) => {
    console.warn('[highlight→slide] theme path threw, falling back:', error)
    return null
  })
  return { passage, role, index, layout: themed ?? (await (request.isRebuild ? typedPlainLayout : plainLayout)(type)) }
}

const stampOf = ({ passage, role }: Job, { runs }: Segment, reference: string | undefined) =>
  fingerprintOf([
    passage.type,
    role,
    runs.map(({ text, style }) => [text, style]),
    ...(reference ? [reference] : []),
  ]).slice(0, 12)

/** The slides that one segment made, when they can stay. They are taken out of `old`. */
function takeUnchanged(old: Set<StoreSlide>, stamp: string): StoreSlide[] {
  const last = [...old].findLast((slide) => anchorOf(slide).stamp === stamp)
  const same = [...old].filter((slide) => last && JSON.stringify(anchorOf(slide)) === JSON.stringify(anchorOf(last)))
  for (const slide of same) old.delete(slide)
  return same
}

/** From its last segment to its first, each before the one that follows it. Answers how many slides are new. */
function highlightToSlide(request: HighlightRequest, fileId: string, job: Job, old: Set<StoreSlide>): number {
  const { passage, role, layout } = job
  const own = slidesFrom(request, passage).filter((slide) => old.has(slide))
  const documentRef = documentKeyOf(findDocument(get(), request.documentId)!)
  let before = own.length
    ? firstSlideAfter(slidesOfPresentation(get(), request.documentId), new Set(own.map(({ id }) => id)))
    : firstSlideOfAny(request, passage.followers)
  const reference = sourceOfPassage(passage.type, passage.segments)
  // Slides that are named by their place stay so.
  const place = request.isRebuild
    ? job.index + 1
    : new RegExp(`^${highlightLabel(passage.type)} (\\d+)`).exec(own[0]?.name ?? '')?.[1]
  const laidOut = passage.segments.map((segment) => ({ segment, slides: layout.layOut(segment.runs, reference) }))
  const total = laidOut.reduce((sum, { slides }) => sum + slides.length, 0)
  let [made, number] = [0, total]
  const named = () => place && { name: `${highlightLabel(passage.type)} ${place}${total > 1 ? `.${number--}` : ''}` }
  for (const { segment, slides } of laidOut.toReversed()) {
    const { ordinal } = segment
    const stamp = stampOf(job, segment, reference)
    const anchor = passage.id && {
      sourceAnchor: { documentRef, highlightId: passage.id, ...(ordinal && { ordinal }), stamp },
    }
    const source = { designRole: role, sourceHighlightText: passage.text, ...anchor }
    request.reportAutoCuts?.(passage, segment, passage.type === 'bullets' ? [] : slides.slice(1).map(({ pos }) => pos))
    const unchanged = request.isRebuild || request.role ? [] : takeUnchanged(old, stamp)
    for (const { id } of unchanged.toReversed()) get().updateSlide(id, { ...source, ...named() })
    before = unchanged[0]?.id ?? before
    const former = request.isRebuild ? [] : own.filter((slide) => (anchorOf(slide).ordinal ?? 0) === ordinal)
    const notes = former[0]?.notes
    for (const [at, { slide, inDesignOf }] of unchanged.length ? [] : [...slides.entries()].toReversed()) {
      const more = { ...named(), ...(!at && notes && { notes }) }
      const design = former[at]?.designRole === role && inDesignOf?.(former[at])
      before = addSlide(fileId, { ...slide, ...design, ...source, ...more }, before)
      made++
    }
  }
  return made
}

function tellMade(jobs: readonly Job[], count: number): void {
  const warning = jobs.find(({ layout }) => layout.warning)?.layout.warning
  const types = [...new Set(jobs.map(({ passage }) => spokenType(passage.type)))].join(', ')
  if (warning) toastService.warning(warning)
  else toastService.success(count > 1 ? `${count} slides queued: ${types}` : `Slide queued: ${types}`)
}

async function pourHighlights(request: HighlightRequest): Promise<void> {
  const { documentId, passages, isAsked } = request
  if (!isAsked && !replacedSlides(request).length) return
  const fileId = await ensureTargetFile(documentId)
  if (!fileId) return
  const jobs: Job[] = []
  for (const [index, passage] of passages.entries()) jobs.push(await prepareJob(request, passage, index))
  // The project was closed meanwhile, or the presentation deleted.
  if (presentationFileForDocument(get(), documentId) !== fileId) return
  const made = withFileMutation(get, fileId, 'Make slides', () => {
    const old = new Set(replacedSlides(request))
    const count = jobs.toReversed().reduce((sum, job) => sum + highlightToSlide(request, fileId, job, old), 0)
    get().deleteSlides([...old].map(({ id }) => id))
    return count
  })
  refreshScriptForDocument(documentId)
  if (made && isAsked) tellMade(jobs, made)
}

function queue(task: () => Promise<void>): Promise<void> {
  return enqueueHighlightSlideTask(task).catch((error: unknown) => {
    console.error('[highlight→slide] failed:', error)
    toastService.error(`The slides could not be made: ${error instanceof Error ? error.message : 'Unknown error'}`)
  })
}

/** Makes, renews or removes the slides of highlights, as one step for undo. Never fails. */
export const createSlidesFromHighlight = (request: HighlightRequest): Promise<void> =>
  queue(() => pourHighlights(request))

export const createSlideFromMedia = (
  request: OfDocument,
  media: DocumentMedia,
  followers: SlideSourceRef[],
): Promise<void> =>
  queue(async () => {
    const { mediaId: highlightId, name, sourceUrl } = media
    const [fileId, src] = [await ensureTargetFile(request.documentId), await currentMediaAddress(media)]
    const document = findDocument(get(), request.documentId)
    if (!fileId || !document || slidesFrom(request, { id: highlightId, text: '' }).length) return
    const formatId = normalizeFormatId(get().activeFormatId)
    const canvasSize = formatSize(get(), formatId)
    const layers = [createBackgroundLayer({ ...media, src, canvasSize })]
    const slide = {
      name: name ?? sourceUrl ?? 'Picture',
      variants: { [getVariantKey(get().activeLanguageCode, formatId, 'main')]: { canvasSize, layers } },
      sourceAnchor: { documentRef: documentKeyOf(document), highlightId },
      ...(sourceUrl && { notes: sourceUrl }),
    }
    addSlide(fileId, slide, firstSlideOfAny(request, followers))
  })
