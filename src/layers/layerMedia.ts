import type { Fill } from '../fills/fill.ts'
import type { Layer } from './layer.ts'

export interface LayerMediaSource {
  kind: 'image' | 'video'
  src: string
}

const firstSource = (fills: readonly Fill[], kind: LayerMediaSource['kind']): LayerMediaSource | null => {
  const fill = fills.find((one) => one.visible !== false && one.type === kind && one[kind]?.src)
  return fill ? { kind, src: fill[kind]!.src! } : null
}

/** The picture or video that a layer shows; a picture counts before a video. */
export function getLayerMediaSource(layer: Layer | null | undefined): LayerMediaSource | null {
  if (!layer) return null
  const { shape, text, vector } = layer
  const fills = shape?.fills ?? text?.fills ?? vector?.fills ?? layer.fills ?? []
  const painted = firstSource(fills, 'image') ?? firstSource(fills, 'video')
  if (painted) return painted
  const src = (layer.type === 'image' && layer.image?.src) || shape?.imageFill?.src
  return src ? { kind: 'image', src } : null
}
