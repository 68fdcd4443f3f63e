import { useMemo } from 'react'
import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'

export interface SlideSummary {
  id: string
  name: string
  dimensions: Size
  /** Always empty: whoever wants the layers reads the store. */
  layers: never[]
  background: { color: string }
  slideType?: string
}
const groundColor = '#1e1e1e'

const activeSlide = (state: EditorState) =>
  state.slidesEnabled ? state.slides.find(({ id }) => id === state.activeSlideId) : undefined
function activeVariant(state: EditorState) {
  const slide = activeSlide(state)
  const key = slide && findVariantKey(slide, placeKey(activePlace(state)))
  return key ? slide.variants[key] : undefined
}

/** The open slide's size and ground. The same object until one of its values changes. */
export function useActiveSlideSummary(): SlideSummary | null {
  const id = useEditorStore((state) => activeSlide(state)?.id)
  const name = useEditorStore((state) => activeSlide(state)?.name ?? '')
  const slideType = useEditorStore((state) => activeSlide(state)?.slideType)
  const ownSize = useEditorStore((state) => activeVariant(state)?.canvasSize)
  const baseSize = useEditorStore((state) => state.baseCanvasSize)
  const color = useEditorStore((state) => activeVariant(state)?.backgroundColor || state.backgroundColor || groundColor)
  return useMemo(() => {
    if (id === undefined) return null
    const dimensions = ownSize ?? baseSize ?? { width: 1920, height: 1080 }
    return { id, name, dimensions, layers: [], background: { color }, ...(slideType && { slideType }) }
  }, [id, name, slideType, ownSize, baseSize, color])
}
