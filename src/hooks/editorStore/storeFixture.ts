import { createShapeLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { initialCoreFields } from './coreFields.ts'
import { initialHistoryFields } from './historyPlaces.ts'

/** Small records for the store's tests. */
export const box = (id: string, fields: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  name: id,
  zIndex: 0,
  ...fields,
})

export function slideOf(
  id: string,
  variants: Record<string, Layer[]>,
  fields: Partial<StoreSlide> = {},
  canvasSize = { width: 1920, height: 1080 },
): StoreSlide {
  const made = Object.entries(variants).map(([address, layers]) => {
    const [language, format] = address.split('.') as [string, string]
    return [getVariantKey(language, format, 'main'), createMainVariant(language, format, layers, canvasSize)] as const
  })
  const [, first] = made[0]!
  return {
    id,
    name: id,
    order: 0,
    fileId: 'f',
    createdAt: 0,
    primaryLanguage: first.languageCode,
    primaryFormatId: first.formatId,
    layers: first.layers,
    variants: Object.fromEntries(made),
    ...fields,
  }
}

/** A store with these slides, the first of them open. */
export function openSlides(slides: StoreSlide[]): void {
  const [first] = slides
  useEditorStore.setState({
    ...initialCoreFields(),
    ...initialHistoryFields(),
    fileUndoStack: [],
    fileRedoStack: [],
    fileEditCounts: {},
    openFileMutation: null,
    slidesEnabled: true,
    activeFileId: 'f',
    activeSlideId: first?.id ?? null,
    activeLanguageCode: first?.primaryLanguage ?? 'en',
    activeFormatId: first?.primaryFormatId ?? 'hd',
    slides: slides.map((slide, order) => ({ ...slide, order })),
  })
  if (first) useEditorStore.getState().reloadWorkingCopy()
}
