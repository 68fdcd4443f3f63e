import { getRotatedBounds, layerBox, unionOfRects, type Rect } from '../../geometry/transform.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import { createLayerTree, listOutermost } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import { getCollabWriteTarget } from '../collabDocument/editorStoreBridge.ts'
import { endLayerStep } from './layerSlice.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { writeLayers, type LayerChange } from './write.ts'

export interface StackingActions {
  bringForward(layerId: string): void
  sendBackward(layerId: string): void
  /** For repeated steps that the caller ends with one `pushHistory`. */
  bringForwardNoHistory(layerId: string): void
  sendBackwardNoHistory(layerId: string): void
  bringToFront(layerId: string): void
  sendToBack(layerId: string): void
  groupLayers(layerIds?: string[]): void
  wrapLayersInFrame(layerIds?: string[]): void
  ungroupLayers(groupId: string): void
  /** Null is the top level. Positions are kept as they are. */
  moveLayerToGroup(layerId: string, groupId: string | null): void
  moveLayersToGroup(layerIds: string[], groupId: string | null): void
}

const stackOf = (layers: readonly Layer[]) => layers.toSorted((a, b) => a.zIndex - b.zIndex)
const idsOf = (layers: readonly Layer[]) => layers.map((layer) => layer.id)
const toZIndex = (id: string, zIndex: number): LayerChange => ({ kind: 'patch', id, patch: { zIndex } })

/** One place up or down among its siblings: nobody would see it pass what lies in another group. */
function step(set: EditorSet, get: EditorGet, layerId: string, by: 1 | -1): void {
  const stack = stackOf(get().layers)
  const layer = stack.find((one) => one.id === layerId)
  const tree = createLayerTree(stack)
  const siblings = layer ? stack.filter((one) => tree.parentOf(one) === tree.parentOf(layer)) : []
  const other = layer && siblings[siblings.indexOf(layer) + by]
  if (layer && other) {
    const swapped = stack.with(stack.indexOf(layer), other).with(stack.indexOf(other), layer)
    // Equal indexes have nothing to exchange: the whole stack gets its own first.
    const isTie = layer.zIndex === other.zIndex
    const renumbered = swapped.flatMap((one, index) => (one.zIndex === index ? [] : [toZIndex(one.id, index)]))
    const exchanged = [toZIndex(layer.id, other.zIndex), toZIndex(other.id, layer.zIndex)]
    const isBound = getCollabWriteTarget(get()) !== null
    writeLayers(set, get, isBound ? { kind: 'order', ids: idsOf(swapped) } : isTie ? renumbered : exchanged)
  }
  get().markCurrentThumbnailDirty()
}

function toEnd(set: EditorSet, get: EditorGet, layerId: string, end: 'front' | 'back'): void {
  const stack = stackOf(get().layers)
  const others = stack.filter((layer) => layer.id !== layerId)
  if (others.length && others.length < stack.length) {
    const order = end === 'front' ? [...idsOf(others), layerId] : [layerId, ...idsOf(others)]
    const zIndex = end === 'front' ? stack.at(-1)!.zIndex + 1 : stack[0]!.zIndex - 1
    writeLayers(set, get, getCollabWriteTarget(get()) ? { kind: 'order', ids: order } : toZIndex(layerId, zIndex))
  }
  endLayerStep(get)
}

/** The layers that a holder is made around, or null when they don't lie side by side. */
function findMembers(get: EditorGet, ids: readonly string[], action: string): Layer[] | null {
  const members = listOutermost(createLayerTree(get().layers), ids)
  if (members.every((layer) => (layer.parentId || null) === (members[0]!.parentId || null))) return members
  console.warn(`${action}: all layers must have the same parent`)
  return null
}

/** Puts members into a new holder right above the highest of them, which becomes the selection. */
function hold(set: EditorSet, get: EditorGet, holder: Layer, changes: LayerChange[]): void {
  const order = idsOf(stackOf([...get().layers, holder]))
  writeLayers(set, get, [{ kind: 'insert', layer: holder }, ...changes, { kind: 'order', ids: order }], {
    selectedLayerIds: [holder.id],
  })
  endLayerStep(get)
}

const holderPlace = (members: readonly Layer[]) => ({
  zIndex: Math.max(...members.map((layer) => layer.zIndex)) + 0.5,
  ...(members[0]!.parentId && { parentId: members[0]!.parentId }),
})

function groupLayers(set: EditorSet, get: EditorGet, ids: readonly string[]): void {
  if (ids.length < 2) {
    console.warn('groupLayers: need at least 2 layers to group')
    return
  }
  const members = findMembers(get, ids, 'groupLayers')
  if (!members || members.length < 2) return
  const group: Layer = {
    id: generateUuid(),
    type: 'group',
    name: 'Group',
    ...unionOfRects(members.map(layerBox)),
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    ...holderPlace(members),
    collapsed: false,
  }
  const joins = members.map(({ id }): LayerChange => ({ kind: 'patch', id, patch: { parentId: group.id } }))
  hold(set, get, group, joins)
}

/** A frame cuts off what lies outside it: turned layers need room for their corners, and a group for all it holds now. */
function boxAround(members: readonly Layer[], contentsOf: (layer: Layer) => Layer[]): Rect {
  const drawn = members.flatMap((layer) => {
    const inside = contentsOf(layer).filter(({ type }) => type !== 'group')
    return inside.length ? inside : [layer]
  })
  return unionOfRects(
    drawn.map((layer) =>
      layer.rotation ? getRotatedBounds(layer, layer.rotation, layer.pivotOverride) : layerBox(layer),
    ),
  )
}

function wrapLayersInFrame(set: EditorSet, get: EditorGet, ids: readonly string[]): void {
  const members = findMembers(get, ids, 'wrapLayersInFrame')
  if (!members?.length) return
  const tree = createLayerTree(get().layers)
  // What lies in a group is placed like the group itself, so it changes its origin with it.
  const groupContents = (layer: Layer): Layer[] =>
    layer.type === 'group' ? tree.childrenOf(layer.id).flatMap((child) => [child, ...groupContents(child)]) : []
  const box = boxAround(members, groupContents)
  const made = createFrameLayer({ ...box, existingLayers: [] })
  const frame: Layer = {
    ...made,
    ...holderPlace(members),
    frame: { ...made.frame!, autoSizeX: false, autoSizeY: false },
  }
  const inFrame = ({ x, y }: Layer) => ({ x: x - box.x, y: y - box.y })
  const joins = members.map((layer): LayerChange => {
    return { kind: 'patch', id: layer.id, patch: { parentId: frame.id, ...inFrame(layer) } }
  })
  const follow = members
    .flatMap(groupContents)
    .map((layer): LayerChange => ({ kind: 'patch', id: layer.id, patch: inFrame(layer) }))
  hold(set, get, frame, [...joins, ...follow])
}

/** The order in which a group's contents lie where the group lay; null when they do without it. */
function orderWithout(group: Layer, layers: readonly Layer[]): string[] | null {
  const tree = createLayerTree(layers)
  const children = tree.childrenOf(group.id)
  const stack = stackOf(layers)
  const inPlace = stack
    .filter((layer) => !children.includes(layer))
    .flatMap((layer) => (layer === group ? children : [layer]))
  const isBeside = (layer: Layer) => children.includes(layer) || tree.parentOf(layer) === tree.parentOf(group)
  const asLeft = stack.filter((layer) => layer !== group && isBeside(layer))
  const isSame = inPlace.filter(isBeside).every((layer, index) => layer === asLeft[index])
  return isSame ? null : idsOf(inPlace)
}

function ungroupLayers(set: EditorSet, get: EditorGet, groupId: string): void {
  const { layers } = get()
  const group = layers.find((layer) => layer.id === groupId)
  if (group?.type !== 'group') {
    console.warn('ungroupLayers: layer is not a group')
    return
  }
  const children = createLayerTree(layers).childrenOf(groupId)
  const parentId = group.parentId || undefined
  const freed = children.map(({ id }): LayerChange => ({ kind: 'patch', id, patch: { parentId } as Partial<Layer> }))
  const order = orderWithout(group, layers)
  const changes: LayerChange[] = [...freed, { kind: 'remove', ids: [groupId] }]
  if (order) changes.push({ kind: 'order', ids: order })
  writeLayers(set, get, changes, { selectedLayerIds: idsOf(children) })
  endLayerStep(get)
}

function moveToGroup(
  set: EditorSet,
  get: EditorGet,
  ids: readonly string[],
  groupId: string | null,
  action: string,
): void {
  if (!ids.length) return
  const tree = createLayerTree(get().layers)
  const holders = ids.filter((id) => ['group', 'frame'].includes(tree.byId.get(id)?.type ?? ''))
  const isInside = holders.includes(groupId ?? '') || tree.descendantsOf(holders).some((layer) => layer.id === groupId)
  if (groupId && isInside) {
    console.warn(`${action}: cannot move a group into itself or its descendants`)
    return
  }
  if (groupId && ids.includes(groupId)) {
    console.warn(`${action}: cannot move layers into one of the selected layers`)
    return
  }
  const patch = { parentId: groupId ?? undefined } as Partial<Layer>
  // What lies in a moved group stays in it.
  const moved = listOutermost(tree, ids)
  if (!moved.length) return
  writeLayers(
    set,
    get,
    moved.map(({ id }): LayerChange => ({ kind: 'patch', id, patch })),
  )
  endLayerStep(get)
}

export const createStackingSlice: SliceCreator<StackingActions> = (set, get) => {
  const selection = () => get().selectedLayerIds
  return {
    bringForward: (layerId) => {
      step(set, get, layerId, 1)
      get().pushHistory()
    },
    sendBackward: (layerId) => {
      step(set, get, layerId, -1)
      get().pushHistory()
    },
    bringForwardNoHistory: (layerId) => step(set, get, layerId, 1),
    sendBackwardNoHistory: (layerId) => step(set, get, layerId, -1),
    bringToFront: (layerId) => toEnd(set, get, layerId, 'front'),
    sendToBack: (layerId) => toEnd(set, get, layerId, 'back'),
    groupLayers: (ids) => groupLayers(set, get, ids ?? selection()),
    wrapLayersInFrame: (ids) => wrapLayersInFrame(set, get, ids?.length ? ids : selection()),
    ungroupLayers: (groupId) => ungroupLayers(set, get, groupId),
    moveLayerToGroup: (layerId, groupId) => moveToGroup(set, get, [layerId], groupId, 'moveLayerToGroup'),
    moveLayersToGroup: (layerIds, groupId) => moveToGroup(set, get, layerIds, groupId, 'moveLayersToGroup'),
  }
}
