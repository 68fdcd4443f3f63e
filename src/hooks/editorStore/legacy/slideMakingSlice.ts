import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { randomBase36 } from '../../../model/ids.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import { getVariantLayers } from '../../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../../model/variantPlaces.ts'
import { openTemplateLibrary } from '../../templates/templateLibraryStore.ts'
import { activePlace, getActiveCanvasSize } from '../canvasSize.ts'
import type { EditorGet, EditorSet, SliceCreator } from '../state.ts'

/** Slides made of other things, and what they were made of. */
export interface SlideMakingActions {
  /** Older names of `createSnapshotInVariant`, `setActiveSnapshotId_v2` and `setActiveLanguageCode`. */
  createSnapshot(name: string): string
  loadSnapshot(snapshotId: string | null): void
  setActiveLanguage(languageCode: string): void
  /** Of the open slide; null is its main one. */
  createSlideFromSnapshot(snapshotId: string | null, name?: string): void
  /** Words of a document on a slide of their own, which isn't opened. Answers its id. */
  createSlideFromSelection(text: string, slideType: string, templateId?: string): string
  linkSlideToDocument(slideId: string, documentId: string, sourceRange: unknown): void
  /** Into the template library. Answers the template's id; empty for a missing slide. */
  saveAsTemplate(slideId: string, name: string, suggestedTypes: string[]): string
}
const textMarginPx = 100
const longestQuote = 30

/** The layers of a slide where the editor stands, the newest edits included. */
function shownVariant(get: EditorGet, slideId: string | null, snapshotId = get().activeSnapshotId_v2) {
  if (slideId && slideId === get().activeSlideId) get().saveCurrentLayersToVariant()
  const slide = get().slides.find((one) => one.id === slideId)
  const key = slide && findVariantKey(slide, placeKey({ ...activePlace(get()), snapshotId }))
  return key ? { slide, variant: slide.variants[key]!, layers: getVariantLayers(slide, key) } : null
}

function createFromSnapshot(get: EditorGet, snapshotId: string | null, name?: string): void {
  const found = shownVariant(get, get().activeSlideId, snapshotId ?? 'main')
  if (!found) return
  const { slide, variant, layers } = found
  // The snapshot's own place, and what a document keeps in it, stay behind.
  const { snapshotId: _place, createdAt: _made, projection: _document, snapshotName, ...look } = variant
  const { displayDurationMs, autoAdvance } = slide
  get().createSlide({
    name: name || `${slide.name} - ${snapshotName}`,
    ...(displayDurationMs !== undefined && { displayDurationMs }),
    ...(autoAdvance !== undefined && { autoAdvance }),
    variants: { [getVariantKey(look.languageCode, look.formatId, 'main')]: { ...look, layers } },
  })
}

function createFromSelection(get: EditorGet, text: string, slideType: string, templateId?: string): string {
  const canvasSize = getActiveCanvasSize(get())
  const template = templateId ? (openTemplateLibrary().getTemplateById(templateId)?.layers ?? []) : []
  const title = slideType.charAt(0).toUpperCase() + slideType.slice(1)
  const words: Layer = {
    ...createTextLayer(textMarginPx, textMarginPx, text, template),
    name: title,
    width: canvasSize.width - 2 * textMarginPx,
    height: canvasSize.height - 2 * textMarginPx,
  }
  words.text = { ...words.text!, fontSize: 48, align: 'center' }
  const { activeLanguageCode, activeFormatId } = get()
  return get().createSlide({
    name: `${title} - ${text.slice(0, longestQuote)}${text.length > longestQuote ? '...' : ''}`,
    slideType,
    setActive: false,
    variants: {
      [getVariantKey(activeLanguageCode, activeFormatId, 'main')]: { canvasSize, layers: [...template, words] },
    },
  })
}

function link(set: EditorSet, get: EditorGet, slideId: string, documentId: string, sourceRange: unknown): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide || !get().documents.some((document) => document.id === documentId)) return
  const originalText = slide.layers.find((layer) => layer.type === 'text')?.text?.content ?? ''
  const id = `link_${Date.now()}_${randomBase36(9)}`
  const made = { id, documentId, slideId, sourceRange, slideType: 'custom', originalText, createdAt: Date.now() }
  set((state) => ({ slideLinks: [...state.slideLinks, made] }))
}

export const createSlideMakingSlice: SliceCreator<SlideMakingActions> = (set, get) => ({
  createSnapshot: (name) => get().createSnapshotInVariant(name),
  loadSnapshot: (snapshotId) => get().setActiveSnapshotId_v2(snapshotId ?? 'main'),
  setActiveLanguage: (languageCode) => {
    if (get().availableLanguages.some(({ code }) => code === languageCode)) get().setActiveLanguageCode(languageCode)
  },
  createSlideFromSnapshot: (snapshotId, name) => createFromSnapshot(get, snapshotId, name),
  createSlideFromSelection: (text, slideType, templateId) => createFromSelection(get, text, slideType, templateId),
  linkSlideToDocument: (slideId, documentId, sourceRange) => link(set, get, slideId, documentId, sourceRange),
  saveAsTemplate: (slideId, name, suggestedSlideTypes) => {
    const found = shownVariant(get, slideId)
    if (!found) return ''
    const { canvasSize, backgroundColor } = found.variant
    const layers = structuredClone(found.layers) as Layer[]
    const slide = { layers, canvasSize, backgroundColor, suggestedSlideTypes }
    return openTemplateLibrary().createTemplate({ name, description: '', ...slide }).id
  },
})
