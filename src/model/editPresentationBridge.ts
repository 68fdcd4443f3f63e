import type { StoreFile, StoreSlide } from './records.ts'

/** A presentation of its own, not the one that the open document makes. */
export const activeFileIsExistingPresentation = (
  file: Pick<StoreFile, 'fileType'> | null | undefined,
  isDrivenByDocument: boolean,
): boolean => file?.fileType === 'presentation' && !isDrivenByDocument

/** The document's slides as slides that are designed by hand from now on. */
export const promoteDocumentSlides = (slides: readonly StoreSlide[], fileId?: string | null): StoreSlide[] =>
  slides.map((slide) => {
    if (slide.source !== 'document') return slide
    const own = slide.fileId ?? fileId
    return { ...slide, source: 'design', ...(own && { fileId: own }) }
  })

export function firstPromotedSlideId(before: readonly StoreSlide[], after: readonly StoreSlide[]): string | undefined {
  const made = new Set(before.filter((slide) => slide.source === 'document').map((slide) => slide.id))
  return after.find((slide) => slide.source === 'design' && made.has(slide.id))?.id
}
