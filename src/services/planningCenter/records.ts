export interface PcoUser {
  id: string
  name: string
  email?: string
  avatar?: string
}
export interface PcoStatus {
  authenticated: boolean
  user?: PcoUser
}

export interface PlanSummary {
  id: string
  serviceTypeId?: string
  serviceTypeName?: string
  title?: string
  seriesTitle?: string
  /** As Planning Center writes them for people. */
  dates?: string
  sortDate?: string
  publicUrl?: string
  createdAt?: string
  updatedAt?: string
  serviceStartsAt?: string
}
export interface PcoSongSummary {
  id: string
  title: string
  author?: string
  ccliNumber?: string
  copyright?: string
}
export interface PlanItem {
  id: string
  title: string
  /** Such as "song", "header" and "item". */
  itemType: string
  /** Seconds. */
  length?: number
  servicePosition?: string
  keyName?: string
  description?: string
  itemNotes?: { category: string; content: string }[]
  sequence?: number
  leader?: { name: string; position: string }
  /** Only the backend tells key and tempo. */
  song?: PcoSongSummary & { key?: string; bpm?: number }
}
export interface PlanTeamMember {
  id: string
  name: string
  position: string
  status?: string
  photoUrl?: string
}
export interface PlanDetails {
  plan: PlanSummary
  items: PlanItem[]
  team: PlanTeamMember[]
  /** The plan has items that are not listed here: what is missing from the list was not removed from the plan. */
  hasUnreadItems?: boolean
}

interface ArrangementContent {
  key?: string
  bpm?: number
  meter?: string
  lyrics?: string
  chordChart?: string
  /** Names of sections. */
  sequence?: string[]
}
export interface PcoArrangement extends ArrangementContent {
  id: string
  name?: string
  isDefault?: boolean
}
/** With the content of its chosen arrangement. */
export interface PcoSongDetails extends PcoSongSummary, ArrangementContent {
  arrangements: PcoArrangement[]
  arrangementId?: string
  arrangementName?: string
}

export interface PcoLiveStatus {
  hasController: boolean
  currentItemId: string | null
  itemSequenceById: Record<string, number>
}
export interface PcoCalendarEvent {
  instanceId: string
  eventId: string
  name: string
  description: string
  startsAt: string | null
  endsAt: string | null
  allDay: boolean
  location: string
  imageUrl: string | null
  recurrenceDescription: string | null
  churchCenterUrl: string | null
}

export interface NewPlanItem {
  title: string
  itemType: 'song' | 'item' | 'header'
  /** From 1. */
  sequence: number
  songId?: string
  lengthSec?: number
  description?: string
}
export type PlanItemPatch = Partial<Pick<NewPlanItem, 'title' | 'lengthSec' | 'description'>>
export interface SongMeta {
  key?: string
  bpm?: number
  arrangementName?: string
  meter?: string
  sequence?: string[]
  ccliNumber?: string
  author?: string
  copyright?: string
}
export interface CreatedSong {
  id: string
  title: string
  arrangementId?: string
}

/** Planning Center, reached directly or through the maker's backend. Only the data provider holds one. */
export interface PlanningCenterClient {
  getStatus: () => Promise<PcoStatus>
  /** Null when the person gave up. */
  signIn: () => Promise<PcoUser | null>
  disconnect: () => Promise<void>
  getPlans: (count: number) => Promise<PlanSummary[]>
  getPlanDetails: (planId: string, serviceTypeId?: string) => Promise<PlanDetails>
  getLiveStatus: (serviceTypeId: string, planId: string) => Promise<PcoLiveStatus>
  toggleLiveControl: (serviceTypeId: string, planId: string) => Promise<void>
  goToNextLiveItem: (serviceTypeId: string, planId: string) => Promise<void>
  goToPreviousLiveItem: (serviceTypeId: string, planId: string) => Promise<void>
  createPlanItem: (serviceTypeId: string, planId: string, item: NewPlanItem) => Promise<{ id: string }>
  updatePlanItem: (serviceTypeId: string, planId: string, itemId: string, patch: PlanItemPatch) => Promise<void>
  reorderPlanItems: (serviceTypeId: string, planId: string, itemIds: string[]) => Promise<void>
  deletePlanItem: (serviceTypeId: string, planId: string, itemId: string) => Promise<void>
  searchSongs: (text: string) => Promise<PcoSongSummary[]>
  invalidateSongCatalog: () => void
  getSongDetails: (songId: string) => Promise<PcoSongDetails>
  updateArrangement: (
    songId: string,
    arrangementId: string,
    chordChart: string,
    meta?: SongMeta,
  ) => Promise<{ success: boolean; arrangement: PcoArrangement }>
  createSong: (title: string, meta?: SongMeta & { chordChart?: string }) => Promise<CreatedSong>
  getUpcomingCalendarEvents: (options?: { perPage?: number }) => Promise<PcoCalendarEvent[]>
}

export class PcoRequestError extends Error {
  readonly status: number
  constructor(message: string, status: number) {
    super(message)
    this.name = 'PcoRequestError'
    this.status = status
  }
}
