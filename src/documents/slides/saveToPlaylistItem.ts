import { errorText } from '../../services/app/errorText.ts'
import { findDocument, presentationFileForDocument } from '../../hooks/documents/documentSlides.ts'
import { patchHeldDocument } from '../../hooks/documents/openDocuments.ts'
import { askedHandoff, type PlaylistHandoff } from '../../hooks/documents/playlistHandoff.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { changePlaylistItems, deckIdOf, findPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { resolveCurrentProjectPath } from '../../hooks/themes/currentProject.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { newPresentationItem } from '../../services/playlists/items.ts'
import type { HeskRef } from '../../services/playlists/records.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'

const get = useEditorStore.getState

/** The row that the document was saved to, else the playlist that asked for it, else the selected row of the open one. */
export function playlistHandoffOf(state: EditorState, documentId: string): PlaylistHandoff | null {
  const [asked, opened] = [askedHandoff(), findDocument(state, documentId)?.openedFrom as PlaylistHandoff | undefined]
  if (asked && asked.playlistId !== opened?.playlistId) return asked
  const { openPlaylistFile: open, selectedItemId: itemId } = state
  return opened ?? (open && itemId ? { playlistId: open.id, itemId } : null)
}

async function addRow(documentId: string, playlistId: string, ref: HeskRef): Promise<void> {
  const item = newPresentationItem(ref, findDocument(get(), documentId)?.name)
  if (!(await changePlaylistItems(playlistId, (items) => [...items, item]))) return
  patchHeldDocument(documentId, { openedFrom: { playlistId, itemId: item.id } })
  toastService.success('Saved to playlist')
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
    const presentation = { projectId: projectFolder().project?.id ?? '', fileId }
    const folder = resolveCurrentProjectPath(get())
    // The playlist finds its rows' files in the library.
    if (folder) await getLibraryService().indexProjectFolder(folder)
    if (!handoff.itemId) return await addRow(documentId, handoff.playlistId, { source: 'hesk', ...presentation })
    const row = findPlaylist(get(), handoff.playlistId)?.items.find(({ id }) => id === handoff.itemId)
    if (deckIdOf(row) === fileId) return toastService.success('Saved to playlist')
    const place = [await getWorkspaceRoot(), handoff.playlistId, handoff.itemId, presentation] as const
    let result = await get().attachHandoffPresentationToPlaylistItem(...place)
    if (!result.ok && result.reason === 'needs-resolution') {
      const resolution = (await askToReplace(result.existingTitle)) ? 'replace' : 'insert-after'
      result = await get().attachHandoffPresentationToPlaylistItem(...place, resolution)
    }
    if (result.ok) toastService.success('Saved to playlist')
    else toastService.error('Could not find that playlist item — it may have been removed.')
  } catch (error) {
    toastService.error(`Save failed: ${errorText(error)}`)
  }
}
