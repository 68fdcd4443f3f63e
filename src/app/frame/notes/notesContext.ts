import type { EditorState } from '../../../hooks/editorStore/state.ts'

export interface NotesContext {
  slideId: string
  context: 'design' | 'document' | 'control-selected' | 'control-live'
  editable: boolean
}
export interface NotesPlace {
  editorMode: string
  activeSlideId: string | null
  /** The slide at the cursor of the document editor. */
  caretSlideId: string | null
  ovcActiveSlideId: string | null
  liveSlideId: string | null
}

/** Whose notes the window shows; null where nobody works with slides. */
export function resolveNotesContext(place: NotesPlace): NotesContext | null {
  const { editorMode, activeSlideId, caretSlideId, ovcActiveSlideId, liveSlideId } = place
  const found = (slideId: string | null, context: NotesContext['context'], editable: boolean) =>
    slideId ? { slideId, context, editable } : null
  if (editorMode === 'design') return found(activeSlideId, 'design', true)
  if (editorMode === 'document') return found(caretSlideId ?? activeSlideId, 'document', true)
  if (editorMode !== 'control') return null
  return found(ovcActiveSlideId, 'control-selected', false) ?? found(liveSlideId, 'control-live', false)
}

type Presented = Pick<EditorState, 'slides' | 'ovcLiveSlide' | 'ovcActivePresentationFile'>
export interface NotedSlide {
  id: string
  name: string
  notes?: string
}

export function findNotedSlide(state: Presented, context: NotesContext | null): NotedSlide | null {
  if (!context) return null
  const isIt = (slide: NotedSlide) => slide.id === context.slideId
  if (context.editable) return state.slides.find(isIt) ?? null
  const [live, loaded] = [state.ovcLiveSlide?.file, state.ovcActivePresentationFile]
  const files = context.context === 'control-live' ? [live, loaded] : [loaded, live]
  return files.flatMap((file) => file?.slides ?? []).find(isIt) ?? null
}
