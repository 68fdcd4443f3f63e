import { textBuildOf } from '../builds/layerBuild.ts'
import type { Stroke } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { paintFills } from '../engine/mediaContinuity.ts'
import type { BuildContext } from '../engine/types.ts'
import { movesByItself } from '../fills/ownMotion.ts'

const flows = ({ enabled, flow }: Stroke) => enabled && !!flow?.speed
const strokesOf = ({ shape, frame }: Layer) => [...(shape?.strokes ?? []), ...(frame?.strokes ?? [])]

/** What moves in a group or frame would stand still in a flat picture of it. */
export function movesInside(ctx: BuildContext, holder: Layer): boolean {
  const moves = (layer: Layer) => movesByItself(paintFills(layer)) || strokesOf(layer).some(flows)
  const isBuilt = (layer: Layer) => textBuildOf(ctx, layer) !== null
  const inside = ctx.tree.descendantsOf([holder.id]).filter((layer) => layer.visible)
  return moves(holder) || inside.some((layer) => !!layer.motion || isBuilt(layer) || moves(layer))
}
