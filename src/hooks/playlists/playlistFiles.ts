import { getWorkspaceRoot, onWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'
import { attachRef, insertAfter, newPresentationItem, updateItemById } from '../../services/playlists/items.ts'
import { getPlaylistFileStore, type PlaylistFileStore } from '../../services/playlists/PlaylistFileStore.ts'
import type { HeskRef, Playlist, PlaylistItem } from '../../services/playlists/records.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { mergeChange } from '../../model/mergeChange.ts'
import { countAsWrite } from '../../services/projectFolder/project/fileWriteChain.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import {
  initialPlaylistFields,
  type AttachResolution,
  type AttachResult,
  type NewPlaylist,
  type PlaylistStep,
} from '../editorStore/playlistSlice.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState, setState } = useEditorStore
const maxUndoSteps = 100

/** Reads take their turn too: a slow one would bring back what a change has just replaced. */
const inTurn = <T>(root: string, work: (files: PlaylistFileStore) => Promise<T>): Promise<T> =>
  withKeyLock('playlists', async () => work(getPlaylistFileStore(root || (await getWorkspaceRoot()))))
const changeInTurn: typeof inTurn = (root, work) => countAsWrite(inTurn(root, work))

const findLoaded = (id: string) => getState().playlists.find((playlist) => playlist.id === id)

/** Screens that show an unchanged playlist have nothing to draw again. */
function keepKnown(playlist: Playlist): Playlist {
  const known = findLoaded(playlist.id)
  return known && jsonValuesEqual(known, playlist) ? known : playlist
}

function takeIn(written: Playlist): Playlist {
  const playlist = keepKnown(written)
  setState(({ playlists, openPlaylistFile }) => ({
    playlists: findLoaded(playlist.id)
      ? playlists.map((one) => (one.id === playlist.id ? playlist : one))
      : [...playlists, playlist],
    ...(openPlaylistFile?.id === playlist.id && { openPlaylistFile: playlist }),
  }))
  return playlist
}

export const refreshPlaylists = (root: string): Promise<void> =>
  inTurn(root, async (files) => {
    const playlists = (await files.list()).map(keepKnown)
    // One that a sync service holds just now must not leave the console in the middle of a service.
    for (const known of getState().playlists.filter(({ id }) => !playlists.some((one) => one.id === id))) {
      const kept = await files.read(known.id).catch(() => known)
      if (kept) playlists.push(kept)
    }
    setState(({ openPlaylistFile: open }) => ({
      playlists,
      openPlaylistFile: playlists.find(({ id }) => id === open?.id) ?? open,
    }))
  })

export const loadPlaylist = (root: string, id: string): Promise<Playlist | null> =>
  inTurn(root, async (files) => {
    const playlist = await files.read(id)
    return playlist && takeIn(playlist)
  })

export const addPlaylist = (root: string, { name, playlistType, content }: NewPlaylist): Promise<Playlist> =>
  changeInTurn(root, async (files) => takeIn(await files.create(name, playlistType, content)))

export const deletePlaylist = (root: string, id: string): Promise<void> =>
  changeInTurn(root, async (files) => {
    await files.delete(id)
    setState(({ playlists, activePlaylistId, openPlaylistFile }) => ({
      playlists: playlists.filter((playlist) => playlist.id !== id),
      ...(activePlaylistId === id && { activePlaylistId: null }),
      ...(openPlaylistFile?.id === id && { openPlaylistFile: null, selectedItemId: null }),
    }))
  })

/** Null when there is no such playlist. */
async function rewrite(files: PlaylistFileStore, id: string, change: (playlist: Playlist) => Playlist) {
  const before = (await files.read(id)) ?? findLoaded(id)
  if (!before) return null
  const changed = change(before)
  if (changed === before) return { before, after: takeIn(before) }
  const { createdAt, heskVersion, type } = before
  const updatedAt = jsonValuesEqual(changed.items, before.items) ? changed.updatedAt : new Date().toISOString()
  const after = await files.save(changed, { id, createdAt, heskVersion, type, updatedAt })
  return { before, after: takeIn(after) }
}

/** As the way back from a change. */
const wayBack = ({ before, after }: Record<'before' | 'after', Playlist>): PlaylistStep => ({
  from: after.items,
  to: before.items,
})

function recordStep(playlistId: string, step: PlaylistStep): void {
  const { playlistOverlay: overlay, playlistOverlayHistory: history } = getState()
  if (overlay?.playlistId !== playlistId) return
  const past = [...(history?.playlistId === playlistId ? history.past : []), step].slice(-maxUndoSteps)
  setState({ playlistOverlayHistory: { playlistId, past, future: [] } })
}

export const mutatePlaylist = (root: string, id: string, change: (playlist: Playlist) => Playlist) =>
  changeInTurn(root, async (files) => {
    const written = await rewrite(files, id, change)
    if (!written) return null
    if (!jsonValuesEqual(written.before.items, written.after.items)) recordStep(id, wayBack(written))
    return written.after
  })

/** The history moves only once the file has: a failed write costs no step. */
export const stepHistory = (root: string, direction: 'undo' | 'redo'): Promise<boolean> =>
  changeInTurn(root, async (files) => {
    const { playlistOverlay: overlay, playlistOverlayHistory: history } = getState()
    if (!history || history.playlistId !== overlay?.playlistId) return false
    const [from, to] = direction === 'undo' ? (['past', 'future'] as const) : (['future', 'past'] as const)
    const step = history[from].at(-1)
    if (!step) return false
    const written = await rewrite(files, history.playlistId, (playlist) => ({
      ...playlist,
      items: mergeChange(playlist.items, step.from, step.to) as PlaylistItem[],
    }))
    if (!written) return false
    const moved = { ...history, [from]: history[from].slice(0, -1), [to]: [...history[to], wayBack(written)] }
    if (getState().playlistOverlayHistory === history) setState({ playlistOverlayHistory: moved })
    return true
  })

export async function attachPresentation(
  root: string,
  playlistId: string,
  itemId: string,
  { projectId, fileId }: { projectId: string; fileId: string },
  resolution?: AttachResolution,
): Promise<AttachResult> {
  const ref: HeskRef = { source: 'hesk', projectId, fileId }
  let result: AttachResult = { ok: false, reason: 'not-found' }
  await mutatePlaylist(root, playlistId, (playlist) => {
    const row = playlist.items.find(({ id }) => id === itemId)
    if (!row) return playlist
    if (row.kind === 'item' && !resolution) {
      result = { ok: false, reason: 'needs-resolution', existingTitle: row.titleCache }
      return playlist
    }
    result = { ok: true }
    const items =
      row.kind === 'divider' || resolution === 'replace'
        ? updateItemById(playlist.items, itemId, (item) => attachRef(item, ref))
        : insertAfter(playlist.items, itemId, newPresentationItem(ref))
    return { ...playlist, items }
  })
  return result
}

onWorkspaceRootChanged(() => {
  getState().pcoAutoGenPrompt?.answer(false)
  void inTurn('', async () => setState(initialPlaylistFields()))
  refreshPlaylists('').catch((error: unknown) => console.error('[playlistSlice] Failed to list playlists:', error))
})
