import { findDocument, presentationFileForDocument } from '../../hooks/documents/documentSlides.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { messageOf } from '../documentView.ts'

const get = useEditorStore.getState

/** The playlist item that the document was opened from, else the one that is selected in the open playlist. */
export function playlistHandoffOf(
  state: EditorState,
  documentId: string,
): { playlistId: string; itemId: string } | null {
  const opened = findDocument(state, documentId)?.openedFrom as { playlistId?: string; itemId?: string } | undefined
  const { playlistId = state.openPlaylistFile?.id, itemId = state.selectedItemId } = opened ?? {}
  return playlistId && itemId ? { playlistId, itemId } : null
}

const askToReplace = (title: string | undefined) =>
  confirmService.confirm({
    title: 'This playlist item already has a presentation',
    body: `Replace ${title ? `"${title}"` : 'it'} with this one, or insert this as a new item right after it?`,
    confirmLabel: 'Replace',
    cancelLabel: 'Insert after',
  })

export async function saveHighlightsToPlaylistItem(documentId: string): Promise<void> {
  const handoff = playlistHandoffOf(get(), documentId)
  if (!handoff) return
  try {
    await get().flushAutoSaveNow()
    const fileId = presentationFileForDocument(get(), documentId)
    if (!fileId) return toastService.error('No slides to save yet — highlight something first.')
    const presentation = { projectId: get().currentProjectId ?? '', fileId }
    const place = [await getWorkspaceRoot(), handoff.playlistId, handoff.itemId, presentation] as const
    let result = await get().attachHandoffPresentationToPlaylistItem(...place)
    if (!result.ok && result.reason === 'needs-resolution') {
      const resolution = (await askToReplace(result.existingTitle)) ? 'replace' : 'insert-after'
      result = await get().attachHandoffPresentationToPlaylistItem(...place, resolution)
    }
    if (result.ok) toastService.success('Saved to playlist')
    else toastService.error('Could not find that playlist item — it may have been removed.')
  } catch (error) {
    toastService.error(`Save failed: ${messageOf(error)}`)
  }
}
