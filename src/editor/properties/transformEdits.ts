import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { listMovedLayers } from '../../layers/layerTree.ts'
import { dragOverlay, flushDragOverlay } from '../canvas/dragOverlay.ts'
import { getLayerFrame, placeLayers } from '../canvas/stage.ts'
import { resizeMembers } from '../canvas/transforming.ts'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** A side that is typed. While the proportions are locked the other one follows. */
export function sizedPatch(layer: Layer, side: 'width' | 'height', value: number, ratio: number): Partial<Layer> {
  const isLocked = Boolean(layer.aspectLocked) && ratio > 0
  if (side === 'width') return { width: value, ...(isLocked && { height: value / ratio }) }
  // Else the text would take its own height again.
  const isFitted = layer.type === 'text' && layer.text && layer.text.resize !== 'fixed'
  return {
    height: value,
    ...(isLocked && { width: value * ratio }),
    ...(isFitted && { text: { ...layer.text!, resize: 'fixed' as const } }),
  }
}

export const quarterTurnBack = (rotation = 0): number => (rotation - 90 < 0 ? rotation + 270 : rotation - 90)

/** A group lies where its members lie. */
export function groupBox(group: Layer): Box {
  const { left: x, top: y, width, height } = getLayerFrame(group, useEditorStore.getState().layers)
  return { x, y, width, height }
}

let sizing: { field: string; before: Layer[]; after: Layer[] } | null = null

/**
 * Typing 400 passes through 4, where all that a group or frame holds would lose its proportions. So each number of a
 * field starts from the layers as they were before the first.
 */
export function sizeAfresh(field: string, size: () => void): void {
  const state = useEditorStore.getState()
  const before = sizing?.field === field && sizing.after === state.layers ? sizing.before : state.layers
  if (before !== state.layers) state.setLayers(before)
  size()
  sizing = { field, before, after: useEditorStore.getState().layers }
}

/** Moves and sizes everything in the group. */
export function placeGroup(groupId: string, change: Partial<Box>): void {
  const state = useEditorStore.getState()
  const group = state.layers.find(({ id }) => id === groupId)
  if (!group) return
  const box = groupBox(group)
  const members = listMovedLayers(placeLayers(state.layers).tree, [groupId])
  const [dx, dy] = [(change.x ?? box.x) - box.x, (change.y ?? box.y) - box.y]
  if (dx || dy) return state.updateLayers(members.map(({ id, x, y }) => ({ id, changes: { x: x + dx, y: y + dy } })))
  const grow = [(change.width ?? box.width) - box.width, (change.height ?? box.height) - box.height] as const
  for (const [id, patch] of resizeMembers(box, members, 'se', ...grow, { isKeyHeld: false }))
    dragOverlay.replace(id, patch)
  flushDragOverlay(state)
}
