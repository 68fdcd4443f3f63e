import type { TimingOverride } from '../../model/records.ts'
/** What a playlist drives: this program's own outputs, or a connected ProPresenter. */
export type PlaylistType = 'hesk' | 'propresenter'

export type HeskRef = { source: 'hesk'; projectId: string; fileId: string; arrangement?: string }
export type ProPresenterRef = { source: 'pp'; uuid: string; libraryId?: string; arrangement?: string }
export type PlaylistRef = HeskRef | ProPresenterRef

/** The project id of a song that has no presentation yet; its file id is the plan item's. */
export const PENDING_PROJECT_ID = 'pending'

export interface PcoNote {
  category: string
  text: string
}
export interface PcoOrigin {
  /** Empty for a copied row until a sync adds it to the plan. */
  itemId: string
  songId?: string
  ccliNumber?: string
  /** Empty when the plan named no key. */
  keyAtImport: string
}

interface RowFields {
  id: string
  lengthSec?: number
  note?: string
  /** They are edited in Planning Center, never here. */
  pcoNotes?: PcoNote[]
  color?: string
}
export interface PresentationItem extends RowFields {
  kind: 'item'
  ref: PlaylistRef
  /** Shown when the library can't name the file. */
  titleCache?: string
  /** Semitones, for this service only. */
  transpose?: number
  pcoOrigin?: PcoOrigin
  themeOverride?: { projectId: string }
  timingOverride?: TimingOverride
  autoAdvance?: { afterMs: number }
  /** The header that it was before it got a presentation. */
  preAttach?: DividerItem
}
export interface DividerItem extends RowFields {
  kind: 'divider'
  label: string
  /** A section's bar, which is also what none means, or a timed item without a presentation. */
  role?: 'header' | 'item'
  pcoItemId?: string
}
export type PlaylistItem = PresentationItem | DividerItem

export interface PcoLink {
  serviceTypeId: string
  serviceTypeName: string
  planId: string
  planName: string
  /** Milliseconds since the epoch. */
  lastSyncedAt: number
  /** The plan items that rows were linked to then: only these may a sync delete. */
  syncedItemIds?: string[]
}

/** The running order of one service, as its file holds it. */
export interface Playlist {
  id: string
  name: string
  type: 'playlist'
  heskVersion: number
  playlistType?: PlaylistType
  items: PlaylistItem[]
  /** Without it the active theme holds. */
  theme?: { projectId: string }
  pcoLink?: PcoLink
  /** "HH:MM" on a clock of 24 hours. */
  serviceStart?: string
  createdAt: string
  updatedAt: string
}

export type ItemsChange = (items: PlaylistItem[]) => PlaylistItem[]
