import type { Layer } from '../../../layers/layer.ts'
import { DEFAULT_CANVAS_SIZE, normalizeFormatId } from '../../../model/canvasFormats.ts'
import { normalizeCanvasFormat } from '../../../model/formatLists.ts'
import { guessSlideFormat } from '../../../model/formatOfSize.ts'
import { randomBase36 } from '../../../model/ids.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { createMainVariant } from '../../../model/slides.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import type { LegacyManifestDesign } from '../../saving/legacyAutoSave.ts'
import { mirrorSlides } from '../documentMirror.ts'
import { refitView } from '../ports.ts'
import type { EditorGet, EditorSet, SliceCreator } from '../state.ts'
import { enterVariant } from '../workingCopy.ts'
import { adaptManifestLayers } from './manifestAdapter.ts'

/** From a project of single designs to one of slides. */
export interface SlideModeActions {
  /** Makes the design on the canvas the first slide. Nothing happens once there are slides. */
  enableSlidesSystem(): void
  /** One slide for each design; the caller turns slides on. */
  migrateDesignsToSlides(): void
}
const english = { code: 'en', name: 'English', nativeName: 'English' }

function slideOfDesign(design: LegacyManifestDesign | undefined, layers: readonly Layer[], order: number) {
  const size = design?.dimensions ?? { ...DEFAULT_CANVAS_SIZE }
  const guess = guessSlideFormat(size, 'original')
  const format = normalizeCanvasFormat({ ...guess, ...size, id: normalizeFormatId(guess.id) })
  const variant = createMainVariant('en', format.id, layers, size)
  const { color, enabled } = design?.background ?? {}
  const slide: StoreSlide = {
    id: `slide_${Date.now()}_${order}_${randomBase36(9)}`,
    name: design?.name || `Slide ${order + 1}`,
    order,
    createdAt: Date.now(),
    primaryFormatId: format.id,
    primaryLanguage: 'en',
    layers: variant.layers,
    variants: {
      [getVariantKey('en', format.id, 'main')]: { ...variant, ...(enabled && color && { backgroundColor: color }) },
    },
  }
  return { slide, format }
}

function enableSlides(set: EditorSet, get: EditorGet): void {
  const { slidesEnabled, slides, layers, manifest, activeDesignId, activeFileId, availableLanguages } = get()
  if (slidesEnabled) return
  if (slides.length) {
    set({ slidesEnabled: true })
    return
  }
  if (!layers.length) return
  const design = manifest?.designs.find((one) => one.id === activeDesignId)
  const { slide: made, format } = slideOfDesign(design, layers, 0)
  const slide: StoreSlide = { ...made, fileType: 'design', ...(activeFileId && { fileId: activeFileId }) }
  set({
    slidesEnabled: true,
    slides: [slide],
    availableFormats: [format],
    availableLanguages: availableLanguages.length ? availableLanguages : [english],
  })
  mirrorSlides(get, [slide.id], [])
  const place = { languageCode: 'en', formatId: format.id, snapshotId: 'main' }
  enterVariant(set, get, { slideId: slide.id, ...place }, { setAddress: true })
  refitView(get)
}

function migrateDesigns(set: EditorSet, get: EditorGet): void {
  const { manifest, activeDesignId, layers } = get()
  if (!manifest) return
  const slides = manifest.designs.map((design, order) => {
    const own = design.id === activeDesignId ? layers : adaptManifestLayers(design)
    return slideOfDesign(design, own, order).slide
  })
  set({ slides, activeSlideId: slides[0]?.id ?? null })
}

export const createSlideModeSlice: SliceCreator<SlideModeActions> = (set, get) => ({
  enableSlidesSystem: () => enableSlides(set, get),
  migrateDesignsToSlides: () => migrateDesigns(set, get),
})
