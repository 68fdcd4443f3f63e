import type { Layer } from '../../layers/layer.ts'
import type { LanguageOption, StoreSlide, StoreVariant } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { filterVariantKeys, getPrimaryKey, getVariantKey } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { removeTextValueLanguage, setTextValueLanguage } from '../../text/textLanguages.ts'
import { activePlace, formatSize } from './canvasSize.ts'
import { mirrorFileLists } from './fileLists.ts'
import { slidesOfActiveFile, writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { translateAllVariants, type TranslationProgress, type TranslationResult } from './translateVariants.ts'
import { removeVariants } from './variantRemoval.ts'
import { withFileMutation } from './withFileMutation.ts'
import { writeLayers } from './write.ts'

export interface LanguageActions {
  /** One language's words of a text that holds several. */
  setLayerTextLanguage(layerId: string, languageCode: string, text: string, options?: { lock?: boolean }): void
  /** From every slide of the open file. English and the last language stay. */
  removeLanguage(languageCode: string, fallbackLanguageCode?: string): void
  /** To the list, and to every slide of the open file: with the words as they are, to be translated by hand. */
  addLanguage(language: LanguageOption): void
  addLanguageToSlide(slideId: string, languageCode: string): void
  removeLanguageFromSlide(slideId: string, languageCode: string): void
  translateAllVariants(language: LanguageOption, onProgress?: TranslationProgress): Promise<TranslationResult>
}
const baseLanguage = 'en'

function setLayerText(
  set: EditorSet,
  get: EditorGet,
  layerId: string,
  language: string,
  words: string,
  options: { lock?: boolean },
): void {
  const change = (layers: readonly Layer[], primaryLanguage: string): Layer | null => {
    const layer = layers.find((one) => one.id === layerId)
    if (layer?.type !== 'text' || !layer.text) return null
    const content = setTextValueLanguage(layer.text.content, language, words, { primaryLanguage, ...options })
    return content === layer.text.content ? null : { ...layer, text: { ...layer.text, content: content! } }
  }
  const { activeSlideId, slides } = get()
  const changed = slides.flatMap((slide) => {
    const key = findVariantKey(slide, getPrimaryKey(slide))
    const isOpen = slide.id === activeSlideId && key === findVariantKey(slide, placeKey(activePlace(get())))
    const layers = key && !isOpen ? getVariantLayers(slide, key) : []
    const next = change(layers, slide.primaryLanguage || baseLanguage)
    if (!next) return []
    return [
      withVariantLayers(
        slide,
        key!,
        layers.map((one) => (one.id === layerId ? next : one)),
      ),
    ]
  })
  if (changed.length) writeSlides(set, get, changed)
  // What is open is newest on the canvas, and saved from there.
  const primary = slides.find((slide) => slide.id === activeSlideId)?.primaryLanguage || baseLanguage
  const shown = change(get().layers, primary)
  if (shown) writeLayers(set, get, { kind: 'patch', id: layerId, patch: { text: shown.text! } })
}

/** In the words of the slide's primary variant, too. */
function withoutTextLanguage(slide: StoreSlide, language: string): StoreSlide {
  const key = findVariantKey(slide, getPrimaryKey(slide))
  if (!key) return slide
  const layers = getVariantLayers(slide, key)
  const next = layers.map((layer) => {
    const content = removeTextValueLanguage(layer.text?.content, language)
    return !layer.text || content === layer.text.content
      ? layer
      : { ...layer, text: { ...layer.text, content: content! } }
  })
  return next.some((layer, index) => layer !== layers[index]) ? withVariantLayers(slide, key, next) : slide
}

function removeLanguage(set: EditorSet, get: EditorGet, code: string, fallback = baseLanguage): void {
  const { availableLanguages } = get()
  const kept = availableLanguages.filter((language) => language.code !== code)
  if (code === baseLanguage || !kept.length) return
  const next = fallback === code ? baseLanguage : fallback
  removeVariants(set, get, {
    label: 'Remove language',
    isGone: (place) => place.languageCode === code,
    successorOf: (place) => ({ ...place, languageCode: next }),
    ...(kept.length < availableLanguages.length && { lists: { availableLanguages: kept } }),
    alsoChange: (slide) => withoutTextLanguage(slide, code),
  })
}

/** A slide that was made in another language may have nothing in English. */
function copiedLanguage(slide: StoreSlide): string {
  const hasLayers = (languageCode: string) =>
    filterVariantKeys(slide.variants, { languageCode }).some((key) => getVariantLayers(slide, key).length)
  const { primaryLanguage } = slide
  return primaryLanguage && !hasLayers(baseLanguage) && hasLayers(primaryLanguage) ? primaryLanguage : baseLanguage
}

function copiesFor(get: EditorGet, slide: StoreSlide, languageCode: string): Record<string, StoreVariant> {
  const keys = filterVariantKeys(slide.variants, { languageCode: copiedLanguage(slide) })
  if (!keys.length) {
    const formatId = get().availableFormats[0]?.id ?? 'hd'
    const variant = createMainVariant(languageCode, formatId, [], formatSize(get(), formatId))
    const key = getVariantKey(languageCode, formatId, 'main')
    return findVariantKey(slide, key) ? {} : { [key]: variant }
  }
  const now = Date.now()
  const missing = keys.flatMap((key) => {
    const source = slide.variants[key]!
    const place = { languageCode, formatId: source.formatId, snapshotId: source.snapshotId }
    if (findVariantKey(slide, placeKey(place))) return []
    const layers = structuredClone(getVariantLayers(slide, key)) as Layer[]
    return [[placeKey(place), { ...source, layers, languageCode, createdAt: now, updatedAt: now }] as const]
  })
  return Object.fromEntries(missing)
}

function addLanguageToSlide(set: EditorSet, get: EditorGet, slideId: string, languageCode: string): void {
  if (slideId === get().activeSlideId) get().saveCurrentLayersToVariant()
  const slide = get().slides.find((one) => one.id === slideId)
  const made = slide ? copiesFor(get, slide, languageCode) : {}
  if (!slide || !Object.keys(made).length) return
  withFileMutation(get, slide.fileId, 'Add language', () =>
    writeSlides(set, get, [{ ...slide, variants: { ...slide.variants, ...made } }]),
  )
  get().triggerAutoSave()
}

function removeLanguageFromSlide(set: EditorSet, get: EditorGet, slideId: string, code: string): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide) return
  const others = Object.values(slide.variants)
    .map((variant) => variant.languageCode)
    .filter((language) => language !== code)
  const next = code === baseLanguage ? others[0] : baseLanguage
  // English that stands alone is all that the slide has.
  if (!next) return
  removeVariants(set, get, {
    label: 'Remove language',
    slideId,
    isGone: (place) => place.languageCode === code,
    successorOf: (place) => ({ ...place, languageCode: next }),
  })
  if (get().activeLanguageCode === code) get().setActiveLanguageCode(next)
}

function addLanguage(set: EditorSet, get: EditorGet, language: LanguageOption): void {
  get().saveCurrentLayersToVariant()
  const listed = get().availableLanguages
  const isListed = listed.some((known) => known.code === language.code)
  const made = slidesOfActiveFile(get()).map((slide) => [slide, copiesFor(get, slide, language.code)] as const)
  const changed = made
    .filter(([, copies]) => Object.keys(copies).length)
    .map(([slide, copies]) => ({ ...slide, variants: { ...slide.variants, ...copies } }))
  // Files may list languages that no slide has yet.
  if (isListed && !changed.length) return
  withFileMutation(get, get().activeFileId, 'Add language', () => {
    writeSlides(set, get, changed, isListed ? {} : { availableLanguages: [...listed, language] })
    mirrorFileLists(get)
  })
  get().triggerAutoSave()
}

export const createLanguageSlice: SliceCreator<LanguageActions> = (set, get) => ({
  setLayerTextLanguage: (layerId, language, text, options = {}) =>
    setLayerText(set, get, layerId, language, text, options),
  removeLanguage: (code, fallback) => removeLanguage(set, get, code, fallback),
  addLanguage: (language) => addLanguage(set, get, language),
  addLanguageToSlide: (slideId, code) => addLanguageToSlide(set, get, slideId, code),
  removeLanguageFromSlide: (slideId, code) => removeLanguageFromSlide(set, get, slideId, code),
  translateAllVariants: (language, onProgress) => translateAllVariants(set, get, language, onProgress),
})
