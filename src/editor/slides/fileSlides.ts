import { formatSize, getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { isStillToLoad } from '../../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createBlankSlide } from '../../model/slides.ts'

const { getState } = useEditorStore

/** The slides of the file that is open, in their order. */
export const listOpenSlides = ({ slides, activeFileId }: Pick<EditorState, 'slides' | 'activeFileId'>): StoreSlide[] =>
  slides.filter((slide) => (slide.fileId ?? activeFileId) === activeFileId).toSorted((a, b) => a.order - b.order)

/** The slides of a document lie in a presentation of its own, which is made before the first of them. */
export async function enterSlidesOfDocument(): Promise<void> {
  const { files, activeFileId } = getState()
  if (files.find(({ id }) => id === activeFileId)?.fileType !== 'document') return
  const { ensurePresentationForDocument } = await import('../../hooks/documents/handoff.ts')
  const fileId = await ensurePresentationForDocument(activeFileId!)
  if (fileId && getState().activeFileId !== fileId) await getState().setActiveFile(fileId, { keepEditorMode: true })
}

/** A blank slide at the end, in the format that is being edited. Not while the file is still being read. */
export function addSlide(): string | null {
  const state = getState()
  if (isStillToLoad(state.activeFileId)) return null
  const { activeLanguageCode: languageCode, activeFileId } = state
  const formatId = normalizeFormatId(state.activeFormatId)
  const size = state.activeSlideId ? getActiveCanvasSize(state) : formatSize(state, formatId)
  const { variants } = createBlankSlide(size, { languageCode, formatId })
  const fileType = state.files.find((file) => file.id === activeFileId)?.fileType
  return state.createSlide({ variants, ...(fileType && { fileType }), ...(activeFileId && { fileId: activeFileId }) })
}

/** One place up or down, as by dragging. */
export function moveSlideBy(slideId: string, by: 1 | -1): void {
  const slides = listOpenSlides(getState())
  const from = slides.findIndex((slide) => slide.id === slideId)
  if (from < 0 || !slides[from + by]) return
  getState().moveSlideBefore(slideId, slides[by === 1 ? from + 2 : from - 1]?.id ?? null)
}

/** The slide that goes to a gap of the list; its own two gaps change nothing. */
export function dropSlideAt(slideId: string, gap: number): void {
  const slides = listOpenSlides(getState())
  const from = slides.findIndex((slide) => slide.id === slideId)
  if (from < 0 || gap === from || gap === from + 1) return
  getState().moveSlideBefore(slideId, slides[gap]?.id ?? null)
}
