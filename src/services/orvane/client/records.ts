import type { FormField } from '../../forms/formsService.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'

export interface SlidePointer {
  slideId: string
  variantId: string
  buildStep?: number
}
/** By format id. */
export type Pointers = Record<string, SlidePointer>

export interface CurrentQuestion {
  eventId: string
  text: string
  authorName: string | null
  approvedAt: number
}
export interface AudienceSession {
  id: string
  /** What attendees type. */
  shortCode: string
  status: 'live' | 'ended'
  name?: string
  ownerId: string
  createdAt: number
  startedAt?: number
  endedAt?: number
  currentQuestion?: CurrentQuestion | null
}
export interface ChatSettings {
  enabled: boolean
  /** "held": every message waits for the operator. */
  mode: 'open' | 'held'
  filter: 'off' | 'flag' | 'block'
}
/** Where a looping background stands: it began at `bgShownAt`, in the service's time. */
export interface BackgroundClock {
  bgShownAt: number
  bgPausedAt?: number
}
export type AdvanceRequest = Partial<BackgroundClock> & {
  showAt?: number
  originId: string
  transition?: object
  buildStep?: number
} & ({ mode: 'single'; formatId: string; slideId: string; variantId: string } | { mode: 'linked'; advance: Pointers })

export interface EndCard {
  mode: string
  snapshot: LiveSnapshot
  pointers: SlidePointer[]
  loopMs?: number
  sourceFileId?: string
  sourceFileName?: string
}
export interface RunOfShowEntry {
  presentationItemId: string
  name: string
  durationMs: number
  order?: number
}

export interface ChatMessage {
  id: string
  /** "host" for the operator's own. */
  from: string
  text: string
  at: number
  seq?: number
  flag?: string
  playerId?: string
}
export interface ReactionEvent {
  id: string
  emoji: string
  at: number
  from: string
}
interface Submitted {
  eventId: string
  playerId: string
  displayName?: string
  /** Absent once it was removed. */
  text?: string
  flag?: string
  submittedAt: number
}
export interface HeldChatMessage extends Submitted {
  status: 'pending' | 'approved' | 'rejected'
}
export interface QuestionItem extends Submitted {
  status: 'pending' | 'approved' | 'dismissed'
  showName?: boolean
  decidedAt?: number
}
export interface OpenForm {
  title: string
  fields: FormField[]
}
export interface FormSubmission {
  id?: string
  formId?: string
  submittedAt: number
  fields: { label: string; value: unknown }[]
}
export interface PollOption {
  id: string
  label: string
  look?: object
}
export interface TriviaQuestion {
  id: string
  question: string
  options: PollOption[]
  correctOptionId: string
  correctOptionIds: string[]
  durationMs: number
  basePoints: number
}
export interface OperatorGrant {
  id: string
  fileId?: string
  label?: string
  createdAt: number
}
/** What a speaker with presenter access reads on a phone. */
export interface PresenterPayload {
  v: 1
  fileId: string
  title: string
  slides: { id: string; index: number; title: string; notes?: string; buildSteps?: number }[]
  /** The script, with its places on the slides. */
  blocks?: object[]
  updatedAt: number
}
export interface PairedScreen {
  deviceId: string
  screenName: string
  churchName?: string
}

export interface UploadRequest {
  /** The SHA-256 of exactly the bytes that are sent. */
  contentHash: string
  ext: string
  contentType: string
  byteSize: number
}
export interface UploadTicket {
  publicUrl: string
  uploadUrl?: string
  alreadyExists: boolean
}
export type VerifiedItem = Omit<UploadRequest, 'contentHash'> & { sha256: string }
export interface ResolveAnswer {
  status?: string
  publicUrl?: string
  uploadUrl?: string
  headers?: Record<string, string>
}

export interface ManifestAsset {
  url: string
  type: 'image' | 'video' | 'font'
  /** Places in the manifest's `decks`. */
  decks: number[]
  sha256?: string
  bytes?: number
  /** Absent: every format needs it. */
  formats?: string[]
}
export interface PreloadManifest {
  activeItemId: string | null
  decks: { itemId: string; name?: string; firstCueVideo?: string[] }[]
  assets: ManifestAsset[]
}
export interface ScreenReport {
  name: string
  manifestVersion: number
  total: number
  ready: number
  currentDeckReady: boolean
  assets?: { key: string; state: string; bytes?: number; reused?: boolean }[]
}
export interface Readiness {
  screens: ScreenReport[]
  attendees: Record<string, { count: number }>
}

export interface Machine {
  controllerId?: string
  name?: string
}
export interface CoOperatorIdentity extends Required<Machine> {
  /** Only the host has it. */
  publisherKey?: string
}
export interface CoOpControl {
  coOp: boolean
  /** Other machines must ask before they drive. */
  onlyMe: boolean
  host: Machine
  driver?: Machine
  you: 'host' | 'viewer'
  driving: boolean
  hostAway?: boolean
}
export interface Follower extends Machine {
  /** Decks of which it has no current copy yet. */
  waiting: number
}
export interface LiveElsewhere extends Pick<AudienceSession, 'id' | 'shortCode' | 'name'> {
  drivingName?: string
  coOp: boolean
}
export interface CoOpCommand {
  id: string
  args?: Record<string, unknown>
}

/** Counts and timings, and nothing about the people who were there. */
export interface SessionRecord {
  meta: { sessionId: string; startedAt: number; endedAt?: number }
  totals: {
    slideChanges: number
    overlayActions: number
    attendees: { joined: number }
    chatMessages: number
    questionsAsked: number
    polls: { pollId: string; totals: Record<string, number>; responses: number }[]
    peakReceivers: Record<string, number>
  }
  runOfShow: RunOfShowEntry[]
  timeline: {
    at: number
    showAt?: number
    action: string
    slideId?: string
    receivers?: { counts: Record<string, number>; ackCount?: number }
    actor: string
  }[]
}
export interface ReplayEvent {
  type: string
  payload: Record<string, unknown>
  playerId?: string
  serverTs: number
  eventId: string
}
export interface SessionReplay {
  meta: { startedAt: number; endedAt?: number }
  presentationSnapshot: LiveSnapshot
  events: ReplayEvent[]
  runOfShow: RunOfShowEntry[]
}
export interface ShareGrant {
  id: string
  createdAt: number
  expiresAt: number
}
