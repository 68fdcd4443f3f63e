import { useEffect, useMemo, useRef } from 'react'
import { palettePlaylist } from '../ui/palette/playlistPort.ts'
import type { NamedPresentation } from '../ui/palette/types.ts'
import { changePlaylistItems } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { newPresentationItem, updateItemById } from '../services/playlists/items.ts'
import { attachChosen } from '../services/playlists/plans/planRows.ts'
import type { Playlist, PlaylistRef } from '../services/playlists/records.ts'
import type { LibraryFileEntry } from '../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../services/projectFolder/library/LibraryService.ts'
import { useLibraryRevision } from '../services/projectFolder/library/useLibraryProjects.ts'

/** Whether the library lists the playlists as this window has them: then it wrote the last change itself. */
export function areKnown(listed: readonly LibraryFileEntry[]): boolean {
  const { playlists } = useEditorStore.getState()
  const own = new Map(listed.filter(({ origin }) => origin === 'workspace').map((entry) => [entry.id, entry]))
  const isKnown = ({ id, name, updatedAt }: Playlist) =>
    own.get(id)?.name === name && own.get(id)?.modifiedAt === Date.parse(updatedAt)
  return own.size === playlists.length && playlists.every(isKnown)
}

/** The workspace's playlists, the one changed last first. Those that another computer saves come by themselves. */
export function usePlaylists(): Playlist[] {
  useLibraryRevision()
  const onDisk = getLibraryService()
    .listPlaylists()
    .map(({ id, name, modifiedAt }) => [id, name, modifiedAt])
    .join()
  const isRead = useRef(false)
  useEffect(() => {
    // After years there are hundreds, and the next change would wait until all are read.
    if (isRead.current && areKnown(getLibraryService().listPlaylists())) return
    isRead.current = true
    useEditorStore
      .getState()
      .refreshPlaylists('')
      .catch((error: unknown) => console.error('[playlistSlice] Failed to list playlists:', error))
  }, [onDisk])
  const playlists = useEditorStore((state) => state.playlists)
  return useMemo(() => playlists.toSorted((a, b) => Date.parse(b.updatedAt) - Date.parse(a.updatedAt)), [playlists])
}

export const rowFor = ({ ref, name }: NamedPresentation) => newPresentationItem(ref as PlaylistRef, name)

/** While it is in view, results of the search can be added to this playlist. */
export function usePaletteTarget(playlistId: string | undefined): void {
  useEffect(() => {
    if (!playlistId) return undefined
    const target = {
      append: (added: NamedPresentation) => changePlaylistItems(playlistId, (items) => [...items, rowFor(added)]),
      fill: (itemId: string, { ref, name }: NamedPresentation) =>
        changePlaylistItems(playlistId, (items) =>
          updateItemById(items, itemId, (item) => attachChosen(item, ref as PlaylistRef, name)),
        ),
    }
    palettePlaylist.join({ target })
    return () => {
      if (palettePlaylist().target === target) palettePlaylist.join({ target: null })
    }
  }, [playlistId])
}
