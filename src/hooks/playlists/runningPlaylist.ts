import { toastService } from '../../services/app/toastService.ts'
import { isPendingRef, renameArrangement } from '../../services/playlists/items.ts'
import {
  statusOfItem,
  toLivePlaylistItem,
  type ItemStatus,
  type LivePlaylistItem,
} from '../../services/playlists/liveItems.ts'
import type { ItemsChange, Playlist, PlaylistItem, PlaylistRef } from '../../services/playlists/records.ts'
import type { EditorState } from '../editorStore/state.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState } = useEditorStore

export const findPlaylist = (state: EditorState, id: string | null | undefined): Playlist | undefined =>
  state.playlists.find((playlist) => playlist.id === id)

/** The playlist that the console runs. */
export const runningPlaylist = (state: EditorState): Playlist | undefined =>
  findPlaylist(state, state.ovcWorkspace?.activePlaylistRef?.fileId)

/** A row of the playlist that the console runs. */
export const findPlaylistItem = (state: EditorState, itemId: string | null): PlaylistItem | undefined =>
  runningPlaylist(state)?.items.find(({ id }) => id === itemId)

/** The row whose slides the console shows. The one on air can be another. */
export const loadedPlaylistItem = (state: EditorState): PlaylistItem | undefined =>
  findPlaylistItem(state, state.ovcSelectedItemId ?? state.ovcActiveItemId)

export const deckIdOfRef = (ref: PlaylistRef): string => (ref.source === 'pp' ? `pp:${ref.uuid}` : ref.fileId)

/** The id under which the console knows a row's deck; null for a row that has none. */
export function deckIdOf(item: PlaylistItem | undefined): string | null {
  if (item?.kind !== 'item' || !item.ref || isPendingRef(item.ref)) return null
  return deckIdOfRef(item.ref) || null
}

/** That row, once its own deck is the console's: it may still be loading, and a schedule loads decks of no row. */
export function itemOfLoadedDeck(state: EditorState): PlaylistItem | undefined {
  const item = loadedPlaylistItem(state)
  return deckIdOf(item) === state.ovcActivePresentationFileId ? item : undefined
}

export interface PlaylistThemeContext {
  playlistItemThemeId?: string
  playlistThemeId?: string
  arrangement?: string
}
/** What the playlist asks of a row's deck; nothing for a deck that came another way. */
export function playlistThemeContext(state: EditorState, item = loadedPlaylistItem(state)): PlaylistThemeContext {
  if (item?.kind !== 'item') return {}
  return {
    playlistItemThemeId: item.themeOverride?.projectId,
    playlistThemeId: runningPlaylist(state)?.theme?.projectId,
    arrangement: item.ref?.arrangement,
  }
}

let failures = 0
/** Rises with every change that could not be written. */
export const failedPlaylistChanges = (): number => failures

/** False when the change was not saved; the person was told. */
export async function changePlaylist(id: string | undefined, change: (playlist: Playlist) => Playlist) {
  try {
    if (id && (await getState().mutatePlaylist('', id, change))) return true
    toastService.error('Playlist is no longer loaded — change not saved.')
  } catch (error) {
    failures++
    console.error('[playlistSlice] playlist update failed:', error)
    toastService.error('Playlist change could not be saved.')
  }
  return false
}
export const changePlaylistItems = (id: string | undefined, change: ItemsChange): Promise<boolean> =>
  changePlaylist(id, (playlist) => {
    const items = change(playlist.items)
    return items === playlist.items ? playlist : { ...playlist, items }
  })
export const changeRunningItems = (change: ItemsChange): Promise<boolean> =>
  changePlaylistItems(runningPlaylist(getState())?.id, change)

/** In all playlists: a row with the old name would bring that arrangement back from the file's versions. */
export async function renameArrangementInPlaylists(fileId: string, from: string, to: string): Promise<void> {
  const rename: ItemsChange = (items) => renameArrangement(items, fileId, from, to)
  for (const { id, items } of getState().playlists) if (rename(items) !== items) await changePlaylistItems(id, rename)
}

export const ovcRunsheetItems = (state: EditorState): LivePlaylistItem[] =>
  runningPlaylist(state)?.items.map(toLivePlaylistItem) ?? []
export const getItemStatus = ({ openPlaylistFile: open }: EditorState, itemId: string): ItemStatus | null =>
  open && statusOfItem(open, itemId)
