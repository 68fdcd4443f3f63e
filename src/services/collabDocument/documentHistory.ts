import * as Y from 'yjs'
import type { VariantAddress } from '../../model/variantKeys.ts'
import type { CollabDocument } from './CollabDocument.ts'
import type { CollabUndoManager } from './undoManager.ts'

/** The document's undo as the editor presses it: what a step brings back is sound before anybody draws the next frame. */
export function createDocumentHistory(
  cdoc: CollabDocument,
  manager: CollabUndoManager,
  getActiveKey: () => VariantAddress | null,
) {
  const repaired = (changed: boolean) => {
    const address = getActiveKey()
    if (changed && address && cdoc.hasVariant(address)) cdoc.repairVariantLayers(address)
    return changed
  }
  return {
    get undoDepth() {
      return manager.undoDepth
    },
    undo: () => repaired(manager.undo()),
    redo: () => repaired(manager.redo()),
    canUndo: manager.canUndo,
    canRedo: manager.canRedo,
    clear: manager.clear,
    markBoundary: manager.markBoundary,
    holdStep: (hold: boolean) => manager.holdStep(hold),
    /** Holds the words and keys of all that a step can bring back; empty while there is none. */
    text: () =>
      manager.canUndo() || manager.canRedo() ? new TextDecoder().decode(Y.encodeStateAsUpdate(cdoc.doc)) : '',
  }
}
export type CollabHistory = ReturnType<typeof createDocumentHistory>
