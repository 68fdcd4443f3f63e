import type { Layer } from '../../layers/layer.ts'
import { CollabDocument } from '../../services/collabDocument/CollabDocument.ts'
import { createDocumentHistory, type CollabHistory } from '../../services/collabDocument/documentHistory.ts'
import { isLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { createCollabProjection, type CollabProjection } from '../../services/collabDocument/projection.ts'
import { loadCollabDocumentFromSidecar } from '../../services/collabDocument/sidecar.ts'
import { CollabUndoManager } from '../../services/collabDocument/undoManager.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { normalizeLegacyLayers } from '../../model/legacyLayers.ts'
import type { HeskFile } from '../../model/records.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import {
  getActiveVariantAddress,
  getEditorStore,
  setProjectedDocument,
  setProjectionTargetAddress,
} from './editorStoreBridge.ts'

interface Active {
  fileId: string
  projection: CollabProjection
  manager: CollabUndoManager | null
  history: CollabHistory | undefined
}
const documents = new Map<string, CollabDocument>()
/** Files whose document a session shares: nothing may replace it meanwhile. */
const held = new Map<string, number>()
let active: Active | null = null

export const getCollabDocument = (fileId: string): CollabDocument | null => documents.get(fileId) ?? null
export const getProjectedFileId = (): string | null => active?.fileId ?? null
export const getActiveHistory = (): CollabHistory | null => active?.history ?? null
export const isCollabDocumentHeld = (fileId: string): boolean => held.has(fileId)

/** Keeps the file's document registered until the answer is called. */
export function holdCollabDocument(fileId: string): () => void {
  held.set(fileId, (held.get(fileId) ?? 0) + 1)
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    const left = held.get(fileId)! - 1
    if (left) held.set(fileId, left)
    else held.delete(fileId)
  }
}

/** Registers a document that exists already, such as a guest's. Answers the one that the file has afterwards. */
export function adoptCollabDocument(fileId: string, cdoc: CollabDocument): CollabDocument {
  const previous = documents.get(fileId)
  if (previous === cdoc) return cdoc
  if (previous && held.has(fileId)) {
    cdoc.destroy()
    return previous
  }
  forgetCollabDocument(fileId)
  documents.set(fileId, cdoc)
  return cdoc
}
/** The payload comes from the editor's slides, with what only the running editor can read. */
export const registerCollabDocument = (fileId: string, file: HeskFile): CollabDocument =>
  held.has(fileId) && documents.has(fileId)
    ? documents.get(fileId)!
    : adoptCollabDocument(fileId, CollabDocument.fromManifest(file))

/** For a file that was just read: with everybody's history, where the document stored beside it still says the same. */
export async function loadCollabDocument(
  fileId: string,
  backend: StorageBackend | null,
  filePath: string,
  file: HeskFile,
): Promise<CollabDocument> {
  return adoptCollabDocument(fileId, await loadCollabDocumentFromSidecar(backend, filePath, file))
}

/** When a file or its project closes. */
export function forgetCollabDocument(fileId: string): void {
  if (active?.fileId === fileId) deactivateCollabProjection()
  documents.get(fileId)?.destroy()
  documents.delete(fileId)
}
export function forgetAllCollabDocuments(): void {
  held.clear()
  for (const fileId of documents.keys()) forgetCollabDocument(fileId)
}

/** By the layer that was read from the document: the store's record of it. */
const inStore = new WeakMap<Layer, Layer>()

/** Layers that did not change stay the same objects, so that only what changed is drawn again. */
function withKeptLayers(layers: Layer[], before: readonly Layer[]): Layer[] {
  const known = new Map(before.map((layer) => [layer.id, layer]))
  const unique = new Map(layers.toReversed().map((layer) => [layer.id, layer]))
  return layers
    .filter((layer) => unique.get(layer.id) === layer)
    .map((layer) => {
      const held = inStore.get(layer)
      if (held) return held
      // A copy, since the projection hands out what it has read again.
      const sound = { ...layer }
      normalizeLegacyLayers([sound])
      const previous = known.get(layer.id)
      const chosen = previous && jsonValuesEqual(previous, sound) ? previous : sound
      inStore.set(layer, chosen)
      return chosen
    })
}
function applyLayers(layers: Layer[]): void {
  getEditorStore().setState((state) => ({
    layers: withKeptLayers(layers, state.layers),
    renderVersion: state.renderVersion + 1,
  }))
}

/** From now on the file's document feeds the store's layers, and edits of them go into the document. */
export function activateCollabProjection(fileId: string): void {
  const cdoc = documents.get(fileId)
  if (!isLiveCollabEnabled() || active?.fileId === fileId || !cdoc) return
  deactivateCollabProjection()
  // A variant that the document lacks belongs to the store alone: an empty list would take its layers away.
  const getActiveKey = () => {
    const address = getActiveVariantAddress()
    return address && cdoc.hasVariant(address) ? address : null
  }
  const projection = createCollabProjection({
    doc: cdoc.doc,
    getActiveKey,
    applyLayers,
    onError: (error) => console.error('[collabDocument/documentRegistry] projection error', error),
  })
  const manager = CollabUndoManager.create(cdoc.doc)
  const history = manager ? createDocumentHistory(cdoc, manager, getActiveKey) : undefined
  active = { fileId, projection, manager, history }
  const projected = { fileId, cdoc, history }
  setProjectedDocument(projected)
}

export function deactivateCollabProjection(): void {
  active?.projection.destroy()
  active?.manager?.destroy()
  active = null
  setProjectedDocument(null)
  setProjectionTargetAddress(null)
}

/** After every switch of the active slide or variant. */
export const refreshCollabProjection = (): void => active?.projection.rebind()
