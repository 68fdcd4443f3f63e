import { storeLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { activateCollabProjection, deactivateCollabProjection, refreshCollabProjection } from './documentRegistry.ts'
import { getEditorStore } from './editorStoreBridge.ts'
import { bringCollabDocumentUpToDate } from './slideSync.ts'

let endSession = (): void => {}
/** Whoever shares the open documents stops before the store goes on without them. */
export const beforeLiveCollabEnds = (end: () => void): void => void (endSession = end)

/** Attaches the open file to its document, or lets the store go on alone. */
export function switchLiveCollab(enabled: boolean): void {
  if (!enabled) endSession()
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
  refreshCollabProjection()
}
