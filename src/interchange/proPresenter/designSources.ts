import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { inSlideOrder, leaveOpenSlide } from '../../hooks/saving/openFileView.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { variantBackgroundEnabled } from '../../previews/stillStamps.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import type { HeskSlide, HeskSlideVariant, PresentationSettings } from '../../model/records.ts'
import { getVariantKey, type VariantKey, type VariantKeyParts } from '../../model/variantKeys.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import type { ExportMode } from '../../services/proPresenter/design/analyzeLayer.ts'
import { convertDesign, type DesignSource } from '../../services/proPresenter/design/convertDesign.ts'
import { sourceFontName } from './editorSlides.ts'

const { getState } = useEditorStore

interface Slide extends Pick<
  HeskSlide,
  'id' | 'name' | 'notes' | 'previewOnly' | 'primaryLanguage' | 'primaryFormatId'
> {
  variants: Record<VariantKey, Omit<HeskSlideVariant, 'transition' | 'textBuild' | 'autoAdvance'>>
}
const isExported = (layer: Layer) => !('previewOnly' in layer && layer.previewOnly)

/** Each slide at that place; where it has none, as it was first designed. */
export function designSourcesOf(
  slides: readonly Slide[],
  settings?: PresentationSettings,
  place?: VariantKeyParts,
): DesignSource[] {
  const isBackgroundOn = settings?.['backgroundEnabled'] as boolean | undefined
  return slides.flatMap((slide, at) => {
    const { primaryLanguage, primaryFormatId, variants } = slide
    const wanted = [
      ...(place
        ? [place.languageCode, primaryLanguage].map((code) => getVariantKey(code, place.formatId, place.snapshotId))
        : []),
      getVariantKey(primaryLanguage, primaryFormatId, 'main'),
    ]
    const key = wanted.map((one) => findVariantKey(slide, one)).find(Boolean)
    const variant = key ? variants[key] : Object.values(variants)[0]
    if (!variant || slide.previewOnly) return []
    const background = { color: variant.backgroundColor, url: variant.backgroundUrl }
    return {
      id: slide.id,
      name: slide.name || `Slide ${at + 1}`,
      notes: slide.notes,
      dimensions: variant.canvasSize ?? DEFAULT_CANVAS_SIZE,
      layers: variant.layers.filter(isExported),
      background: variantBackgroundEnabled(variant, isBackgroundOn) ? background : undefined,
    }
  })
}

/** A file of the editor with its newest edits, in the language, format and snapshot that are shown. */
export function openDesignSources(fileId: string | null, hasAllSnapshots = false): DesignSource[] {
  leaveOpenSlide(getState)
  const state = getState()
  const file = state.files.find(({ id }) => id === fileId)
  const place = {
    languageCode: state.activeLanguageCode,
    formatId: state.activeFormatId,
    snapshotId: state.activeSnapshotId_v2,
  }
  return (file ? inSlideOrder(slidesOfFile(state, file.id)) : []).flatMap((slide, at) => {
    const own = new Set(Object.values(slide.variants).map(({ snapshotId }) => snapshotId))
    const named = { ...slide, name: slide.name || `Slide ${at + 1}` }
    return [...(hasAllSnapshots ? own : [place.snapshotId])].flatMap((snapshotId) =>
      designSourcesOf([named], file!.presentationSettings, { ...place, snapshotId }),
    )
  })
}

export const convertOpenDesigns = (sources: readonly DesignSource[], mode: ExportMode) =>
  sources.map((source) => {
    const design = convertDesign(source, mode, buildResolverContext(getState()))
    const fontNames = new Map(source.layers.map((layer) => [layer.id, sourceFontName(layer)]))
    for (const { layerId, text } of design.texts) text.fontFamily = fontNames.get(layerId) ?? text.fontFamily
    return design
  })
