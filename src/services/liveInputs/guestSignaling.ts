import type { GuestNote } from '../../../bridge/areas/liveInputs.ts'
import type { GuestChannel } from './guestChannel.ts'
import { parseGuestSignal, type GuestIntake, type GuestSignal } from './guestSignal.ts'

type Peer = Pick<RTCPeerConnection, 'setRemoteDescription' | 'createAnswer' | 'setLocalDescription' | 'addIceCandidate'>
type EndReason = 'moved' | 'ended-by-operator'
export interface GuestSignalingOptions {
  channel: GuestChannel
  peer: Peer
  onError: (error: unknown) => void
  onRemoteOffer?: () => void
  /** Just before an offer is taken: the peer may become another one. */
  beforeOffer?: (sdp: string) => void
  onRemoteDescriptionSet?: () => void
  onEnded?: (reason: EndReason) => void
  onNoteAck?: (id: string) => void
  onIntake?: (intake: GuestIntake) => void
  onGuestNote?: (note: { id: string; text: string }) => void
  /** An end that names another connection is not meant for this one. */
  connId?: string
  admittedAt?: number | null
  beforeAnswer?: () => void | Promise<void>
}

/** Answers a guest's call, and carries what the two sides tell each other beside it. */
export class GuestSignaling {
  private readonly options: GuestSignalingOptions
  private admittedAt: number | null
  private isOver = false
  private pendingOffer: string | null = null
  private isAnswering = false
  private hasRemote = false
  private earlyCandidates: RTCIceCandidateInit[] = []

  constructor(options: GuestSignalingOptions) {
    this.options = options
    this.admittedAt = options.admittedAt ?? null
  }

  start(): () => void {
    const { channel } = this.options
    const ends = [
      channel.onSubscribed(() => {
        this.publish({ type: 'ready' })
        this.announceAdmission()
      }),
      channel.onMessage((data) => this.receive(parseGuestSignal(data))),
    ]
    return () => {
      this.isOver = true
      for (const end of ends) end()
    }
  }

  private publish(message: { type: GuestSignal['type']; [field: string]: unknown }): void {
    if (this.isOver) return
    this.options.channel.publish({ ...message, from: 'operator' }).catch(this.options.onError)
  }
  private announceAdmission(): void {
    if (this.admittedAt !== null) this.publish({ type: 'admit', admittedAt: this.admittedAt })
  }
  setAdmitted(admittedAt: number | null): void {
    if (admittedAt === this.admittedAt) return
    this.admittedAt = admittedAt
    this.announceAdmission()
  }
  announceEnd = (reason: EndReason = 'ended-by-operator'): void => this.publish({ type: 'ended', reason })
  sendNote = ({ id, text, seconds }: GuestNote): void => this.publish({ type: 'note', id, text, seconds })
  sendLocalCandidate(candidate: RTCIceCandidate | null): void {
    // An empty one marks their end, which phones work out by themselves.
    if (candidate?.candidate) this.publish({ type: 'ice', candidate: candidate.toJSON() })
  }

  private receive(signal: GuestSignal | null): void {
    if (!signal || this.isOver) return
    const { connId, onEnded, onNoteAck, onIntake, onGuestNote, onRemoteOffer } = this.options
    if (signal.type === 'ended') {
      if (!signal.conn || signal.conn === connId) onEnded?.(signal.reason)
      return
    }
    if (signal.from !== 'guest') return
    if (signal.type === 'note-ack') onNoteAck?.(signal.id)
    else if (signal.type === 'guest-note') onGuestNote?.({ id: signal.id, text: signal.text })
    else if (signal.type === 'ice') this.takeCandidate(signal.candidate)
    else if (signal.type === 'intake') {
      const { type: _type, from: _from, ...intake } = signal
      onIntake?.(intake)
    } else if (signal.type === 'offer') {
      onRemoteOffer?.()
      this.pendingOffer = signal.sdp
      void this.answerOffers()
    }
  }

  private takeCandidate(candidate: RTCIceCandidateInit): void {
    if (this.hasRemote) this.options.peer.addIceCandidate(candidate).catch(this.options.onError)
    else this.earlyCandidates.push(candidate)
  }

  /** A phone that loads its page anew offers again: only the newest offer is worth an answer. */
  private async answerOffers(): Promise<void> {
    if (this.isAnswering) return
    this.isAnswering = true
    try {
      while (this.pendingOffer !== null && !this.isOver) {
        const sdp = this.pendingOffer
        this.pendingOffer = null
        const answer = await this.prepareAnswer(sdp)
        // oxlint-disable-next-line typescript/no-unnecessary-condition -- another offer may have come meanwhile
        if (this.isOver || this.pendingOffer !== null) continue
        if (!answer) throw new Error('createAnswer produced no SDP')
        this.publish({ type: 'answer', sdp: answer })
        this.announceAdmission()
      }
    } catch (error) {
      this.options.onError(error)
    } finally {
      this.isAnswering = false
    }
    // It came while the one before it failed.
    if (this.pendingOffer !== null && !this.isOver) await this.answerOffers()
  }
  private async prepareAnswer(sdp: string): Promise<string | undefined> {
    this.options.beforeOffer?.(sdp)
    const { peer, onRemoteDescriptionSet, beforeAnswer } = this.options
    this.hasRemote = false
    await peer.setRemoteDescription({ type: 'offer', sdp })
    this.hasRemote = true
    onRemoteDescriptionSet?.()
    for (const candidate of this.earlyCandidates.splice(0)) this.takeCandidate(candidate)
    await beforeAnswer?.()
    const answer = await peer.createAnswer()
    await peer.setLocalDescription(answer)
    return answer.sdp
  }
}
export const createGuestSignaling = (options: GuestSignalingOptions): GuestSignaling => new GuestSignaling(options)
