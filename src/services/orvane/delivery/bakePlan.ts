import type { Layer } from '../../../layers/layer.ts'
import { assessLayerFidelity, blends, videoRefsOnLayer } from '../snapshot/fidelity.ts'
import type { ReceiverKind } from '../snapshot/records.ts'
import { BLEND_WARNING_TAG } from '../snapshot/warnings.ts'

/** A layer that has no parent, with all that lies in it. It is baked whole or not at all. */
export interface Piece {
  top: Layer
  layers: Layer[]
  /** Why the receiver would not draw it as designed, clips aside. */
  reasons: string[]
  isLive: boolean
  hasVideo: boolean
}
/** Pieces that become one picture, in the place of the last. */
export type Bake = Piece[]

/** The visible pieces, lowest first. */
export function listPieces(layers: readonly Layer[], receiver: ReceiverKind): Piece[] {
  const isIn = (child: Layer, parent: Layer) => child !== parent && [parent.id, parent.name].includes(child.parentId!)
  const withContent = (layer: Layer, seen: Layer[] = []): Layer[] =>
    seen.includes(layer)
      ? []
      : [layer, ...layers.filter((one) => isIn(one, layer)).flatMap((one) => withContent(one, [...seen, layer]))]
  return layers
    .filter((layer) => layer.visible !== false && !layers.some((other) => isIn(layer, other)))
    .toSorted((a, b) => (a.zIndex ?? 0) - (b.zIndex ?? 0))
    .map((top) => {
      const own = withContent(top)
      const visible = own.filter((layer) => layer.visible !== false)
      const verdicts = visible.map((layer) => assessLayerFidelity(layer, receiver))
      const codes = verdicts.flatMap(({ reasons }) => reasons.map(({ code }) => code))
      return {
        top,
        layers: own,
        reasons: [...new Set(codes)].filter((code) => code !== 'video' && code !== 'shape-vanishes'),
        isLive: verdicts.some(({ live }) => live),
        hasVideo: visible.some((layer) => videoRefsOnLayer(layer).length > 0),
      }
    })
}

export const blendsThrough = ({ top }: Piece): boolean => blends(top.blendMode) || top.type === 'adjustment'

/** A phone lays its page out itself, so each piece becomes a picture of its own; one that blends takes its backdrop along. */
function planPhoneBakes(pieces: readonly Piece[], slideId: string, warnings: string[]): Bake[] {
  const bakes: Bake[] = []
  for (let index = pieces.length - 1; index >= 0; index--) {
    const piece = pieces[index]!
    if (piece.isLive || (!piece.reasons.length && !piece.hasVideo)) continue
    const beneath = blendsThrough(piece) && !piece.hasVideo ? pieces.slice(0, index) : []
    const barrier = beneath.find(({ isLive, hasVideo }) => isLive || hasVideo)
    if (beneath.length && !barrier) return [[...beneath, piece], ...bakes]
    if (barrier)
      warnings.push(
        `${BLEND_WARNING_TAG}: slide ${slideId} layer ${piece.top.id} — it blends with ${barrier.top.id} beneath it, which must stay live on this slide; the blend is baked alone and dropped over it`,
      )
    bakes.unshift([piece])
  }
  return bakes
}

/** What lies between two pieces that stay live. */
interface BackgroundRun {
  run: Piece[]
  /** The live piece beneath it. */
  cutBy?: Piece
}
function runWarnings({ run, cutBy }: BackgroundRun, slideId: string): string[] {
  const unfaithfulReason = run.find(({ reasons }) => reasons.length)?.reasons[0]
  const reader = cutBy && run.find(blendsThrough)
  return [
    ...(reader
      ? [
          `${BLEND_WARNING_TAG}: slide ${slideId} layer ${reader.top.id} — ${reader.reasons.join('/')} reads the layers beneath it, but ${cutBy.top.id} cannot be baked; the flat starts above it and the look is dropped over that layer`,
        ]
      : []),
    ...(unfaithfulReason && run.length > 1
      ? [
          `${unfaithfulReason}: slide ${slideId} layer ${run.at(-1)!.top.id} — ${run.length} layers flatten into one background image on this screen`,
        ]
      : []),
  ]
}
function bakeBackgroundRun(background: BackgroundRun, slideId: string, warnings: string[]): Bake[] {
  warnings.push(...runWarnings(background, slideId))
  return background.run.some(({ reasons }) => reasons.length) ? [background.run] : []
}

/** A television keeps words that it can draw, and clips; what lies between them becomes one picture when any of it must. */
function planScreenBakes(pieces: readonly Piece[], slideId: string, warnings: string[]): Bake[] {
  const runs: BackgroundRun[] = [{ run: [] }]
  for (const piece of pieces) {
    if (piece.isLive || piece.hasVideo || (piece.top.type === 'text' && !piece.reasons.length))
      runs.push({ run: [], cutBy: piece })
    else runs.at(-1)!.run.push(piece)
  }
  return runs.flatMap((background) => bakeBackgroundRun(background, slideId, warnings))
}

/** What a receiver of that kind gets as pictures. */
export function planReceiverBakes(
  pieces: readonly Piece[],
  receiver: ReceiverKind,
  slideId: string,
  warnings: string[],
): Bake[] {
  const plan = receiver === 'phone' ? planPhoneBakes : planScreenBakes
  return plan(pieces, slideId, warnings)
}

/** What is drawn for a bake: its layers, and those whose outlines mask them. */
export function layersOfBake(bake: Bake, all: readonly Layer[]): Layer[] {
  const own = bake.flatMap(({ layers }) => layers)
  const sourceIds = own.flatMap(({ masks = [] }) => masks.map(({ shapeSource }) => shapeSource?.layerId))
  const sources = all.filter((layer) => sourceIds.includes(layer.id) && !own.includes(layer))
  return [...sources.map((layer) => ({ ...layer, visible: false })), ...own]
}
