import { reflowLayers } from '../../layers/reflow/reflowLayers.ts'

import { readMaskShape } from '../../layers/broadcastMask.ts'
import type { Layer } from '../../layers/layer.ts'
import type { ReflowOptions } from '../../layers/reflow/reflowChoices.ts'
import { getCanvasFormat, normalizeFormatId, sameFormat, type CanvasFormat } from '../../model/canvasFormats.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace, formatSize } from './canvasSize.ts'
import { mirrorFileLists } from './fileLists.ts'
import { withFormat, type FormatRequest } from './formatVariants.ts'
import { refitView } from './ports.ts'
import { slidesOfActiveFile, writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { removeVariants } from './variantRemoval.ts'
import { withFileMutation } from './withFileMutation.ts'

/** The canvas formats in which the slides of the open file exist. */
export interface FormatActions {
  /** Gives every slide of the file what it lacks in the format; the format that is shown stays. */
  addFormat(
    format: CanvasFormat,
    applyToAllSnapshots?: boolean,
    reflow?: ReflowOptions,
    maskShape?: Layer,
    linkText?: boolean,
  ): void
  /** Never the last one. */
  removeFormat(formatId: string): void
  /** Only what people read: slides are kept under the id. */
  renameFormat(formatId: string, label: string): void
  addFormatVariantToSlide(slideId: string, formatId: string, layers: Layer[]): void
}

function addFormat(set: EditorSet, get: EditorGet, request: FormatRequest): void {
  get().saveCurrentLayersToVariant()
  withFileMutation(get, get().activeFileId, 'Add format', () => {
    const state = get()
    const { availableFormats, activeSlideId } = state
    const changed = slidesOfActiveFile(state).flatMap((slide) => {
      const next = withFormat(slide, request)
      return next === slide ? [] : [next]
    })
    const isListed = availableFormats.some((format) => sameFormat(format.id, request.format.id))
    const lists = isListed ? {} : { availableFormats: [...availableFormats, request.format] }
    writeSlides(set, get, changed, lists)
    if (!isListed) mirrorFileLists(get)
    const key = placeKey(activePlace(state))
    const [before, after] = [state.slides, changed].map((slides) => {
      const slide = slides.find((one) => one.id === activeSlideId)
      return slide?.variants[findVariantKey(slide, key) ?? '']
    })
    if (after && after !== before) get().reloadWorkingCopy()
  })
  get().triggerAutoSave()
}

function removeFormat(set: EditorSet, get: EditorGet, formatId: string): void {
  const { availableFormats, activeFormatId } = get()
  const kept = availableFormats.filter((format) => !sameFormat(format.id, formatId))
  const [next] = kept
  if (!next || kept.length === availableFormats.length) return
  removeVariants(set, get, {
    label: 'Remove format',
    isGone: (place) => sameFormat(place.formatId, formatId),
    successorOf: (place) => ({ ...place, formatId: next.id }),
    relay: (variant, layers) => {
      const canvasSize = { width: next.width, height: next.height }
      return { canvasSize, layers: reflowLayers(layers, variant.canvasSize, canvasSize) }
    },
    lists: { availableFormats: kept },
  })
  if (sameFormat(activeFormatId, formatId)) refitView(get)
}

function renameFormat(set: EditorSet, get: EditorGet, formatId: string, label: string): void {
  withFileMutation(get, get().activeFileId, 'Rename format', () => {
    const renamed = (format: CanvasFormat) =>
      format.id === formatId ? { ...format, label, shortLabel: label } : format
    set({ availableFormats: get().availableFormats.map(renamed) })
    mirrorFileLists(get)
  })
  get().triggerAutoSave()
}

function addFormatVariant(set: EditorSet, get: EditorGet, slideId: string, format: string, layers: Layer[]): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide) return
  const formatId = normalizeFormatId(format)
  const languageCode = slide.primaryLanguage || get().activeLanguageCode
  const key = getVariantKey(languageCode, formatId, 'main')
  if (findVariantKey(slide, key)) return
  const known = getCanvasFormat(formatId, get().availableFormats)
  const size = known ? { width: known.width, height: known.height } : formatSize(get(), formatId)
  const variant = createMainVariant(languageCode, formatId, layers, size)
  const next = { ...slide, variants: { ...slide.variants, [key]: variant } }
  writeSlides(set, get, [withVariantLayers(next, key, variant.layers)])
  get().triggerAutoSave()
}

export const createFormatSlice: SliceCreator<FormatActions> = (set, get) => ({
  addFormat: (format, applyToAllSnapshots = false, reflow, maskLayer, linkText = false) => {
    const { activeFormatId: fromFormatId, availableLanguages } = get()
    addFormat(set, get, {
      format,
      fromFormatId,
      languageCodes: availableLanguages.map((language) => language.code),
      applyToAllSnapshots,
      reflow,
      mask: maskLayer && readMaskShape(maskLayer, format, `${format.label} Mask`),
      linkText,
    })
  },
  removeFormat: (formatId) => removeFormat(set, get, formatId),
  renameFormat: (formatId, label) => renameFormat(set, get, formatId, label),
  addFormatVariantToSlide: (slideId, formatId, layers) => addFormatVariant(set, get, slideId, formatId, layers),
})
