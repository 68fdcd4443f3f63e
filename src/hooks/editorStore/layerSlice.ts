/*
 * Provides the store's actions that add, change, delete and reorder layers. An update first passes
 * the edit permission, then the layer's locks, then the rules that complete the patch; text is
 * refitted to its box, and the new list goes out through writeList, which renews linked words and
 * anchors. Inserting and deleting write directly and adjust the selection in the same write. A
 * history step is recorded after the write it belongs to. The state of the thumbnail throttle
 * belongs to the module, not to the store.
 */
import { inferLayerRole } from '../../content/pour/inferRoles.ts'
import { getRotatedBounds, unionOfRects } from '../../geometry/transform.ts'
import { createFrameLayer, createImageLayer, nextZIndex, textLayerName } from '../../layers/factories.ts'
import { createLayerTree, listMovedLayers, listOutermost, type LayerTree } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import { followLinkedWords } from '../../layers/textBinding.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { generateUuid } from '../../model/ids.ts'
import type { StructuredText, TextValue } from '../../text/textValue.ts'
import { getActiveCanvasSize } from './canvasSize.ts'
import { editorTuning } from './constants.ts'
import { hasUnsavedPicture, persistLayerImageSources } from './layerImages.ts'
import {
  changesTextBox,
  completePatch,
  followAnchors,
  withInferredRole,
  withoutLockedKeys,
  withRelaidComponent,
  withResizedFrame,
  type LayerPatch,
} from './layerPatch.ts'
import { mayEditLayers } from '../projection/canvasEdits.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { fitTextToContent } from './textBoxFit.ts'
import { saveState } from '../saving/saveState.ts'
import { writeLayers, writeLayersQuietly, type LayerChange } from './write.ts'

export type NewLayer = Omit<Layer, 'id' | 'zIndex'> & Partial<Pick<Layer, 'id' | 'zIndex'>>
export interface NewFrame {
  x: number
  y: number
  width: number
  height: number
  name?: string
  parentId?: string
  clipChildren?: boolean
  cornerRadius?: number
}
/** Changes of layers. Those that end a user's step record it; a drag or a slider calls `pushHistory` at its end. */
export interface LayerActions {
  updateLayer(layerId: string, patch: LayerPatch): void
  updateLayers(changes: { id: string; changes: LayerPatch }[]): void
  updateLayerText(layerId: string, content: TextValue, structuredText?: StructuredText): void
  /** After fonts arrived. Neither a step nor an unsaved change. */
  autoFitTextLayers(fontFamilies?: ReadonlySet<string>): void
  fitTextToContent(layerIds?: string[]): void
  /** `id` and `zIndex` are replaced. Does not wait for anything: the layer is there when it returns. */
  addLayer(layer: NewLayer): void
  addImageLayer(source: string, naturalWidth: number, naturalHeight: number, name?: string, assetHash?: string): void
  /** Answers the new frame's id. */
  addFrameLayer(frame: NewFrame): string
  deleteLayer(layerId: string): void
  deleteLayers(layerIds: string[]): void
  /** Positions in the stored list, not in the drawing order. */
  reorderLayers(from: number, to: number): void
  setLayers(layers: Layer[]): void
  moveSelectedLayers(dx: number, dy: number): void
  flipLayers(direction: 'horizontal' | 'vertical', layerIds?: string[]): void
  setLayerDistort(layerId: string, distort: unknown): void
  resetLayerDistort(layerIds?: string[]): void
}

export function endLayerStep(get: EditorGet, force = false): void {
  get().pushHistory(force)
  get().markCurrentThumbnailDirty()
}

let thumbnailMarkedAt = 0
let isMarkPending = false
/** During a drag: at once, then at most once in each interval, and a last time after it. */
function markThumbnailThrottled(get: EditorGet): void {
  const mark = () => {
    isMarkPending = false
    thumbnailMarkedAt = Date.now()
    get().markCurrentThumbnailDirty()
  }
  // With an interval of 500 ms, for example, changes at 0, 100 and 200 give a mark at 0 and one at
  // 600: the second change starts the timer for a full interval and the third finds it pending.
  // Without the timer the thumbnail would miss the last changes of a drag.
  if (Date.now() - thumbnailMarkedAt >= editorTuning.thumbnailMarkMs) mark()
  else if (!isMarkPending) {
    isMarkPending = true
    setTimeout(mark, editorTuning.thumbnailMarkMs)
  }
}

/** `movedIds` names the layers whose place was set: the anchors of the others are kept. */
function writeList(set: EditorSet, get: EditorGet, layers: Layer[], movedIds: readonly string[] = []): void {
  // Linked words come first because they can change the letters that an anchor is measured
  // against. The other way round, followers would be placed beside the old words.
  writeLayers(set, get, { kind: 'list', layers: followAnchors(followLinkedWords(layers), new Set(movedIds)) })
}

const setsPlace = (patch: LayerPatch) => 'x' in patch || 'y' in patch

function updateLayer(set: EditorSet, get: EditorGet, layerId: string, wanted: LayerPatch): void {
  if (!mayEditLayers(get, [{ layerId, changes: wanted }])) return
  const { layers } = get()
  const before = layers.find((layer) => layer.id === layerId)
  // A fully locked layer lets the key locked through here and nothing else, so { locked: false, x:
  // 5 } unlocks without moving. updateLayers does not grant this.
  const allowed = before && withoutLockedKeys(before, wanted, { mayUnlock: true })
  if (before && allowed && Object.keys(allowed).length) {
    const patch = completePatch(before, allowed)
    const canvas = getActiveCanvasSize(get())
    let after: Layer = { ...before, ...patch }
    if (changesTextBox(patch)) after = refitText(after, buildResolverContext(get()))
    // Content is compared by identity, so a rebuilt value object counts as new words even with
    // equal text. A role that is set on the layer is not overridden by a guess.
    const hasNewWords = before.type === 'text' && patch.text && patch.text.content !== before.text?.content
    if (hasNewWords && !after.role) after = withInferredRole(after, canvas)
    let next = layers.map((layer) => (layer === before ? after : layer))
    next = withResizedFrame(next, before, after)
    next = withRelaidComponent(next, before, patch, canvas)
    // A patch with x or y counts as a move and gives an anchored layer a new distance to its
    // target. After a mere resize the old distance holds and the layer is placed by it again.
    writeList(set, get, next, setsPlace(patch) ? [layerId] : [])
  }
  markThumbnailThrottled(get)
  // The caller's patch is asked, not the completed one: a resize fills in the layer's own picture
  // data, and asking that could start an import with each step of a drag. The import runs on after
  // the call returns.
  if (hasUnsavedPicture(wanted)) void persistLayerImageSources(layerId, get)
}

function updateLayers(set: EditorSet, get: EditorGet, edits: { id: string; changes: LayerPatch }[]): void {
  if (!edits.length) return
  if (
    !mayEditLayers(
      get,
      edits.map(({ id, changes }) => ({ layerId: id, changes })),
    )
  )
    return
  const changes = new Map<string, LayerPatch>()
  // Several edits of one layer are merged key by key, the later one winning: { x: 1, y: 2 } and
  // then { x: 5 } give { x: 5, y: 2 }. The merge is shallow, so a later text replaces an earlier
  // one whole.
  for (const edit of edits) changes.set(edit.id, { ...changes.get(edit.id), ...edit.changes })
  const moved: string[] = []
  const languages = buildResolverContext(get())
  const next = get().layers.map((layer) => {
    const wanted = changes.get(layer.id)
    const allowed = wanted && withoutLockedKeys(layer, wanted, { mayUnlock: false })
    if (!allowed || !Object.keys(allowed).length) return layer
    const patch = completePatch(layer, allowed)
    if (setsPlace(patch)) moved.push(layer.id)
    const after = { ...layer, ...patch }
    return changesTextBox(patch) ? refitText(after, languages) : after
  })
  writeList(set, get, next, moved)
  get().markCurrentThumbnailDirty()
}

function updateLayerText(
  set: EditorSet,
  get: EditorGet,
  layerId: string,
  content: TextValue,
  structuredText?: StructuredText,
): void {
  // Serves the permission check alone; the text to be written is built from the held one below, so
  // font and size stay.
  const changes = { text: { content } } as LayerPatch
  if (!mayEditLayers(get, [{ layerId, changes }])) return
  const next = get().layers.map((layer) => {
    if (layer.id !== layerId || !layer.text) return layer
    const text = { ...layer.text, content, ...(structuredText && { structuredText }) }
    return refitText({ ...layer, name: textLayerName(content), text }, buildResolverContext(get()))
  })
  writeList(set, get, next)
}

function autoFitTextLayers(set: EditorSet, get: EditorGet, families?: ReadonlySet<string>): void {
  // isDirty is read before the write and handed back with it, so a project without unsaved changes
  // still has none after fonts arrive.
  const { layers, isDirty } = get()
  const languages = buildResolverContext(get())
  const follows = ({ text }: Layer) =>
    text?.resize === 'auto-width' || text?.resize === 'auto-height' || (text?.textFit && text.textFit !== 'fit-box')
  const next = layers.map((layer) => {
    if (layer.type !== 'text' || !follows(layer)) return layer
    return families?.size && !families.has(layer.text!.fontFamily) ? layer : refitText(layer, languages)
  })
  if (next.every((layer, index) => layer === layers[index])) return
  // This is no change worth saving: the next start fits the text again.
  saveState.withoutMarks(() => writeLayersQuietly(set, get, next, { isDirty }))
}

function insertLayer(set: EditorSet, get: EditorGet, layer: Layer): void {
  writeLayers(set, get, { kind: 'insert', layer }, { selectedLayerIds: [layer.id] })
  endLayerStep(get)
  // The import looks the layer up in the store by its id, so it can start only after the insert.
  if (hasUnsavedPicture(layer)) void persistLayerImageSources(layer.id, get)
}

function addLayer(set: EditorSet, get: EditorGet, given: NewLayer): void {
  const state = get()
  const added = { ...given, id: generateUuid(), zIndex: nextZIndex(state.layers) } as Layer
  let layer = refitText(added, buildResolverContext(state))
  const hasPicture = layer.shape?.fills?.some((fill) => fill.type === 'image')
  // A picture without bounds counts as uncropped: at 200 by 100 it gets originalBounds of 200 by
  // 100 and a crop origin of 0, 0. This comes after the refit, so the final size is taken.
  if (!layer.originalBounds && hasPicture) {
    const { width, height, cropOrigin = { x: 0, y: 0 } } = layer
    layer = { ...layer, originalBounds: { width, height }, cropOrigin }
  }
  if (!layer.role && !layer.inferredRole) {
    const guess = inferLayerRole(layer, getActiveCanvasSize(state))
    if (guess.role) layer = { ...layer, inferredRole: guess.role, roleConfidence: guess.confidence }
  }
  insertLayer(set, get, layer)
}

function addFrameLayer(set: EditorSet, get: EditorGet, options: NewFrame): string {
  const { parentId, cornerRadius, ...box } = options
  const frame = createFrameLayer({ ...box, existingLayers: get().layers })
  // The auto sizes are switched off after the defaults are spread, or the frame could give up the
  // width and height asked for. A cornerRadius of 0 counts as given.
  insertLayer(set, get, {
    ...frame,
    ...(parentId && { parentId }),
    frame: { ...frame.frame!, ...(cornerRadius !== undefined && { cornerRadius }), autoSizeX: false, autoSizeY: false },
  })
  return frame.id
}

function deleteLayers(set: EditorSet, get: EditorGet, ids: readonly string[]): void {
  if (!ids.length) return
  const { layers, selectedLayerIds } = get()
  // Descendants go too, since a child left behind would refer to a parent that is gone. The Set
  // takes care of a child that is named together with its parent.
  const gone = new Set([
    ...ids,
    ...createLayerTree(layers)
      .descendantsOf(ids)
      .map((layer) => layer.id),
  ])
  writeLayers(
    set,
    get,
    { kind: 'remove', ids: [...gone] },
    {
      selectedLayerIds: selectedLayerIds.filter((id) => !gone.has(id)),
    },
  )
  endLayerStep(get, true)
}

function reorderLayers(set: EditorSet, get: EditorGet, from: number, to: number): void {
  const { layers } = get()
  const moved = layers[from]
  if (moved) {
    // The target index counts in the list after the removal: moving a in [a, b, c] from 0 to 2
    // first gives [b, c], then [b, c, a].
    const order = layers.toSpliced(from, 1).toSpliced(to, 0, moved)
    writeLayers(set, get, { kind: 'order', ids: order.map((layer) => layer.id) })
  }
  endLayerStep(get)
}

function moveSelectedLayers(get: EditorGet, dx: number, dy: number): void {
  const { layers, selectedLayerIds } = get()
  const tree = createLayerTree(layers)
  const moving = listMovedLayers(tree, selectedLayerIds)
  if (!moving.length || (!dx && !dy)) return
  // Going through updateLayers applies locks and anchors and marks the thumbnail, so just the
  // history step remains to be done here.
  get().updateLayers(moving.map(({ id, x, y }) => ({ id, changes: { x: x + dx, y: y + dy } })))
  get().pushHistory()
}

/** A group has no picture of its own: its members change sides, each mirrored by itself. */
function flipGroup(tree: LayerTree, groupId: string, direction: 'horizontal' | 'vertical') {
  const [key, start, length] =
    direction === 'horizontal' ? (['flipX', 'x', 'width'] as const) : (['flipY', 'y', 'height'] as const)
  const members = listMovedLayers(tree, [groupId]).filter(({ type }) => type !== 'group')
  const box = unionOfRects(members.map((layer) => getRotatedBounds(layer, layer.rotation || 0, layer.pivotOverride)))
  return members.map((layer) => {
    const { rotation, skewX, skewY, pivotOverride } = layer
    // Mirrored about the middle of the box: if that runs from 10 to 400, a layer at 10 of width
    // 100 goes to 2 * 10 + 390 - 10 - 100 = 300. The checks on rotation and skew keep a missing
    // value from becoming NaN and 0 from becoming -0.
    const changes: LayerPatch = {
      [key]: !layer[key],
      [start]: 2 * box[start] + box[length] - layer[start] - (pivotOverride ? 0 : layer[length]),
      ...(rotation && { rotation: -rotation }),
      ...(skewX && { skewX: -skewX }),
      ...(skewY && { skewY: -skewY }),
    }
    return { id: layer.id, changes }
  })
}

function flipLayers(get: EditorGet, direction: 'horizontal' | 'vertical', ids: readonly string[]): void {
  const key = direction === 'horizontal' ? 'flipX' : 'flipY'
  const tree = createLayerTree(get().layers)
  // Starts from the outermost of the given layers. A member passed along with its group would
  // otherwise be flipped a second time by its own entry.
  const edits = listOutermost(tree, ids).flatMap((layer) =>
    layer.type === 'group' ? flipGroup(tree, layer.id, direction) : { id: layer.id, changes: { [key]: !layer[key] } },
  )
  if (!edits.length) return
  get().updateLayers(edits)
  get().pushHistory()
}

const withoutDistort = (layers: Layer[], ids: readonly string[]): LayerChange[] =>
  layers
    .filter((layer) => ids.includes(layer.id) && layer.distort !== undefined)
    .map((layer) => ({ kind: 'patch', id: layer.id, patch: { distort: undefined } }))

export const createLayerSlice: SliceCreator<LayerActions> = (set, get) => ({
  updateLayer: (layerId, patch) => updateLayer(set, get, layerId, patch),
  updateLayers: (changes) => updateLayers(set, get, changes),
  updateLayerText: (layerId, content, structured) => updateLayerText(set, get, layerId, content, structured),
  autoFitTextLayers: (families) => autoFitTextLayers(set, get, families),
  fitTextToContent: (ids) => {
    const changes = fitTextToContent(get().layers, ids ?? get().selectedLayerIds, get().activeLanguageCode)
    if (!changes.length) return
    writeLayers(set, get, changes)
    endLayerStep(get)
  },
  addLayer: (layer) => addLayer(set, get, layer),
  addImageLayer: (source, width, height, name, assetHash) => {
    const canvas = getActiveCanvasSize(get())
    const layer = createImageLayer(source, { width, height }, canvas, get().layers, name)
    // The hash goes on before the insert, so that hasUnsavedPicture answers false and the picture
    // is not imported again. The layer can be written into because it was just created and is not
    // in the store yet.
    if (assetHash) layer.shape!.fills![0]!.image!.assetHash = assetHash
    insertLayer(set, get, layer)
  },
  addFrameLayer: (frame) => addFrameLayer(set, get, frame),
  deleteLayer: (layerId) => deleteLayers(set, get, [layerId]),
  deleteLayers: (layerIds) => deleteLayers(set, get, layerIds),
  reorderLayers: (from, to) => reorderLayers(set, get, from, to),
  // Takes the list as given: no locks, anchors or linked words are applied here, and no history
  // step is recorded.
  setLayers: (layers) => writeLayers(set, get, { kind: 'list', layers }),
  moveSelectedLayers: (dx, dy) => moveSelectedLayers(get, dx, dy),
  flipLayers: (direction, ids) => flipLayers(get, direction, ids ?? get().selectedLayerIds),
  // null becomes undefined, the value that withoutDistort takes for no distort. The change passes
  // the layer's locks like any other patch.
  setLayerDistort: (layerId, distort) => get().updateLayer(layerId, { distort: distort ?? undefined }),
  resetLayerDistort: (ids) => {
    const changes = withoutDistort(get().layers, ids ?? get().selectedLayerIds)
    if (!changes.length) return
    writeLayers(set, get, changes)
    endLayerStep(get, true)
  },
})
