import { projectedKeysOf, withOrigin } from '../../content/projection/streams.ts'
import {
  arrangementsAfterBreak,
  mergeSlideWithPrevious,
  moveSlideBreak,
  splitSlideAtLine,
} from '../../content/songs/slideBreaks.ts'
import { linesOfVariant, placeAmongLines, splitSongLineAt } from '../../content/songs/slideLines.ts'
import type { StoreSlide } from '../../model/records.ts'
import { mirrorSlides } from '../editorStore/documentMirror.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { slidesOfFile } from '../projection/projectedSlides.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState: get, setState: set } = useEditorStore

/**
 * A break that was set by hand must outlast the next flow of the words, which counts lines by its own rule. So the slides
 * on both sides keep their place in the source, and become designs as after any edit by hand.
 */
function pinned(slide: StoreSlide, before: readonly StoreSlide[]): StoreSlide {
  const isRewritten = before.find(({ id }) => id === slide.id)?.variants !== slide.variants
  return isRewritten ? projectedKeysOf(slide).reduce((next, key) => withOrigin(next, key, 'detached'), slide) : slide
}

/** One step for undo. False where the change does not apply. */
function changeBreaks(label: string, change: (slides: StoreSlide[]) => StoreSlide[] | null): boolean {
  const { activeFileId: fileId, activeSlideId } = get()
  if (!fileId) return false
  if (activeSlideId) get().saveCurrentLayersToVariant()
  const before = slidesOfFile(get(), fileId).toSorted((one, other) => one.order - other.order)
  const after = change(before)?.map((slide) => pinned(slide, before))
  if (!after) return false
  const goneAt = before.findIndex(({ id }) => !after.some((slide) => slide.id === id))
  withFileMutation(get, fileId, label, () => {
    if (goneAt > 0 && before[goneAt]!.id === activeSlideId) void get().setActiveSlide(before[goneAt - 1]!.id)
    const first = get().slides.find((slide) => slide.fileId === fileId)
    set(({ slides }) => ({
      slides: slides.flatMap((slide) => (slide === first ? after : slide.fileId === fileId ? [] : slide)),
      isDirty: true,
    }))
    const changed = [
      ...after.filter((slide) => !before.includes(slide)),
      ...before.slice(Math.max(0, goneAt), goneAt + 1),
    ]
    mirrorSlides(
      get,
      changed.map(({ id }) => id),
      before,
    )
    get().reloadWorkingCopy()
    const arrangements = get().files.find(({ id }) => id === fileId)?.arrangements
    if (arrangements?.length) get().setFileArrangements(fileId, arrangementsAfterBreak(arrangements, before, after))
  })
  get().triggerAutoSave()
  return true
}

/** Of the slide that is being edited. `wordsBefore` are the shown words up to the place. */
export const splitOpenSlideAfter = (wordsBefore: string): boolean =>
  changeBreaks('Split slide', (slides) => {
    const slide = slides.find(({ id }) => id === get().activeSlideId)
    const key = get().getCurrentVariantKey()
    if (!slide || !key) return null
    const { lines } = linesOfVariant(slide, key)
    const { index, offset } = placeAmongLines(lines, wordsBefore)
    const broken = offset ? splitSongLineAt(slide, index, offset, lines[index]!.lyrics) : slide
    return splitSlideAtLine(slides.with(slides.indexOf(slide), broken), {
      slideId: slide.id,
      lineIndex: offset ? index + 1 : index,
    })
  })

export const mergeWithPreviousSlide = (slideId: string): boolean =>
  changeBreaks('Merge slides', (slides) => mergeSlideWithPrevious(slides, slideId))

export const moveFirstLineBack = (slideId: string): boolean =>
  changeBreaks('Move a line', (slides) => moveSlideBreak(slides, slideId, 1) ?? mergeSlideWithPrevious(slides, slideId))
