import type { Layer } from '../../layers/layer.ts'
import type { DocumentEdits, EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import { getCollabWriteTarget } from '../collabDocument/editorStoreBridge.ts'
import { quietOrigin } from './documentSteps.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'

/** A change of the active variant's layers. Several that belong together go in one list: one undo step, one redraw. */
export type LayerChange =
  | { kind: 'patch'; id: string; patch: Partial<Layer> }
  | { kind: 'insert'; layer: Layer; index?: number }
  | { kind: 'remove'; ids: readonly string[] }
  /** Ids in their new list order. */
  | { kind: 'order'; ids: readonly string[] }
  /** The whole new list; records that stay the same object are taken as unchanged. */
  | { kind: 'list'; layers: readonly Layer[] }

type OtherFields = Partial<Omit<EditorState, 'layers' | 'renderVersion'>>

const inOrder = (layers: readonly Layer[], ids: readonly string[]): Layer[] => {
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  const named = [...new Set(ids)].flatMap((id) => byId.get(id) ?? [])
  const rest = layers.filter((layer) => !ids.includes(layer.id))
  return [...named, ...rest].map((layer, zIndex) => (layer.zIndex === zIndex ? layer : { ...layer, zIndex }))
}

export function applyLayerChange(layers: Layer[], change: LayerChange): Layer[] {
  switch (change.kind) {
    case 'patch':
      return layers.map((layer) => (layer.id === change.id ? { ...layer, ...change.patch } : layer))
    case 'insert': {
      const others = layers.filter((layer) => layer.id !== change.layer.id)
      return others.toSpliced(change.index ?? others.length, 0, change.layer)
    }
    case 'remove':
      return layers.filter((layer) => !change.ids.includes(layer.id))
    case 'order':
      return inOrder(layers, change.ids)
    case 'list':
      return [...change.layers]
  }
}

export const diffLayerPatch = (from: Layer, to: Layer): Partial<Layer> =>
  Object.fromEntries(
    Object.keys({ ...from, ...to })
      .filter((key) => from[key as keyof Layer] !== to[key as keyof Layer])
      .map((key) => [key, to[key as keyof Layer]]),
  )

/** Brings the document from the old list to the new one by the smallest edits, so that others' edits beside them stay. */
export function writeLayerDiffToCollabDocument(
  cdoc: DocumentEdits,
  addr: VariantAddress,
  before: readonly Layer[],
  after: readonly Layer[],
): void {
  const old = new Map(before.map((layer) => [layer.id, layer]))
  const kept = new Set(after.map((layer) => layer.id))
  cdoc.transact(() => {
    const gone = before.filter((layer) => !kept.has(layer.id)).map((layer) => layer.id)
    if (gone.length) cdoc.removeLayers(addr, gone)
    after.forEach((layer, index) => {
      const previous = old.get(layer.id)
      if (!previous) cdoc.insertLayer(addr, layer, index)
      else if (previous !== layer) {
        const patch = diffLayerPatch(previous, layer)
        if (Object.keys(patch).length) cdoc.updateLayerProps(addr, layer.id, patch)
      }
    })
    // Not `reorderLayers`: that renumbers every zIndex, and here the list already carries its own.
    const stayed = before.filter((layer) => kept.has(layer.id))
    const staying = after.filter((layer) => old.has(layer.id))
    if (staying.some((layer, index) => layer.id !== stayed[index]?.id)) cdoc.setVariantLayers(addr, after)
  })
}

function writeToDocument(cdoc: DocumentEdits, addr: VariantAddress, layers: Layer[], change: LayerChange): void {
  if (change.kind === 'patch') cdoc.updateLayerProps(addr, change.id, change.patch)
  else if (change.kind === 'insert') cdoc.insertLayer(addr, change.layer, change.index)
  else if (change.kind === 'remove') cdoc.removeLayers(addr, change.ids)
  else if (change.kind === 'order') cdoc.reorderLayers(addr, change.ids)
  else writeLayerDiffToCollabDocument(cdoc, addr, layers, change.layers)
}

/**
 * The only way to change the active variant's layers: into the bound document, which brings them back into the store,
 * or into the store itself. `other` fields change in the same step. History and thumbnails are the caller's, when a
 * user's step ends. Another `origin` keeps the change out of the document's undo.
 */
export function writeLayers(
  set: EditorSet,
  get: EditorGet,
  changes: LayerChange | readonly LayerChange[],
  other: OtherFields = {},
  options: { origin?: EditOrigin } = {},
): void {
  const list = Array.isArray(changes) ? (changes as readonly LayerChange[]) : [changes as LayerChange]
  const target = getCollabWriteTarget(get())
  if (!target) {
    set((state) => ({
      isDirty: true,
      ...other,
      layers: list.reduce(applyLayerChange, state.layers),
      renderVersion: state.renderVersion + 1,
    }))
    return
  }
  const { cdoc, addr } = target
  cdoc.transact(() => {
    // The store's own records, not the document's: only these keep their identity where nothing changed.
    let layers = get().layers
    for (const change of list) {
      writeToDocument(cdoc, addr, layers, change)
      layers = applyLayerChange(layers, change)
    }
  }, options.origin)
  set({ isDirty: true, ...other })
}

/** Changes layers without the user's doing: no step of their own, so that an undo reaches the user's last one. */
export function writeLayersQuietly(
  set: EditorSet,
  get: EditorGet,
  layers: readonly Layer[],
  other?: OtherFields,
): void {
  const { historyStack, historyIndex, layers: before } = get()
  const recorded = historyStack[historyIndex]
  const isRecorded = recorded?.length === before.length && recorded.every((layer, index) => layer === before[index])
  writeLayers(set, get, { kind: 'list', layers }, other, { origin: quietOrigin(get) })
  if (isRecorded) get().amendHistory()
}
