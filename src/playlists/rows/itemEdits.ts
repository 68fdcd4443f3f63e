import { openLibraryFile } from '../../app/index.ts'
import { changePlaylistItems } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  detachRef,
  insertAfter,
  moveListItem,
  newPlaylistItemId,
  removeItem,
  updateItemById,
} from '../../services/playlists/items.ts'
import { savedPlaylistItemTitle } from '../../services/playlists/libraryFiles.ts'
import type { DividerItem, PlaylistItem, PresentationItem } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'

export type ItemPatch = Partial<Omit<PresentationItem, 'kind' | 'id'> & Omit<DividerItem, 'kind' | 'id'>>

/** A copy is this playlist's own: two rows must never stand for one item of the plan. */
function copyOf(item: PlaylistItem): PlaylistItem {
  if (item.kind === 'divider') return { ...item, id: newPlaylistItemId('d'), pcoItemId: undefined, pcoNotes: undefined }
  return { ...item, id: newPlaylistItemId('p'), pcoOrigin: undefined, pcoNotes: undefined, preAttach: undefined }
}

/** Each works on the rows as the file holds them at its turn, and tells the person when it can't be saved. */
export function itemEditsOf(playlistId: string) {
  const update = (itemId: string, change: (item: PlaylistItem) => PlaylistItem) =>
    changePlaylistItems(playlistId, (items) => updateItemById(items, itemId, change))
  const add = (afterId: string | null, item: PlaylistItem) =>
    changePlaylistItems(playlistId, (items) => insertAfter(items, afterId, item))
  return {
    update,
    /** Null: at the end. */
    add,
    /** A field given as undefined is taken away. */
    patch: (itemId: string, fields: ItemPatch) => update(itemId, (item) => ({ ...item, ...fields })),
    duplicate: (item: PlaylistItem) => add(item.id, copyOf(item)),
    detach: (itemId: string) =>
      update(itemId, (item) => (item.kind === 'item' ? detachRef(item, savedPlaylistItemTitle(item)) : item)),
    remove: (itemId: string) => changePlaylistItems(playlistId, (items) => removeItem(items, itemId)),
    move: (itemId: string, by: 1 | -1) =>
      changePlaylistItems(playlistId, (items) => {
        const from = items.findIndex(({ id }) => id === itemId)
        return moveListItem(items, from, from + by)
      }),
  }
}
export type ItemEdits = ReturnType<typeof itemEditsOf>

export async function editSlides(file: LibraryFileEntry): Promise<void> {
  useEditorStore.getState().closePlaylistOverlay()
  await openLibraryFile(file)
}
