import {
  applyMatrix,
  combineMatrices,
  getLayerMatrix,
  invertMatrix,
  layerPivot,
  type Matrix,
} from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { listMovedLayers } from '../../layers/layerTree.ts'
import { placeLayers, type Placement } from '../canvas/stage.ts'

const turnOf = ([a, b]: Matrix) => (Math.atan2(b, a) * 180) / Math.PI
const tidy = (value: number) => Math.round(value * 1000) / 1000

/** From the space in which a holder's members count onto the slide. */
function spaceIn(holder: Layer | undefined, placement: Placement): Matrix {
  if (!holder) return [1, 0, 0, 1, 0, 0]
  const around = placement.holderMatrix(holder)
  return holder.type === 'frame' ? combineMatrices(around, getLayerMatrix(placement.laidOut(holder))) : around
}

/** The places at which layers stay where they are on the slide once they lie in another holder, or in none. */
export function placesKeptIn(
  layers: readonly Layer[],
  ids: readonly string[],
  holderId: string | undefined,
): { id: string; changes: Partial<Layer> }[] {
  const placement = placeLayers(layers)
  const back = invertMatrix(spaceIn(placement.tree.byId.get(holderId ?? ''), placement))
  if (!back) return []
  return listMovedLayers(placement.tree, ids).flatMap((layer) => {
    const laid = placement.laidOut(layer)
    const across = combineMatrices(back, placement.holderMatrix(layer))
    const from = layerPivot(laid).onCanvas
    const to = applyMatrix(across, from)
    const [x, y] = [tidy(laid.x + to.x - from.x), tidy(laid.y + to.y - from.y)]
    const turn = tidy(turnOf(across))
    if (!turn && x === tidy(layer.x) && y === tidy(layer.y)) return []
    return { id: layer.id, changes: { x, y, ...(turn && { rotation: (layer.rotation || 0) + turn }) } }
  })
}
