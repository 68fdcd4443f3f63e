import { applyMatrix, combineMatrices, layerPivot } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { drawnMatrix, placeLayers } from './stage.ts'

/** An element that lies exactly over a layer's box, turned and mirrored as it is. It may begin above the box. */
export function layerFramePlacement(layer: Layer, layers: readonly Layer[], zoom: number, lift = 0) {
  const placement = placeLayers(layers)
  const laid = placement.laidOut(layer)
  const holder = placement.holderMatrix(layer)
  const { inBox, onCanvas } = layerPivot(laid)
  const pivot = applyMatrix(holder, onCanvas)
  const [a, b, c, d] = combineMatrices(holder, drawnMatrix(laid))
  return {
    left: (pivot.x - inBox.x) * zoom,
    top: (pivot.y - inBox.y + lift) * zoom,
    width: laid.width * zoom,
    height: laid.height * zoom,
    transform: `matrix(${a}, ${b}, ${c}, ${d}, 0, 0)`,
    transformOrigin: `${inBox.x * zoom}px ${(inBox.y - lift) * zoom}px`,
  }
}
