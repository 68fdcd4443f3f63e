import { storeLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { activateCollabProjection, deactivateCollabProjection, rebindCollabProjection } from './documentRegistry.ts'
import { getEditorStore } from './editorStoreBridge.ts'
import { bringCollabDocumentUpToDate } from './slideSync.ts'

/** Attaches the open file to its document, or lets the store go on alone. */
export function switchLiveCollab(enabled: boolean): void {
  storeLiveCollabEnabled(enabled)
  if (!enabled) {
    deactivateCollabProjection()
    return
  }
  const state = getEditorStore().getState()
  const { activeFileId } = state
  if (!activeFileId) return
  state.saveCurrentLayersToVariant()
  bringCollabDocumentUpToDate(activeFileId)
  activateCollabProjection(activeFileId)
  rebindCollabProjection()
}
