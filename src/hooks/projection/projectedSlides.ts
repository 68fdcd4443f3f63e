import type { StoreSlide } from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace } from '../editorStore/canvasSize.ts'
import type { ProjectionFileLists } from '../editorStore/projectionSlice.ts'
import type { EditorSet, EditorState } from '../editorStore/state.ts'

export const slidesOfFile = (state: EditorState, fileId: string): StoreSlide[] =>
  state.slides.filter((slide) => slide.fileId === fileId)

/** A slide with the variant that is named, else with the one that the editor would show. */
export function findPlace(state: EditorState, slideId: string | null, wanted?: VariantKey) {
  const slide = state.slides.find(({ id }) => id === slideId)
  const key = slide && findVariantKey(slide, wanted ?? placeKey(activePlace(state)))
  return slide && key ? { slide, key, origin: slide.contentSource && slide.variants[key]!.projection?.origin } : null
}

export function setOfFile(set: EditorSet, fileId: string, lists: Partial<ProjectionFileLists>): void {
  set((state) =>
    Object.fromEntries(
      Object.entries(lists).map(([name, list]) => [
        name,
        { ...state[name as keyof ProjectionFileLists], [fileId]: list },
      ]),
    ),
  )
}
