import { openLibraryFile } from '../../projects/files/openProjectFile.ts'
import { changePlaylistItems } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  copyOfItem,
  detachRef,
  insertAfter,
  moveListItem,
  removeItem,
  updateItemById,
} from '../../services/playlists/items.ts'
import { locateItemFile, savedPlaylistItemTitle } from '../../services/playlists/libraryFiles.ts'
import type { DividerItem, PlaylistItem, PresentationItem, ProPresenterRef } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { toastService } from '../../services/app/toastService.ts'
import { findProPresenterFileByUuid } from '../../services/proPresenter/libraryFiles.ts'

export type ItemPatch = Partial<Omit<PresentationItem, 'kind' | 'id'> & Omit<DividerItem, 'kind' | 'id'>>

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
    duplicate: (item: PlaylistItem) => add(item.id, copyOfItem(item)),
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

async function editSlides(file: LibraryFileEntry): Promise<void> {
  useEditorStore.getState().closePlaylistOverlay()
  await openLibraryFile(file)
}

async function editProPresenterSlides({ uuid }: ProPresenterRef, likelyName?: string): Promise<void> {
  const found = await findProPresenterFileByUuid(uuid, likelyName).catch(() => null)
  if (!found) return toastService.error("Couldn't find this ProPresenter presentation on this computer.")
  const { openProPresenterFileForEditing } = await import('../../interchange/proPresenter/index.ts')
  useEditorStore.getState().closePlaylistOverlay()
  await openProPresenterFileForEditing(found)
}

/** What opens the slides of a row in the editor; nothing for a row that has none. */
export function slidesEditorOf(item: PresentationItem): (() => void) | undefined {
  const { ref, titleCache } = item
  if (ref.source === 'pp') return () => void editProPresenterSlides(ref, titleCache)
  const file = locateItemFile(item)?.entry
  return file && (() => void editSlides(file))
}
