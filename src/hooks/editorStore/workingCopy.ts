import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat, sameFormat } from '../../model/canvasFormats.ts'
import { normalizeCanvasFormat } from '../../model/formatLists.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { findVariantKey, placeKey, type VariantPlace } from '../../model/variantPlaces.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { storeSyncOrigin } from '../../services/collabDocument/origins.ts'
import { refreshCollabProjection } from '../collabDocument/documentRegistry.ts'
import { getProjectedDocument } from '../collabDocument/editorStoreBridge.ts'
import { formatSize } from './canvasSize.ts'
import { fileIdOf, mirrorSlides } from './documentMirror.ts'
import { withFormat } from './formatVariants.ts'
import { currentPlace, leaveHistory, samePlace } from './historyPlaces.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'
import { withoutTextEditing } from './textEditing.ts'

/**
 * The slide with the main variant that it lacks: the same language's design, laid out as for every new format, since on a
 * narrow canvas words would stand outside, where nobody finds them.
 */
function withMissingVariant(state: EditorState, slide: StoreSlide, place: VariantPlace): StoreSlide {
  const { languageCode, formatId } = place
  const languages = Object.values(slide.variants).map((variant) => variant.languageCode)
  if (languages.includes(languageCode)) {
    const format = normalizeCanvasFormat({ ...getCanvasFormat(formatId, state.availableFormats), id: formatId })
    return withFormat(slide, {
      format,
      fromFormatId: slide.primaryFormatId,
      languageCodes: [languageCode],
      applyToAllSnapshots: false,
      reflow: { type: 'reflow', reflowOptions: { role: null } },
      linkText: false,
    })
  }
  console.warn(
    '[loadVariantLayers] No same-language variant found for',
    languageCode,
    '- creating empty variant. Available variants:',
    languages,
  )
  const key = placeKey({ ...place, snapshotId: 'main' })
  const variant = createMainVariant(languageCode, formatId, [], formatSize(state, formatId))
  return withVariantLayers({ ...slide, variants: { ...slide.variants, [key]: variant } }, key, [])
}

function reportMissingSources(layers: readonly Layer[]): void {
  const missing = layers.filter((layer) => layer.type === 'image' && !layer.image?.src)
  if (!missing.length) return
  const details = missing.map(({ id, name, image }) => ({ id, name, image }))
  console.error('[loadVariantLayers] ERROR: Image layers missing src after load!', details)
}

interface Found {
  slide: StoreSlide
  key: VariantKey
}
function findOrCreateVariant(set: EditorSet, get: EditorGet, slide: StoreSlide, place: VariantPlace): Found {
  const key =
    findVariantKey(slide, placeKey(place)) ?? findVariantKey(slide, placeKey({ ...place, snapshotId: 'main' }))
  if (key) return { slide, key }
  const next = withMissingVariant(get(), slide, place)
  set((state) => ({ slides: state.slides.map((one) => (one.id === slide.id ? next : one)) }))
  // Nobody made this as a step, so no undo may remove it under the layers that are being edited.
  mirrorSlides(get, [slide.id], [slide], storeSyncOrigin)
  return { slide: next, key: placeKey({ ...place, snapshotId: 'main' }) }
}

/** The parts of the address as the chosen key spells them: the next save must find the same variant. */
const addressOf = (place: VariantPlace, key: VariantKey): Partial<EditorState> => {
  const parts = parseVariantKey(key)
  return {
    activeSnapshotId_v2: parts?.snapshotId ?? place.snapshotId,
    ...(parts && sameFormat(parts.formatId, place.formatId) && { activeFormatId: parts.formatId }),
  }
}

function shownBackground(variant: StoreVariant): Partial<EditorState> {
  const { backgroundColor, backgroundUrl = null } = variant
  if (!backgroundColor || backgroundColor === 'transparent') return { backgroundEnabled: false, backgroundUrl }
  return { backgroundColor, backgroundEnabled: true, backgroundUrl }
}

/**
 * Makes a variant the working copy, in one store update: whoever listens never sees the layers of one place under the
 * address of another. Saves nothing; the caller does, when the place that is left survives.
 */
export function enterVariant(
  set: EditorSet,
  get: EditorGet,
  place: VariantPlace,
  options: { setAddress?: boolean } = {},
): void {
  const known = get().slides.find((slide) => slide.id === place.slideId)
  if (!known) return
  const left = leaveHistory(get)
  const { slide, key } = findOrCreateVariant(set, get, known, place)
  const variant = slide.variants[key]!
  const projected = getProjectedDocument()
  const isProjected =
    projected?.fileId === fileIdOf(get(), slide) && projected.cdoc.hasVariant({ slideId: slide.id, variantKey: key })
  const layers = isProjected
    ? projected.cdoc.getLayers({ slideId: slide.id, variantKey: key })
    : [...getVariantLayers(slide, key)]
  reportMissingSources(layers)
  const historyPlace = { ...place, ...parseVariantKey(key) }
  const isElsewhere = !samePlace(currentPlace(get()), historyPlace)
  set((state) => ({
    ...left,
    // The text has the same id in other formats, where an undo of the typing would put this one's look.
    ...(isElsewhere && withoutTextEditing(state)),
    ...(options.setAddress && {
      activeSlideId: place.slideId,
      activeLanguageCode: place.languageCode,
      activeFormatId: place.formatId,
    }),
    ...addressOf(place, key),
    ...shownBackground(variant),
    layers,
    selectedLayerIds: [],
    historyStack: [layers],
    historyIndex: 0,
    historyPlace,
    baseCanvasSize: variant.canvasSize,
    // The projection raises it when it applies these layers.
    renderVersion: state.renderVersion + (isProjected ? 0 : 1),
    ...legacyDesignSize(state, variant),
  }))
  if (isProjected) refreshCollabProjection()
}

/** Projects of an older kind hold a design whose size follows the canvas. */
function legacyDesignSize(state: EditorState, variant: StoreVariant): Partial<EditorState> {
  const { manifest, activeDesignId } = state as { manifest?: { designs?: { id: string }[] }; activeDesignId?: string }
  if (!manifest?.designs || !activeDesignId) return {}
  const designs = manifest.designs.map((design) =>
    design.id === activeDesignId ? { ...design, dimensions: variant.canvasSize } : design,
  )
  return { manifest: { ...manifest, designs } } as Partial<EditorState>
}
