import type { GuestCallStats, GuestSlotState, ReturnFeedSource } from '../guestSlots.ts'
import { local, message, pictures, request, subscription, type Unsubscribe } from '../members.ts'

/** One video frame from the host. Every frame must be acknowledged before the next one comes. */
export interface LiveInputFrame {
  inputKey: string
  seq: number
  sentAt: number
  xres: number
  yres: number
  lineStrideBytes: number
  buffer: Uint8Array
  /** How it is packed: one of `fourCCs`. Else blue, green, red and alpha. */
  fourCC?: number
}
export interface CaptureSource {
  id: string
  name: string
  thumbnailDataUrl: string
  isScreen: boolean
}
export interface NdiSourceInfo {
  name: string
  urlAddress: string
  senderName: string
}
export interface LiveInputState {
  inputKey: string
  state: string
  [field: string]: unknown
}
export interface GuestStateEvent extends LiveInputState {
  state: GuestSlotState
  sessionCode: string
  slot: number
  hasAudio: boolean
  admittedAt: number | null
}
export interface GameFeedState {
  inputKey: string
  source: string
  state: string
}
export interface GuestSlotConfig {
  sessionCode: string
  slot: number
  wsUrl: string
  apiBaseUrl: string
  operatorToken: string
  channel: string
  iceServers: { urls: string | string[]; username?: string; credential?: string }[]
  iceTransportPolicy: 'relay' | 'all'
  relayUnavailableNote?: string
}
/** 10 ms of planar 32-bit float samples. */
export interface ReturnAudioBlock {
  sampleRate: number
  noChannels: number
  noSamples: number
  seq: number
  data: Uint8Array
  /** Who is heard; the host adds it. */
  producerId?: string
}
/** From the operator to a guest's phone, or back. */
export interface GuestNote {
  id: string
  text: string
  /** How long the phone shows it. */
  seconds?: number
}
/** A message between a crowd game and its host page; `type` begins with "hesk-game/". */
export interface CrowdMessage {
  type: string
  [field: string]: unknown
}
export interface GameVideo {
  mode: '1080p' | '720p'
  lowered: boolean
}

const slotNames = ['sessionCode', 'slot'] as const

export const liveInputsArea = {
  liveInputs: {
    listSources: request<(args: { thumbnailWidth: number }) => CaptureSource[]>('liveInputs:listSources'),
    ndi: {
      browseStart: request<() => NdiSourceInfo[]>('liveInputs:ndi:browseStart'),
      browseStop: request<() => void>('liveInputs:ndi:browseStop'),
      /** The host pushes {`sources`}; the callback gets the list alone. */
      onSources: local<(callback: (sources: NdiSourceInfo[]) => void) => Unsubscribe>(),
      subscribe: request<(sourceName: string) => void>('liveInputs:ndi:subscribe', 'sourceName'),
      unsubscribe: request<(sourceName: string) => void>('liveInputs:ndi:unsubscribe', 'sourceName'),
      onFrame: pictures(subscription<(frame: LiveInputFrame) => void>('live-input:ndi-frame')),
      onState: subscription<(state: LiveInputState) => void>('live-input:ndi-state'),
      ack: message<(inputKey: string, seq: number) => void>('liveInputs:ndi:ack', 'inputKey', 'seq'),
    },
    display: {
      subscribe: request<(sourceId: string) => void>('liveInputs:display:subscribe', 'sourceId'),
      unsubscribe: request<(sourceId: string) => void>('liveInputs:display:unsubscribe', 'sourceId'),
      onFrame: pictures(subscription<(frame: LiveInputFrame) => void>('live-input:display-frame')),
      onState: subscription<(state: LiveInputState) => void>('live-input:display-state'),
      ack: message<(inputKey: string, seq: number) => void>('liveInputs:display:ack', 'inputKey', 'seq'),
    },
    guest: {
      subscribe: request<(sessionCode: string, slot: number) => void>('liveInputs:guest:subscribe', ...slotNames),
      unsubscribe: request<(sessionCode: string, slot: number) => void>('liveInputs:guest:unsubscribe', ...slotNames),
      onFrame: pictures(subscription<(frame: LiveInputFrame) => void>('live-input:guest-frame')),
      onState: subscription<(state: GuestStateEvent) => void>('live-input:guest-state'),
      onLevel: subscription<(level: { inputKey: string; peakDbfs: number }) => void>('live-input:guest-level'),
      onNoteAck: subscription<(ack: { inputKey: string; id: string }) => void>('live-input:guest-note-ack'),
      onIntake:
        subscription<(intake: { inputKey: string; name?: string; title?: string; org?: string }) => void>(
          'live-input:guest-intake',
        ),
      onGuestNote: subscription<(note: { inputKey: string; id: string; text: string }) => void>(
        'live-input:guest-note-received',
      ),
      ack: message<(inputKey: string, seq: number) => void>('liveInputs:guest:ack', 'inputKey', 'seq'),
    },
    game: {
      subscribe: local<(source: string) => Promise<void>>(),
      unsubscribe: local<(source: string) => Promise<void>>(),
      attach: local<(inputKey: string, video: HTMLVideoElement) => boolean>(),
      detach: local<(inputKey: string) => void>(),
      audioSource: request<(source: string) => string | null>('liveInputs:game:audio', 'source'),
      releaseAudio: request<(source: string) => void>('liveInputs:game:audioRelease', 'source'),
      onState: local<(callback: (state: GameFeedState) => void) => Unsubscribe>(),
    },
  },
  guests: {
    openSlot: request<(config: GuestSlotConfig) => boolean>('guests:openSlot'),
    closeSlot: request<(sessionCode: string, slot: number) => void>('guests:closeSlot', ...slotNames),
    hubConfig: request<() => GuestSlotConfig | null>('guests:hub:config'),
    onConfigUpdated: subscription<(config: GuestSlotConfig) => void>('live-input:guest-config-updated'),
    reportHubState: message<(state: GuestSlotState, hasAudio: boolean) => void>(
      'guests:hub:state',
      'state',
      'hasAudio',
    ),
    reportHubLevel: message<(peakDbfs: number) => void>('guests:hub:level', 'peakDbfs'),
    reportHubStats: message<(stats: GuestCallStats) => void>('guests:hub:stats', 'stats'),
    callStats: request<(sessionCode: string, slot: number) => GuestCallStats | null>('guests:callStats', ...slotNames),
    setCaptureHold: message<(held: boolean) => void>('guests:setCaptureHold', 'held'),
    setAdmitted: message<(sessionCode: string, slot: number, admittedAt: number | null) => void>(
      'guests:setAdmitted',
      ...slotNames,
      'admittedAt',
    ),
    sendNote: message<(sessionCode: string, slot: number, note: GuestNote) => void>(
      'guests:sendNote',
      ...slotNames,
      'note',
    ),
    onNote: subscription<(note: GuestNote) => void>('live-input:guest-note'),
    reportNoteAck: message<(id: string) => void>('guests:hub:noteAck', 'id'),
    reportIntake: message<(intake: { name?: string; title?: string; org?: string }) => void>('guests:hub:intake'),
    reportGuestNote: message<(note: { id: string; text: string }) => void>('guests:hub:guestNote'),
    setReturnFeedSource: message<(sessionCode: string, slot: number, source: ReturnFeedSource) => void>(
      'guests:setReturnFeedSource',
      ...slotNames,
      'source',
    ),
    onReturnFeedSource: subscription<(source: ReturnFeedSource) => void>('live-input:guest-return-feed-source'),
    programFeed: {
      onSetActive: subscription<(active: boolean) => void>('live-input:program-feed-active'),
      sendFrame: pictures(
        message<(data: Uint8Array, width: number, height: number) => void>(
          'guests:programFeed:frame',
          'data',
          'width',
          'height',
        ),
      ),
      onFrame: pictures(
        subscription<(frame: { data: Uint8Array; width: number; height: number }) => void>(
          'live-input:program-feed-frame',
        ),
      ),
    },
    sendReturnAudio: message<(block: ReturnAudioBlock) => void>('guests:returnAudio'),
    onReturnAudio: subscription<(block: ReturnAudioBlock) => void>('live-input:guest-return-audio'),
    testRelay: {
      publish: message<(channel: string, data: unknown) => void>('guests:test:publish', 'channel', 'data'),
      onMessage: subscription<(msg: { channel: string; data: unknown }) => void>('guests:test:message'),
      read: request<(channel: string) => unknown>('guests:test:read', 'channel'),
      openGuest: request<(channel: string) => void>('guests:test:openGuest', 'channel'),
      openOutput: request<(sessionCode: string, slot: number) => void>('guests:test:openOutput', ...slotNames),
      closeHarness: request<() => void>('guests:test:closeHarness'),
    },
  },
  crowdGame: {
    resolve: request<(gameId: string) => { url: string; version?: string } | null>('crowdGame:resolve'),
    open: request<
      (opts: { gameUrl: string | null; gameId: string; raster: { width: number; height: number } }) => {
        ok: true
        liveSource: string | null
        video: GameVideo
      }
    >('crowdGame:open'),
    close: request<() => { ok: true }>('crowdGame:close'),
    getVideo: request<() => GameVideo>('crowdGame:getVideo'),
    setVideo: request<(mode: string) => GameVideo>('crowdGame:setVideo'),
    onVideo: subscription<(state: GameVideo) => void>('crowdGame:video'),
    setWindowVisible: message<(visible: boolean) => void>('crowdGame:setWindowVisible'),
    toScreen: message<(msg: CrowdMessage) => void>('crowdGame:toScreen'),
    onFromScreen: subscription<(msg: CrowdMessage) => void>('crowdGame:fromScreen'),
    onReady: subscription<() => void>('crowdGame:ready'),
    onClosed: subscription<() => void>('crowdGame:closed'),
    /** For the page of the game's own window. */
    screen: {
      init: request<() => { gameUrl: string | null }>('crowdGame:hostInit'),
      send: message<(msg: CrowdMessage) => void>('crowdGame:screenMessage'),
      reportReady: message<() => void>('crowdGame:screenReady'),
      onMessage: subscription<(msg: CrowdMessage) => void>('crowdGame:forScreen'),
    },
  },
  audioSpike: {
    sendBlock:
      message<
        (block: {
          destinationId: string
          sampleRate: number
          noChannels: number
          noSamples: number
          channelStrideBytes: number
          data: Uint8Array
          sentAtMs: number
        }) => void
      >('audioSpike:block'),
  },
}

/** The crowd game's picture is captured or received by the bridge itself over these. */
export const liveInputsInternal = {
  ndiSources: subscription<(push: { sources: NdiSourceInfo[] }) => void>('live-input:ndi-sources'),
  gameDirect: request<(source: string) => { mediaSourceId: string; width: number; height: number; fps: number } | null>(
    'liveInputs:game:direct',
    'source',
  ),
  gameSubscribe: request<(source: string) => void>('liveInputs:game:subscribe', 'source'),
  gameUnsubscribe: request<(source: string) => void>('liveInputs:game:unsubscribe', 'source'),
  gameFrame: pictures(subscription<(frame: LiveInputFrame) => void>('live-input:game-frame')),
  gameAck: message<(inputKey: string, seq: number) => void>('liveInputs:game:ack', 'inputKey', 'seq'),
  gameRecapture: subscription<(push: { source: string }) => void>('live-input:game-recapture'),
  gameHealth: message<(inputKey: string, frames: number, gaps: number) => void>(
    'liveInputs:game:health',
    'inputKey',
    'frames',
    'gaps',
  ),
  gameState: subscription<(state: GameFeedState) => void>('live-input:game-state'),
  /** An experiment that only a test's driver starts. */
  fanOutFrame:
    subscription<(frame: { seq: number; sentAt: number; width: number; height: number; buffer: Uint8Array }) => void>(
      'g0b-spike:frame',
    ),
  fanOutAck: message<(seq: number) => void>('g0b-spike:ack'),
}
