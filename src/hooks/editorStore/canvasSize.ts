import type { Size } from '../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, sameFormat } from '../../model/canvasFormats.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import type { EditorState } from './state.ts'

/** Fields of an older kind of project that holds designs in place of slides; its own slice declares them whole. */
interface LegacyDesigns {
  manifest?: { designs?: { id: string; dimensions?: Size }[] } | null
  activeDesignId?: string | null
}
const usable = (size: Size | null | undefined): Size | null =>
  size?.width && size.height ? { width: size.width, height: size.height } : null

export type CanvasState = Pick<
  EditorState,
  'slides' | 'activeSlideId' | 'activeLanguageCode' | 'activeFormatId' | 'activeSnapshotId_v2'
>
export const activePlace = (state: Omit<CanvasState, 'slides'>) => ({
  languageCode: state.activeLanguageCode,
  formatId: state.activeFormatId,
  snapshotId: state.activeSnapshotId_v2,
})

/** The size of what is being edited. Everything that places or measures on the canvas asks here. */
function storedCanvasSize(state: CanvasState): Size {
  const slide = state.slides.find((candidate) => candidate.id === state.activeSlideId)
  const key = slide && findVariantKey(slide, placeKey(activePlace(state)))
  const { manifest, activeDesignId } = state as LegacyDesigns
  return (
    usable(key ? slide.variants[key]?.canvasSize : null) ??
    usable(slide && Object.values(slide.variants)[0]?.canvasSize) ??
    usable(manifest?.designs?.find((design) => design.id === activeDesignId)?.dimensions) ?? { ...DEFAULT_CANVAS_SIZE }
  )
}

/** A page of the website is shown down to the end of its last section. */
export function getActiveCanvasSize(state: CanvasState & Partial<Pick<EditorState, 'files' | 'activeFileId'>>): Size {
  const size = storedCanvasSize(state)
  const pageHeight = state.files?.find(({ id }) => id === state.activeFileId)?.page?.assembledHeight
  return typeof pageHeight === 'number' && pageHeight > size.height ? { ...size, height: pageHeight } : size
}

/** The size of one of the file's formats, whatever name it goes by. */
export function formatSize(state: Pick<EditorState, 'availableFormats'>, formatId: string): Size {
  const format =
    state.availableFormats.find((candidate) => candidate.id === formatId) ??
    state.availableFormats.find((candidate) => sameFormat(candidate.id, formatId))
  return usable(format) ?? { ...DEFAULT_CANVAS_SIZE }
}
export const getActiveDesignCanvasSize = (state: Parameters<typeof getActiveCanvasSize>[0]): Promise<Size> =>
  Promise.resolve(getActiveCanvasSize(state))
