import type * as Service from '../../services/orvane/client/records.ts'

/** A presentation or playlist of the library. */
export interface ContentPick {
  kind: 'playlist' | 'presentation'
  projectId?: string
  fileId: string
  name?: string
}
export interface SessionSettings {
  chat: Service.ChatSettings
  /** What phones show after the end: nothing, the first slide of a file, or its slides in turn. */
  endCard: { mode: 'blank' | 'slide' | 'loop'; loopMs: number; fileId?: string; fileName?: string; projectId?: string }
}
export interface MediaUpload {
  state: 'idle' | 'uploading' | 'ready' | 'error'
  done: number
  total: number
  failed: number
  failedAssets: string[]
  /** Of the playlist's other presentations. */
  prewarm?: { state: 'running' | 'done' | 'error'; done: number; total: number }
}
export interface PreloadState {
  manifest: Service.PreloadManifest | null
  manifestVersion: number | null
  rejection: string | null
  readiness: Service.Readiness | null
}
export interface PreparedDeck {
  itemId: string
  name: string
  state: 'waiting' | 'preparing' | 'ready' | 'failed'
  detail?: string
  filesDone?: number
  filesTotal?: number
  bytesDone?: number
}
/** Of a session that was started on hold. */
export interface Preparation {
  sessionId: string
  phase: 'preparing' | 'prepared' | 'live'
  decks: PreparedDeck[]
}
export interface TriviaState {
  pollId: string
  question: string
  options: Service.PollOption[]
  tallies: Record<string, number>
  /** In the service's time. */
  deadline: number | null
  correctOptionId: string | null
  correctOptionIds: string[] | null
  status: 'active' | 'results'
}
export interface StandingsEntry {
  playerId: string
  name: string
  score: number
  pointsEarned?: number
  rankDelta?: number
}
export type TriviaGamePhase = 'idle' | 'countdown' | 'live' | 'complete'
export type LoadStatus = 'idle' | 'loading' | 'ready' | 'error'

export interface ShowDeck {
  fileId: string
  projectId?: string
  name?: string
  /** When the shared file was last changed. */
  rev?: number
}
export interface ShowTransport {
  playing: boolean
  cueId: string | null
  playheadMs: number
  at: number
  source: string
}
/** What a host tells its co-operators of the show. */
export interface ShowState {
  v: 1
  playlist: { fileId: string; name?: string } | null
  live: {
    itemId: string | null
    fileId: string | null
    slideId: string
    stepIndex: number | null
    buildStep: number | null
    name?: string
  } | null
  next: { slideId: string; name?: string } | null
  overlays: string[]
  timers: { liveItemId: string | null; startedAt: number | null; frozen: Readonly<Record<string, number>> }
  outputs: { id: string; label: string; kind: string; status: string }[]
  autoAdvanceNextAt: number | null
  transport?: ShowTransport | null
  decks?: ShowDeck[]
  background?: boolean
  lastCommand?: { commandId: string; ok: boolean; reason?: string }
}
export interface DeckSyncEntry {
  fileId: string
  name: string
  state: 'current' | 'waiting' | 'conflict'
  text?: string
}
export interface CoOpNotice {
  text: string
  tone: 'info' | 'refused'
}
export interface CoOpState {
  sessionId: string
  channel: string
  control: Service.CoOpControl
  mirror: ShowState | null
  notice: CoOpNotice | null
  incomingRequest: { requestId: string; from: Service.Machine } | null
  requestPending: boolean
  followers: Service.Follower[]
  following: boolean
  deckSync: DeckSyncEntry[]
}

export interface ContentSend {
  state: 'idle' | 'running' | 'done' | 'error'
  deviceId?: string
  step?: 'building' | 'uploading' | 'publishing' | 'assigning' | null
  message?: string
  done?: number
  total?: number
  mediaFailures: string[]
  skipped: { name: string; reason: string }[]
}
export interface ScreenSetStatus {
  ok: boolean
  error?: string
  themeId: string | null
  formatId: string
  slideId: string
  substitutedFonts: string[]
}
