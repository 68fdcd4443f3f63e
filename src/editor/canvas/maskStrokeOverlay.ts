import { isPaintableMask } from '../../layers/layerMasks.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerMask, MaskStroke, Size } from '../../layers/mask.ts'

export interface PendingMaskStroke {
  layerId: string
  maskId: string
  stroke: MaskStroke
  /** The space in which the stroke's points count. */
  bounds: Size
}
let pending: PendingMaskStroke | null = null
let revision = 0
const listeners = new Set<() => void>()
const change = (next: PendingMaskStroke | null) => {
  pending = next
  revision++
  for (const listener of Array.from(listeners)) listener()
}

/** The stroke that a brush is painting into a mask. Readers compare the revision. */
export const maskStrokeOverlay = {
  get: (): PendingMaskStroke | null => pending,
  getRevision: (): number => revision,
  set: (next: PendingMaskStroke): void => change(next),
  /** Into the same list: whoever keeps it must copy it. */
  addPoint(x: number, y: number): void {
    if (!pending) return
    pending.stroke.points.push(x, y)
    change(pending)
  },
  clear(): void {
    if (pending) change(null)
  },
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

const withStroke = (mask: LayerMask, { stroke, bounds }: PendingMaskStroke): LayerMask => ({
  ...mask,
  brushSource: {
    base: 'reveal',
    ...mask.brushSource,
    originalBounds: mask.brushSource?.originalBounds ?? bounds,
    strokes: [...(mask.brushSource?.strokes ?? []), { ...stroke, points: [...stroke.points] }],
  },
})

/** The layers as if the stroke had ended. The same list where it would change nothing. */
export function withPendingMaskStroke(layers: Layer[], stroke: PendingMaskStroke | null): Layer[] {
  if (!stroke || stroke.stroke.points.length < 2) return layers
  const layer = layers.find(({ id }) => id === stroke.layerId)
  const mask = layer?.masks?.find(({ id }) => id === stroke.maskId)
  if (!layer || !mask || !isPaintableMask(mask)) return layers
  const masks = layer.masks!.map((one) => (one === mask ? withStroke(mask, stroke) : one))
  return layers.map((one) => (one === layer ? { ...layer, masks } : one))
}
