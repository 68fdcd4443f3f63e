import { layerInState } from '../../content/components/stateLooks.ts'
import type { LayerPreview, TextStylePreview } from '../../hooks/editorStore/canvasSlice.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import type { Layer } from '../../layers/layer.ts'
import { livePalette } from '../../ui/theme/livePalette.ts'

const inStyle = (layer: Layer, { style }: TextStylePreview): Layer =>
  layer.text ? { ...layer, text: { ...layer.text, ...style } } : layer

type Previews = Pick<EditorState, 'previewLayerState' | 'previewLayerStates' | 'previewTextStyle'> &
  Partial<Pick<EditorState, 'previewStyleOverlay'>>

/** The layers as a choice that isn't made yet would leave them. The same list when nothing is tried out. */
export function withPreviews(layers: Layer[], previews: Previews): Layer[] {
  const { previewLayerState: one, previewLayerStates: several, previewTextStyle: style } = previews
  const overlay = previews.previewStyleOverlay ?? {}
  const states: LayerPreview[] = [...(several ?? []), ...(one ? [one] : [])]
  if (!states.length && !style && !previews.previewStyleOverlay) return layers
  return layers.map((layer) => {
    const shown = states
      .filter(({ layerId }) => layerId === layer.id)
      .reduce((before, { state }) => layerInState(before, state, livePalette.accent), {
        ...layer,
        ...overlay[layer.id],
      })
    return style?.layerId === layer.id ? inStyle(shown, style) : shown
  })
}
