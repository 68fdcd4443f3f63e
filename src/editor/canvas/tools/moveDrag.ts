import type { Point } from '../../../fills/fill.ts'
import { unionOfRects, type Rect } from '../../../geometry/transform.ts'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { listMovedLayers } from '../../../layers/layerTree.ts'
import type { Layer } from '../../../layers/layer.ts'
import { hasMoved, slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { dragOverlay } from '../dragOverlay.ts'
import * as gesture from '../gesture.ts'
import { snapLinesSignature, snapMovingBounds, type SnapLine, type SnapTargets } from '../snapping.ts'
import { boxOnSlide, rotatedLayerBounds, getLayerFrame, moveInHolder, placeLayers, type Placement } from '../stage.ts'

const snapThreshold = 8

interface Moving {
  layers: Layer[]
  placement: Placement
  bounds: Rect
  others: Rect[]
  targets: SnapTargets
}

const stays = ({ locked, lockedProperties }: Layer) =>
  locked || (lockedProperties?.some((key) => key === 'x' || key === 'y') ?? false)

function snapTargets(state: EditorState): SnapTargets {
  const guides = state.guidesVisible ? (state.guidesByFormat[state.activeFormatId] ?? []) : []
  const along = (axis: 'x' | 'y') => guides.filter((guide) => guide.axis === axis).map(({ position }) => position)
  return { guideXs: along('x'), guideYs: along('y'), gridSize: state.gridVisible ? state.gridSize : 0 }
}

/** Worked out once: a move of the pointer must cost next to nothing, however full the slide is. */
function readMoving(state: EditorState): Moving | null {
  const { layers, selectedLayerIds } = state
  const placement = placeLayers(layers)
  const moved = listMovedLayers(placement.tree, selectedLayerIds).filter((layer) => !stays(layer))
  if (!moved.length) return null
  const movedIds = new Set(moved.map(({ id }) => id))
  const carried = new Set(placement.tree.descendantsOf([...movedIds]).map(({ id }) => id))
  const isOther = (layer: Layer) =>
    layer.visible &&
    layer.type !== 'group' &&
    layer.type !== 'adjustment' &&
    !movedIds.has(layer.id) &&
    !carried.has(layer.id)
  return {
    layers: moved,
    placement,
    bounds: unionOfRects(moved.map((layer) => rotatedLayerBounds(getLayerFrame(layer, layers)))),
    others: layers.filter(isOther).map((layer) => boxOnSlide(layer, layers)),
    targets: snapTargets(state),
  }
}

function showLines(lines: SnapLine[]): void {
  const { snapLines, setSnapLines } = useEditorStore.getState()
  if (snapLinesSignature(snapLines as SnapLine[]) !== snapLinesSignature(lines)) setSnapLines(lines)
}

function moveBy({ layers, placement, bounds, others, targets }: Moving, { x, y }: Point): void {
  const state = useEditorStore.getState()
  const box = { ...bounds, x: bounds.x + Math.round(x), y: bounds.y + Math.round(y) }
  const canvas = getActiveCanvasSize(state)
  const snapped = state.snapEnabled
    ? snapMovingBounds(box, others, snapThreshold / (state.cameraZoom || 1), canvas, targets)
    : { adjustedX: box.x, adjustedY: box.y, lines: [] }
  showLines(snapped.lines)
  const delta = { x: snapped.adjustedX - bounds.x, y: snapped.adjustedY - bounds.y }
  for (const layer of layers) {
    const own = moveInHolder(layer, placement, delta)
    dragOverlay.set(layer.id, { x: layer.x + own.x, y: layer.y + own.y })
  }
}

/** The hand drags copies, and the originals stay. Answers how to take them back. */
function copySelection(): (() => void) | null {
  const state = useEditorStore.getState()
  const { selectedLayerIds } = state
  const { tree } = placeLayers(state.layers)
  const below = tree.descendantsOf(selectedLayerIds).map(({ id }) => id)
  const copies = state.duplicateLayersInPlace([...new Set([...selectedLayerIds, ...below])])
  if (!copies) return null
  state.setSelectedLayerIds(selectedLayerIds.map((id) => copies[id]!))
  return () => {
    const made = new Set(Object.values(copies))
    state.setLayers(useEditorStore.getState().layers.filter(({ id }) => !made.has(id)))
    state.setSelectedLayerIds(selectedLayerIds)
  }
}

/** Moves the selection, with Alt a copy of it. `onClick` is for a press that never became a move. */
export function startMove(input: CanvasInput, press: PointerEvent, onClick: () => void): Drag {
  const from = slidePoint(input, press)
  let moving: Moving | null = null
  let isOver = false
  return {
    move(event) {
      if (isOver || (!moving && !hasMoved(press, event))) return
      if (!moving) {
        const takeBack = event.altKey ? copySelection() : null
        const state = useEditorStore.getState()
        moving = readMoving(state)
        isOver = !moving
        if (!moving) return
        gesture.begin('move', state.selectedLayerIds, () => {
          isOver = true
          takeBack?.()
        })
      }
      const to = slidePoint(input, event)
      moveBy(moving, { x: to.x - from.x, y: to.y - from.y })
    },
    release() {
      if (isOver) return
      if (moving) gesture.commit()
      else onClick()
    },
    cancel: gesture.cancel,
  }
}
