import type { EditorState } from '../editorStore/state.ts'

/** The open file's slides; the one on the canvas as it stands there. */
export const roleCheckInputFromSlides = ({
  slides,
  activeFileId,
  activeSlideId,
  layers,
}: Pick<EditorState, 'slides' | 'activeFileId' | 'activeSlideId' | 'layers'>) =>
  slides
    .filter((slide) => (slide.fileId ?? activeFileId) === activeFileId)
    .map((slide) => ({ ...slide, layers: slide.id === activeSlideId ? layers : (slide.layers ?? []) }))
