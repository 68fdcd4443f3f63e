import type { Fill } from '../../fills/fill.ts'
import { mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { mapSlideLayers } from '../../model/variantLayers.ts'
import { writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'
import { withFileMutation } from './withFileMutation.ts'

interface FillChange {
  /** What undo calls it. */
  label: string
  slides: (state: EditorState) => readonly StoreSlide[]
  /** Only this one. */
  layerId?: string
  /** Answers the fill itself to leave it as it is. */
  change: (fill: Fill) => Fill
}

/** Changes the fills of layers, shapes and texts in every variant of the slides, and answers how many fills it changed. */
export function changeFills(set: EditorSet, get: EditorGet, options: FillChange): number {
  const { label, layerId, change } = options
  let count = 0
  const changeLayer = (layer: Layer): Layer => {
    if (layerId !== undefined && layer.id !== layerId) return layer
    return mapLayerFills(layer, (fill) => {
      const next = change(fill)
      if (next !== fill) count++
      return next
    })
  }
  // The canvas is ahead of its slide's record.
  get().saveCurrentLayersToVariant()
  const before = options.slides(get())
  const changed = before
    .map((slide) => mapSlideLayers(slide, changeLayer))
    .filter((slide, index) => slide !== before[index])
  if (!changed.length) return 0
  writeSlidesOfFiles(set, get, label, changed)
  return count
}

/** Writes slides of several files, and what is being edited of them. Each file has an undo history of its own. */
export function writeSlidesOfFiles(
  set: EditorSet,
  get: EditorGet,
  label: string,
  changed: readonly StoreSlide[],
): void {
  const now = Date.now()
  const { activeFileId } = get()
  const fileOf = (slide: StoreSlide) => slide.fileId ?? activeFileId
  for (const fileId of new Set(changed.map(fileOf))) {
    const slides = changed.filter((slide) => fileOf(slide) === fileId).map((slide) => ({ ...slide, updatedAt: now }))
    withFileMutation(get, fileId, label, () => writeSlides(set, get, slides))
  }
  if (changed.some((slide) => slide.id === get().activeSlideId)) get().reloadWorkingCopy()
  get().triggerAutoSave()
}
