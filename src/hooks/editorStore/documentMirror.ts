import type { EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import { localEditOrigin, storeSyncOrigin } from '../../services/collabDocument/origins.ts'
import type { StoreSlide } from '../../model/records.ts'
import { syncSlidesToCollabDocument } from '../collabDocument/slideSync.ts'
import type { EditorGet, EditorState } from './state.ts'

/** Slides without a file belong to the one that is open. */
export const fileIdOf = (state: EditorState, slide: Pick<StoreSlide, 'fileId'>): string | null =>
  slide.fileId ?? state.activeFileId

/**
 * The document's own undo must not take back slides behind the store. Only inside a file mutation do the writes join its
 * history, as the one step that undoing the mutation takes back with it.
 */
const originNow = (state: EditorState): EditOrigin => (state.openFileMutation ? localEditOrigin : storeSyncOrigin)

/** Repeats changed, new and removed slides and their order into the documents of their files, once the store has them. */
export function mirrorSlides(
  get: EditorGet,
  changedIds: readonly string[],
  previous: readonly StoreSlide[],
  origin: EditOrigin = originNow(get()),
): void {
  const state = get()
  const isChanged = (slide: StoreSlide) => changedIds.includes(slide.id)
  const changed = [...state.slides, ...previous].filter(isChanged)
  for (const fileId of new Set(changed.map((slide) => fileIdOf(state, slide)))) {
    const slides = state.slides.filter((slide) => fileIdOf(state, slide) === fileId)
    syncSlidesToCollabDocument(fileId, slides, previous, changedIds, origin)
  }
}
