import { useEffect, useState } from 'react'
import { layersAtStep } from '../../../layers/buildSteps.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { renderControlStatePreviewBlob } from '../../../previews/ensureSlidePreviews.ts'

/** Who steps through a song needn't have each slide drawn. */
const REST_MS = 250
const stills = new WeakMap<SlideRenderState, Promise<Blob>>()

function stillOf(state: SlideRenderState): Promise<Blob> {
  const { width, height, backgroundColor, backgroundEnabled, overlayLayers = [] } = state
  const top = Math.max(0, ...state.layers.map(({ zIndex }) => zIndex)) + 1
  const above = overlayLayers.map((layer) => ({ ...layer, zIndex: layer.zIndex + top }))
  const layers = [...layersAtStep(state.layers, state.buildStep), ...above]
  const request = { layers, width, height, backgroundEnabled, ...(backgroundColor && { backgroundColor }) }
  if (!stills.has(state)) stills.set(state, renderControlStatePreviewBlob(request))
  return stills.get(state)!
}

/** A picture of what a screen shows, drawn only while somebody looks. The one before stays until it is there. */
export function useStateStill(state: SlideRenderState | null): string | null {
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    if (!state) return undefined
    let isCurrent = true
    const generatePinnedFormatPreview = () =>
      stillOf(state)
        .then((blob) => isCurrent && setUrl(URL.createObjectURL(blob)))
        .catch((error: unknown) => console.warn('[ovc] pinned-format preview generation failed:', error))
    const timer = setTimeout(generatePinnedFormatPreview, REST_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [state])
  useEffect(() => (url ? () => URL.revokeObjectURL(url) : undefined), [url])
  return state && url
}
