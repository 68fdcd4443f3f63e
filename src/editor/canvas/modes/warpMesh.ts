import type { Layer } from '../../../layers/layer.ts'
import { dragInBox, type HandlePress } from '../handleDrag.ts'

/** Each corner of the mesh with the two points that bend the edges from there. */
export const handlesOfCorner: Record<number, readonly number[]> = { 0: [1, 4], 3: [2, 7], 12: [8, 13], 15: [11, 14] }

/** The sixteen points of a text's mesh; null without one. */
export function envelopeOf(layer: Layer | undefined): number[] | null {
  const envelope = layer?.type === 'text' && (layer.text?.['warp'] as { envelope?: unknown } | undefined)?.envelope
  return Array.isArray(envelope) && envelope.length === 32 ? (envelope as number[]) : null
}

export const pressMeshPoint: HandlePress = (input, press, point) =>
  dragInBox(input, press, (layer, by) => {
    const moved = [Number(point), ...(handlesOfCorner[Number(point)] ?? [])]
    const shift = [by.x / (layer.width || 1), by.y / (layer.height || 1)]
    return {
      warpEnvelope: envelopeOf(layer)?.map((value, at) => (moved.includes(at >> 1) ? value + shift[at % 2]! : value)),
    }
  })
