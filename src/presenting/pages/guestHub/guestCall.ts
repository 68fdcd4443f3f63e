import type { GuestSlotConfig } from '../../../../bridge/areas/liveInputs.ts'
import type { DesktopApi } from '../../../../bridge/contract.ts'
import { guestInputKey, type GuestSlotState } from '../../../../bridge/guestSlots.ts'
import { summarizeGuestCallStats } from '../../../services/liveInputs/guestCallStats.ts'
import { openGuestChannel, type GuestChannel } from '../../../services/liveInputs/guestChannel.ts'
import { createGuestReturnAudio, type GuestReturnAudio } from '../../../services/liveInputs/guestReturnAudio.ts'
import { createGuestSignaling, type GuestSignaling } from '../../../services/liveInputs/guestSignaling.ts'
import { createReturnFeedSender } from '../../../services/liveInputs/returnFeed.ts'
import { createGuestVoice } from './guestVoice.ts'
import { createReturnPictures } from './returnPictures.ts'

const statsEveryMs = 5000
const log = (line: string) => (error: unknown) => console.warn(line, error)

/** A connection that is interrupted for a moment often comes back by itself. */
const hubStates: Record<RTCPeerConnectionState, GuestSlotState> = {
  new: 'waiting',
  connecting: 'connecting',
  disconnected: 'connecting',
  connected: 'connected',
  failed: 'dropped',
  closed: 'dropped',
}
const identityOf = ({ wsUrl, apiBaseUrl, operatorToken, channel }: GuestSlotConfig) =>
  [wsUrl, apiBaseUrl, operatorToken, channel].join('|')

export interface GuestCallOptions {
  api: Pick<DesktopApi, 'guests' | 'liveInputs'>
  config: GuestSlotConfig
  onPicture: (stream: MediaStream | null) => void
  /** A sentence for whoever looks into this window. */
  onError: (text: string) => void
  openChannel?: (config: GuestSlotConfig) => GuestChannel
}

/** The operator's end of one guest's call, from the window's first moment to its last. */
export class GuestCall {
  private readonly options: GuestCallOptions
  private peer: RTCPeerConnection
  private config: GuestSlotConfig
  /** Names the phone's connection that this one answers. */
  private caller: string | null = null
  private readonly bytes = { earlier: { bytesIn: 0, bytesOut: 0 }, all: { bytesIn: 0, bytesOut: 0 } }
  private readonly returnAudio: GuestReturnAudio
  private readonly voice
  private readonly pictures
  private readonly returnFeed
  private readonly ends: (() => void)[] = []
  private signaling: GuestSignaling | null = null
  private closeChannel: (() => void) | null = null
  private identity = ''
  private state: GuestSlotState = 'waiting'
  private admittedAt: number | null = null
  private connectedAt: number | null = null
  private isClosing = false

  constructor(options: GuestCallOptions) {
    this.options = options
    const { api, config } = options
    const { guests } = api
    const inputKey = guestInputKey(config.sessionCode, config.slot)
    this.config = config
    this.peer = this.openPeer()
    const peer = { getTransceivers: () => this.peer.getTransceivers() }
    this.returnAudio = createGuestReturnAudio({ peer, bridge: guests })
    this.voice = createGuestVoice({
      inputKey,
      returnAudio: this.returnAudio,
      onChange: () => this.report(this.state),
      reportLevel: guests.reportHubLevel,
    })
    this.pictures = createReturnPictures(() => this.returnFeed.source === 'program' && this.returnFeed.refresh())
    this.returnFeed = createReturnFeedSender({ provider: this.pictures, onError: log('[guestHub] return feed') })
    const timer = setInterval(() => void this.reportStats().catch(() => {}), statsEveryMs)
    this.ends.push(() => clearInterval(timer))
    this.followHost(inputKey)
    this.openSignaling(config)
    this.report('waiting')
  }

  private report(state: GuestSlotState): void {
    if (this.isClosing) return
    this.state = state
    this.options.api.guests.reportHubState(state, this.voice.isPresent())
  }

  private openPeer(): RTCPeerConnection {
    const peer = new RTCPeerConnection(peerSettings(this.config))
    peer.addEventListener('track', ({ streams, track }) => {
      const stream = streams[0] ?? new MediaStream([track])
      this.voice.take(stream)
      this.options.onPicture(stream)
    })
    peer.addEventListener('icecandidate', ({ candidate }) => this.signaling?.sendLocalCandidate(candidate))
    peer.addEventListener('connectionstatechange', () => {
      if (peer.connectionState === 'connected') this.connectedAt ??= performance.now()
      this.report(hubStates[peer.connectionState])
    })
    return peer
  }
  /** A connection answers one caller only: who comes back does so with another. */
  private hangUp(): void {
    this.peer.close()
    this.peer = this.openPeer()
    this.caller = null
    this.bytes.earlier = this.bytes.all
    this.voice.drop()
    this.returnFeed.bindSender(null)
    this.options.onPicture(null)
  }
  private takeCaller = (sdp: string): void => {
    const caller = /^o=\S+ (\S+)/m.exec(sdp)?.[1] ?? ''
    if (this.caller !== null && (caller !== this.caller || this.peer.connectionState === 'failed')) this.hangUp()
    this.caller = caller
  }
  private async reportStats(): Promise<void> {
    if (this.connectedAt === null) return
    const report = await this.peer.getStats()
    const seconds = (performance.now() - this.connectedAt) / 1000
    const stats = summarizeGuestCallStats((report as Map<string, unknown>).values(), seconds)
    const { earlier } = this.bytes
    this.bytes.all = { bytesIn: earlier.bytesIn + stats.bytesIn, bytesOut: earlier.bytesOut + stats.bytesOut }
    this.options.api.guests.reportHubStats({ ...stats, ...this.bytes.all })
  }

  private followHost(inputKey: string): void {
    const { guests, liveInputs } = this.options.api
    this.ends.push(
      guests.onNote((note) => this.signaling?.sendNote(note)),
      guests.onReturnFeedSource((source) => this.returnFeed.setSource(source)),
      guests.programFeed.onFrame((frame) => void this.pictures.takeProgramFrame(frame)),
      guests.onConfigUpdated(this.takeConfig),
      liveInputs.guest.onState((state) => {
        if (state.inputKey !== inputKey) return
        this.admittedAt = state.admittedAt ?? null
        this.signaling?.setAdmitted(this.admittedAt)
        this.returnAudio.setAdmitted(this.admittedAt !== null)
      }),
    )
  }
  /** Somebody who is invited anew keeps their call. */
  private takeConfig = (config: GuestSlotConfig): void => {
    this.config = config
    try {
      this.peer.setConfiguration(peerSettings(config))
    } catch (error) {
      log('[guestHub] setConfiguration')(error)
    }
    this.openSignaling(config)
  }

  private openSignaling(config: GuestSlotConfig): void {
    const identity = identityOf(config)
    if (identity === this.identity && this.closeChannel) return
    this.identity = identity
    this.closeSignaling()
    const { openChannel = openGuestChannel, onError, api } = this.options
    let channel: GuestChannel
    try {
      channel = openChannel(config)
    } catch (error) {
      onError(error instanceof Error ? error.message : String(error))
      return this.report('dropped')
    }
    const { guests } = api
    const currentPeer = () => this.peer
    this.signaling = createGuestSignaling({
      channel,
      get peer() {
        return currentPeer()
      },
      beforeOffer: this.takeCaller,
      onError: log('[guestHub] signaling'),
      onRemoteOffer: () => this.report('connecting'),
      onRemoteDescriptionSet: this.bindReturnFeed,
      beforeAnswer: () => this.returnAudio.prepareAnswer(),
      onEnded: () => {
        this.state = 'dropped'
        this.hangUp()
        this.report('dropped')
      },
      onNoteAck: guests.reportNoteAck,
      onIntake: guests.reportIntake,
      onGuestNote: guests.reportGuestNote,
      admittedAt: this.admittedAt,
    })
    const stop = this.signaling.start()
    this.closeChannel = () => {
      stop()
      channel.close()
    }
  }
  private closeSignaling(): void {
    this.closeChannel?.()
    this.closeChannel = this.signaling = null
  }
  private bindReturnFeed = (): void => {
    const isVideo = ({ receiver }: RTCRtpTransceiver) => receiver.track.kind === 'video'
    const transceiver = this.peer.getTransceivers().find(isVideo)
    // An offered picture is only received by itself: the guest would never see one.
    if (transceiver?.direction === 'recvonly') transceiver.direction = 'sendrecv'
    this.returnFeed.bindSender(transceiver?.sender ?? null)
  }

  close = (): void => {
    this.isClosing = true
    for (const end of this.ends) end()
    this.returnFeed.stop()
    this.pictures.stop()
    this.closeSignaling()
    this.voice.stop()
    this.returnAudio.dispose()
    this.peer.close()
  }
}

const peerSettings = ({ iceServers, iceTransportPolicy }: GuestSlotConfig): RTCConfiguration => ({
  iceServers,
  iceTransportPolicy,
})
