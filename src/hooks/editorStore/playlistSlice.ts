import type { Playlist, PlaylistItem, PlaylistType } from '../../services/playlists/records.ts'
import type { SliceCreator } from './state.ts'

export interface PlaylistOverlay {
  open: true
  playlistId: string | null
  /** Without a playlist: the preview of this Planning Center plan. */
  planId: string | null
  serviceTypeId?: string
  /** The screen that opened it. */
  source: string
}
/** The rows before and after a step. Made on the list as it is then, it leaves alone what others changed since. */
export interface PlaylistStep {
  from: PlaylistItem[]
  to: PlaylistItem[]
}
export interface PlaylistHistory {
  playlistId: string
  /** The newest last. */
  past: PlaylistStep[]
  future: PlaylistStep[]
}
export interface NewPlaylist {
  name: string
  playlistType: PlaylistType
  /** What it holds from the start. */
  content?: Partial<Playlist>
}
export interface OverlayRequest {
  playlistId?: string
  planId?: string
  serviceTypeId?: string
  source?: string
  libraryPath?: string
}
export type AttachResolution = 'replace' | 'insert-after'
export type AttachResult =
  | { ok: true }
  | { ok: false; reason: 'not-found' }
  | { ok: false; reason: 'needs-resolution'; existingTitle?: string }
export interface AutoGenPrompt {
  titles: string[]
  answer: (isWanted: boolean) => void
}

interface PlaylistFields {
  playlists: Playlist[]
  activePlaylistId: string | null
  /** The one that is being edited. */
  openPlaylistFile: Playlist | null
  selectedItemId: string | null
  /** Rows that are shown with all their details. */
  expandedItemIds: ReadonlySet<string>
  playlistOverlay: PlaylistOverlay | null
  playlistOverlayHistory: PlaylistHistory | null
  /** An import of a plan waits for the answer. */
  pcoAutoGenPrompt: AutoGenPrompt | null
}

/** The one road to a playlist's file. `root` is the workspace's folder; an empty one means the one in use. */
export interface PlaylistSlice extends PlaylistFields {
  refreshPlaylists(root: string): Promise<void>
  addPlaylist(root: string, wanted: NewPlaylist): Promise<Playlist>
  /** Does nothing for a playlist that isn't loaded. */
  updatePlaylistById(root: string, id: string, patch: Partial<Playlist>): Promise<void>
  setPlaylistItems(root: string, id: string, items: PlaylistItem[]): Promise<void>
  /** `change` is given what the file holds at that moment. Null when there is no such playlist. */
  mutatePlaylist(root: string, id: string, change: (playlist: Playlist) => Playlist): Promise<Playlist | null>
  deletePlaylistById(root: string, id: string): Promise<void>
  setActivePlaylistId(root: string | undefined, id: string | null): Promise<void>
  attachHandoffPresentationToPlaylistItem(
    root: string,
    playlistId: string,
    itemId: string,
    presentation: { projectId: string; fileId: string },
    resolution?: AttachResolution,
  ): Promise<AttachResult>
  openPlaylist(root: string, id: string): Promise<void>
  closePlaylist(): void
  selectItem(itemId: string | null): void
  toggleExpanded(itemId: string): void
  openPlaylistOverlay(request: string | OverlayRequest, source?: string): Promise<void>
  closePlaylistOverlay(): void
  undoPlaylistOverlay(root: string): Promise<boolean>
  redoPlaylistOverlay(root: string): Promise<boolean>
  setPcoAutoGenPrompt(prompt: AutoGenPrompt | null): void
}

export const initialPlaylistFields = (): PlaylistFields => ({
  playlists: [],
  activePlaylistId: null,
  openPlaylistFile: null,
  selectedItemId: null,
  expandedItemIds: new Set(),
  playlistOverlay: null,
  playlistOverlayHistory: null,
  pcoAutoGenPrompt: null,
})

const nothingChosen = () => ({ selectedItemId: null, expandedItemIds: new Set<string>() })

let loading: Promise<typeof import('../playlists/playlistFiles.ts')> | undefined
/** One promise for all, so that changes go on in the order in which they were asked for. */
const files = () => (loading ??= import('../playlists/playlistFiles.ts'))

export const createPlaylistSlice: SliceCreator<PlaylistSlice> = (set, get) => ({
  ...initialPlaylistFields(),
  refreshPlaylists: async (root) => (await files()).refreshPlaylists(root),
  addPlaylist: async (root, wanted) => (await files()).addPlaylist(root, wanted),
  async updatePlaylistById(root, id, patch) {
    if (!get().playlists.some((playlist) => playlist.id === id)) return
    await get().mutatePlaylist(root, id, (playlist) => ({ ...playlist, ...patch }))
  },
  setPlaylistItems: (root, id, items) => get().updatePlaylistById(root, id, { items }),
  mutatePlaylist: async (root, id, change) => (await files()).mutatePlaylist(root, id, change),
  deletePlaylistById: async (root, id) => (await files()).deletePlaylist(root, id),
  async setActivePlaylistId(root, id) {
    const isLoaded = get().playlists.some((playlist) => playlist.id === id)
    if (id !== null && root !== undefined && !isLoaded) {
      await (await files()).loadPlaylist(root, id).catch((error: unknown) => {
        console.error(`[playlistSlice] Failed to load playlist ${id}:`, error)
      })
    }
    set({ activePlaylistId: id })
  },
  attachHandoffPresentationToPlaylistItem: async (...given) => (await files()).attachPresentation(...given),
  async openPlaylist(root, id) {
    // Its rows can be on the screen before the file is read: what is chosen there meanwhile stays chosen.
    set(nothingChosen())
    set({ openPlaylistFile: await (await files()).loadPlaylist(root, id) })
  },
  closePlaylist: () => set({ openPlaylistFile: null, ...nothingChosen() }),
  selectItem: (selectedItemId) => set({ selectedItemId }),
  toggleExpanded: (itemId) =>
    set(({ expandedItemIds }) => {
      const others = new Set(expandedItemIds)
      return { expandedItemIds: others.delete(itemId) ? others : others.add(itemId) }
    }),
  async openPlaylistOverlay(request, openedFrom) {
    const wanted = typeof request === 'string' ? { playlistId: request, source: openedFrom } : request
    const { playlistId = null, planId = null, serviceTypeId, source = 'home', libraryPath = '' } = wanted
    set({ playlistOverlay: { open: true, playlistId, planId, serviceTypeId, source }, playlistOverlayHistory: null })
    if (!playlistId) return get().closePlaylist()
    await get().setActivePlaylistId(libraryPath, playlistId)
    await get().openPlaylist(libraryPath, playlistId)
  },
  closePlaylistOverlay() {
    set({ playlistOverlay: null, playlistOverlayHistory: null })
    get().closePlaylist()
  },
  undoPlaylistOverlay: async (root) => (await files()).stepHistory(root, 'undo'),
  redoPlaylistOverlay: async (root) => (await files()).stepHistory(root, 'redo'),
  setPcoAutoGenPrompt: (pcoAutoGenPrompt) => set({ pcoAutoGenPrompt }),
})
