import {
  deleteNode,
  getNode,
  moveNodes,
  normalizePathBounds,
  parsePathData,
  serializePathData,
  setNodeHandle,
  toggleNodeSmooth,
  type EditablePath,
  type NodeRef,
} from '../../../geometry/editablePath.ts'
import { boundsScale, scalePathData } from '../../../geometry/shapePaths.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { dragOverlay } from '../dragOverlay.ts'
import * as gesture from '../gesture.ts'
import { createSideStore } from '../sideStore.ts'
import { pointInBox } from '../stage.ts'
import { reboxed } from './reboxed.ts'

/** The node that was pressed last: its handles show, and Delete takes it away. */
export const chosenNode = createSideStore<NodeRef>('chosenNode')

/** In the layer's own box. */
export function pathOfLayer({ width, height, vector }: Layer): EditablePath | null {
  const pathData = vector?.pathData
  return pathData
    ? parsePathData(scalePathData(pathData, ...boundsScale({ width, height }, vector.originalBounds)))
    : null
}

/** The layer around an edited path: its box grows and shrinks with it, and the rest stays in its place. */
export function withPath(layer: Layer, edited: EditablePath): Partial<Layer> {
  const { path, offset, width, height } = normalizePathBounds(edited)
  const vector = { ...layer.vector!, pathData: serializePathData(path), originalBounds: { width, height } }
  return { ...reboxed(layer, { ...offset, width, height }), vector }
}

export const handleId = (part: 'node' | 'handleIn' | 'handleOut', { sub, index }: NodeRef) =>
  `path-${part}-${sub}-${index}`
function readHandle(id: string) {
  const [part, sub, index] = id.split('-').slice(-3)
  return { part: part as Parameters<typeof handleId>[0], ref: { sub: Number(sub), index: Number(index) } }
}

function editedLayer() {
  const { layers, activeMode } = useEditorStore.getState()
  const layer = layers.find(({ id }) => id === activeMode.layerId)
  const path = layer && pathOfLayer(layer)
  return path && !layer.locked ? { layer, path, layers } : null
}

export function startPathDrag(input: CanvasInput, press: PointerEvent, id: string): Drag | null {
  const edited = editedLayer()
  const { part, ref } = readHandle(id)
  if (!edited || !getNode(edited.path, ref)) return null
  const { layer, path, layers } = edited
  const pointAt = (event: PointerEvent) => pointInBox(layer, layers, slidePoint(input, event))
  const from = pointAt(press)
  chosenNode.set(ref)
  let isOver = false
  gesture.begin('resize', [layer.id], () => (isOver = true))
  return {
    move(event) {
      const to = pointAt(event)
      if (isOver || !from || !to || (to.x === from.x && to.y === from.y)) return
      const next =
        part === 'node'
          ? moveNodes(path, [ref], to.x - from.x, to.y - from.y)
          : setNodeHandle(path, ref, part, to.x, to.y, !event.altKey)
      dragOverlay.replace(layer.id, withPath(layer, next))
    },
    release() {
      if (!isOver) gesture.commit()
    },
    cancel: gesture.cancel,
  }
}

function change(edit: (path: EditablePath) => EditablePath): void {
  const edited = editedLayer()
  const next = edited && edit(edited.path)
  if (!next || next === edited.path) return
  const state = useEditorStore.getState()
  state.updateLayer(edited.layer.id, withPath(edited.layer, next))
  state.pushHistory(true)
}

/** A corner becomes a curve, and back. */
export const toggleNode = (id: string): void => change((path) => toggleNodeSmooth(path, readHandle(id).ref))

export function deleteChosenNode(): void {
  const ref = chosenNode.get()
  if (ref) change((path) => deleteNode(path, ref))
  chosenNode.clear()
}
