import type { Fill, Stroke } from '../../fills/fill.ts'
import type { LayerPreview, TextStylePreview } from '../../hooks/editorStore/canvasSlice.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import type { Layer } from '../../layers/layer.ts'

/** How an interactive layer looks while it is chosen, right or wrong. */
interface StateLook {
  fills?: Fill[]
  strokes?: Stroke[]
  opacity?: number
}

/** By the state's name. */
export const looksOf = (layer: Layer): Record<string, StateLook> =>
  (layer as { states?: Record<string, StateLook> }).states ?? {}

function inState(layer: Layer, state: string): Layer {
  const look = looksOf(layer)[state]
  if (!look) return layer
  const { fills, strokes, opacity } = look
  const paint = { ...(fills && { fills }), ...(strokes && { strokes }) }
  return {
    ...layer,
    ...(opacity !== undefined && { opacity }),
    ...(layer.shape && { shape: { ...layer.shape, ...paint } }),
    ...(!layer.shape && layer.text && { text: { ...layer.text, ...paint } }),
  }
}

const inStyle = (layer: Layer, { style }: TextStylePreview): Layer =>
  layer.text ? { ...layer, text: { ...layer.text, ...style } } : layer

type Previews = Pick<EditorState, 'previewLayerState' | 'previewLayerStates' | 'previewTextStyle'>

/** The layers as a choice that isn't made yet would leave them. The same list when nothing is tried out. */
export function withPreviews(layers: Layer[], previews: Previews): Layer[] {
  const { previewLayerState: one, previewLayerStates: several, previewTextStyle: style } = previews
  const states: LayerPreview[] = [...(several ?? []), ...(one ? [one] : [])]
  if (!states.length && !style) return layers
  return layers.map((layer) => {
    const shown = states
      .filter(({ layerId }) => layerId === layer.id)
      .reduce((before, { state }) => inState(before, state), layer)
    return style?.layerId === layer.id ? inStyle(shown, style) : shown
  })
}
