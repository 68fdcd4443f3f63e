import type { StoreSlide } from '../../model/records.ts'
import { mirrorSlides } from './documentMirror.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'

/** The slides of the open file; without one, those that belong to no file. */
export const slidesOfActiveFile = ({ slides, activeFileId }: EditorState): StoreSlide[] =>
  slides.filter((slide) => (slide.fileId ?? activeFileId) === activeFileId)

/** Puts changed slides in place of the old ones, in one store update and in the documents of their files. */
export function writeSlides(
  set: EditorSet,
  get: EditorGet,
  changed: readonly StoreSlide[],
  other: Partial<EditorState> = {},
): void {
  const byId = new Map(changed.map((slide) => [slide.id, slide]))
  const previous = get().slides.filter((slide) => byId.has(slide.id))
  set((state) => ({ isDirty: true, ...other, slides: state.slides.map((slide) => byId.get(slide.id) ?? slide) }))
  if (previous.length) mirrorSlides(get, [...byId.keys()], previous)
}
