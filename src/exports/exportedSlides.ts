import type { ResolveScope } from '../fills/resolveValue.ts'
import { slidesOfFile } from '../hooks/saving/fileContent.ts'
import type { EditorState } from '../hooks/editorStore/state.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { hasColor, variantBackgroundEnabled } from '../previews/stillStamps.ts'
import type { StoreFile, StoreSlide } from '../model/records.ts'
import { getVariantKey, type VariantKey, type VariantKeyParts } from '../model/variantKeys.ts'
import { getVariantLayers } from '../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../model/variantPlaces.ts'
import { isPreviewOnly } from './ExportManager.ts'

/** A slide as it leaves the program, in one language, format and snapshot. */
export interface ExportedSlide {
  slideId: string
  /** Within its file, from 1. */
  slideNumber: number
  slideName: string
  /** With the language asked for, also where the slide has no layout of its own for it. */
  variantKey: VariantKey
  languageCode: string
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundEnabled: boolean
  backgroundUrl?: string
  /** What its bound texts read, in place of what is live in the window. */
  resolveScope?: ResolveScope
}

/** Without a colour of its own a slide stands on black, as on every output: on white its words would be lost. */
export const opaqueGround = ({
  backgroundEnabled,
  backgroundColor,
  backgroundUrl,
}: Pick<ExportedSlide, 'backgroundEnabled' | 'backgroundColor' | 'backgroundUrl'>) => ({
  backgroundEnabled: true,
  backgroundColor: (backgroundEnabled && backgroundColor) || '#000000',
  backgroundUrl: backgroundEnabled ? backgroundUrl : undefined,
})

/** The slides of a file that are made to be seen, each with its number. */
export const slidesForExport = (state: EditorState, fileId: string): { slide: StoreSlide; slideNumber: number }[] =>
  slidesOfFile(state, fileId)
    .toSorted((a, b) => a.order - b.order)
    .map((slide, position) => ({ slide, slideNumber: position + 1 }))
    .filter(({ slide }) => !slide.previewOnly)

function variantFor(slide: StoreSlide, place: VariantKeyParts): VariantKey | null {
  const inLanguage = (languageCode: string) => findVariantKey(slide, placeKey({ ...place, languageCode }))
  return inLanguage(place.languageCode) ?? inLanguage(slide.primaryLanguage)
}

/** Without the slides that the format or the snapshot lacks. Reads what is stored: save the working copy first. */
export function exportedSlides(state: EditorState, file: StoreFile, place: VariantKeyParts): ExportedSlide[] {
  const isOn = file.presentationSettings?.['backgroundEnabled']
  return slidesForExport(state, file.id).flatMap(({ slide, slideNumber }) => {
    const key = variantFor(slide, place)
    const variant = key && slide.variants[key]
    if (!variant) return []
    const { backgroundColor, backgroundUrl, canvasSize } = variant
    return {
      slideId: slide.id,
      slideNumber,
      slideName: slide.name || `Slide ${slideNumber}`,
      variantKey: getVariantKey(place.languageCode, place.formatId, place.snapshotId),
      languageCode: place.languageCode,
      layers: getVariantLayers(slide, key).filter((layer) => !isPreviewOnly(layer)),
      canvasSize,
      // A presentation whose colours were switched off and on again has them on for slides without one too.
      backgroundEnabled:
        (hasColor(backgroundColor) || Boolean(backgroundUrl)) &&
        variantBackgroundEnabled(variant, typeof isOn === 'boolean' ? isOn : undefined),
      ...(backgroundColor && { backgroundColor }),
      ...(backgroundUrl && { backgroundUrl }),
    }
  })
}
