import type { Point } from '../../fills/fill.ts'
import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listMovedLayers, listOutermost } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import { getLayerFrame, moveInHolder, placeLayers } from './stage.ts'

export type AlignEdge = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom'
export type AlignTarget = 'artboard' | 'selection'

interface Chosen {
  layer: Layer
  /** On the slide, as if it weren't turned. */
  box: Rect
}
function readChosen(): Chosen[] {
  const { layers, selectedLayerIds } = useEditorStore.getState()
  return listOutermost(placeLayers(layers).tree, selectedLayerIds).map((layer) => {
    const { left: x, top: y, width, height } = getLayerFrame(layer, layers)
    return { layer, box: { x, y, width, height } }
  })
}

/** What a group holds goes with it. All of them are one step. */
function move(moves: readonly { layer: Layer; by: Point }[]): void {
  const state = useEditorStore.getState()
  const placement = placeLayers(state.layers)
  state.updateLayers(
    moves.flatMap(({ layer, by }) =>
      listMovedLayers(placement.tree, [layer.id]).map((one) => {
        const { x, y } = moveInHolder(one, placement, by)
        return { id: one.id, changes: { ...(x && { x: one.x + x }), ...(y && { y: one.y + y }) } }
      }),
    ),
  )
  state.pushHistory(true)
}

const shares: Record<AlignEdge, number> = { left: 0, center: 0.5, right: 1, top: 0, middle: 0.5, bottom: 1 }

/** One layer alone has nothing but the slide to stand by. */
export function alignSelectedLayers(edge: AlignEdge, target: AlignTarget = 'artboard'): void {
  const chosen = readChosen()
  if (!chosen.length) return
  const canvas = { x: 0, y: 0, ...getActiveCanvasSize(useEditorStore.getState()) }
  const ground = target === 'artboard' || chosen.length === 1 ? canvas : unionOfRects(chosen.map(({ box }) => box))
  const isAcross = edge === 'left' || edge === 'center' || edge === 'right'
  const share = shares[edge]
  move(
    chosen.map(({ layer, box }) => ({
      layer,
      by: isAcross
        ? { x: ground.x + (ground.width - box.width) * share - box.x, y: 0 }
        : { x: 0, y: ground.y + (ground.height - box.height) * share - box.y },
    })),
  )
}

/** The same space between all, the outermost two staying where they are. */
export function distributeSelectedLayers(axis: 'horizontal' | 'vertical'): void {
  const [start, length] = axis === 'horizontal' ? (['x', 'width'] as const) : (['y', 'height'] as const)
  const chosen = readChosen().toSorted((a, b) => a.box[start] - b.box[start])
  if (chosen.length < 3) return
  const [first, last] = [chosen[0]!.box, chosen.at(-1)!.box]
  const taken = chosen.reduce((sum, { box }) => sum + box[length], 0)
  const gap = (last[start] + last[length] - first[start] - taken) / (chosen.length - 1)
  let next = first[start] + first[length] + gap
  move(
    chosen.slice(1, -1).map(({ layer, box }) => {
      const by = next - box[start]
      next += box[length] + gap
      return { layer, by: axis === 'horizontal' ? { x: by, y: 0 } : { x: 0, y: by } }
    }),
  )
}
