import { create } from 'zustand'
import type { PlaylistType } from '../services/playlists/records.ts'

export interface PlanPreselection {
  planId?: string
  /** "2027-01-10" */
  date?: string
}
export type PlaylistDialog = (
  | { kind: 'new'; playlistType: PlaylistType }
  | { kind: 'import'; preselect?: PlanPreselection }
  | { kind: 'calendar' }
) & {
  /** The screen that asked; the console runs what it asked for. */
  source?: string
}

export const usePlaylistDialog = create<{ dialog: PlaylistDialog | null }>()(() => ({ dialog: null }))
export const playlistDialogs = {
  open: (dialog: PlaylistDialog): void => usePlaylistDialog.setState({ dialog }),
  close: (): void => usePlaylistDialog.setState({ dialog: null }),
}
