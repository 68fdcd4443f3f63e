import type { OwnerNotes } from '../../services/document/highlights/highlightRuns.ts'
import { normalizeHighlightText } from '../../services/document/highlights/highlightTypes.ts'
import type { SlideSourceRef } from '../../services/document/highlights/passages.ts'
import type { EditorDocument, StoreSlide } from '../../model/records.ts'
import type { EditorState } from '../editorStore/state.ts'

/** Leads from a slide back to what it was made from. */
export interface SourceAnchor {
  documentRef: string
  /** Of a highlight or a medium. */
  highlightId: string
  ordinal?: number
  /** Of the words that it was made from: while they are the same, the slide is left alone. */
  stamp?: string
}
export const anchorOf = (slide: StoreSlide): Partial<SourceAnchor> => (slide.sourceAnchor as SourceAnchor | null) ?? {}

type Documents = Pick<EditorState, 'documents' | 'files' | 'handoffFileIdByDocumentId'>
export const findDocument = (state: Pick<EditorState, 'documents'>, id: string | null | undefined) =>
  state.documents.find((document) => document.id === id)
export const documentKeyOf = ({ linkId, id }: EditorDocument): string => linkId ?? id

export function presentationOfKey(state: Documents, key: string): string | null {
  const fileId = state.handoffFileIdByDocumentId[key]?.currentId
  return state.files.find(({ id }) => id === fileId)?.id ?? null
}
export function presentationFileForDocument(state: Documents, documentId: string | null): string | null {
  const document = findDocument(state, documentId)
  return document ? presentationOfKey(state, documentKeyOf(document)) : null
}

/** The file that a person is looking at: beside an open document, its presentation is the active file. */
export const shownFileId = ({ editorMode, files, activeDocumentId, activeFileId }: EditorState): string | null =>
  editorMode === 'document' && files.some(({ id }) => id === activeDocumentId) ? activeDocumentId : activeFileId

/** All slides of the document's presentation, in order. */
export function slidesOfPresentation(state: Documents & Pick<EditorState, 'slides'>, documentId: string): StoreSlide[] {
  const fileId = presentationFileForDocument(state, documentId)
  return fileId ? state.slides.filter((slide) => slide.fileId === fileId).toSorted((a, b) => a.order - b.order) : []
}
/** Slides that were handed over to be designed follow the document no more. */
export const followsDocument = ({ source, designRole }: StoreSlide): boolean =>
  source === 'document' && designRole !== 'blank'

/**
 * By the highlight's id, so that two with the same words don't share their slides. The words count for slides whose
 * highlight is none of `liveIds`: it had no id, or got a new one when the document came in again.
 */
export function findSlidesForSource(
  slides: readonly StoreSlide[],
  { id, text }: SlideSourceRef,
  liveIds: ReadonlySet<string | null>,
): StoreSlide[] {
  const own = slides.filter((slide) => id && anchorOf(slide).highlightId === id)
  const words = normalizeHighlightText(text)
  if (own.length || !words) return own
  const isOrphan = (slide: StoreSlide) => !liveIds.has(anchorOf(slide).highlightId ?? '')
  return slides.filter((slide) => isOrphan(slide) && normalizeHighlightText(slide.sourceHighlightText) === words)
}

export function firstSlideAfter(slides: readonly StoreSlide[], ids: ReadonlySet<string>): string | undefined {
  const first = slides.findIndex(({ id }) => ids.has(id))
  return first < 0 ? undefined : slides.slice(first).find(({ id }) => !ids.has(id))?.id
}

export interface NotePlan {
  /** Without notes, they are cleared. */
  updates: { slideId: string; notes?: string }[]
  nextApplied: Map<string, string>
}
/** Notes that the person changed on the slide stay, until the note in the document changes. */
export function planSlideNoteUpdates(
  slides: readonly StoreSlide[],
  owners: readonly OwnerNotes[],
  liveIds: ReadonlySet<string | null>,
  applied: ReadonlyMap<string, string>,
): NotePlan {
  const nextApplied = new Map<string, string>()
  for (const { ownerId: id, ownerText: text, notes } of owners) {
    const own = findSlidesForSource(slides, { id, text }, liveIds).filter((one) => !nextApplied.has(one.id))
    // The note stands below the words after the last break.
    const slide = own.find((one) => anchorOf(one).ordinal === anchorOf(own.at(-1)!).ordinal)
    if (slide) nextApplied.set(slide.id, notes)
  }
  const updates = slides.flatMap(({ id: slideId, notes: shown }) => {
    const notes = nextApplied.get(slideId)
    if (notes) return notes === shown || (shown && notes === applied.get(slideId)) ? [] : [{ slideId, notes }]
    return shown && shown === applied.get(slideId) ? [{ slideId }] : []
  })
  return { updates, nextApplied }
}
