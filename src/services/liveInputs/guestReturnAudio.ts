import type { DesktopApi } from '../../../bridge/contract.ts'
import { buildGuestReturnGraph, type GuestReturnGraph } from './guestReturnGraph.ts'

interface GuestReturnAudioOptions {
  peer: Pick<RTCPeerConnection, 'getTransceivers'>
  bridge?: Pick<DesktopApi['guests'], 'sendReturnAudio' | 'onReturnAudio'>
  buildGraph?: typeof buildGuestReturnGraph
}
const withSound: Partial<Record<RTCRtpTransceiverDirection, RTCRtpTransceiverDirection>> = {
  recvonly: 'sendrecv',
  inactive: 'sendonly',
}

/** What one guest hears: the room and the other guests, once they are let in; and their own voice for the others. */
export class GuestReturnAudio {
  private readonly options: GuestReturnAudioOptions
  private graph: GuestReturnGraph | null = null
  private building: Promise<void> | null = null
  private isAdmitted = false
  private isDisposed = false
  private voice: MediaStream | null = null
  private readonly stopListening: () => void

  constructor(options: GuestReturnAudioOptions) {
    this.options = options
    this.stopListening =
      options.bridge?.onReturnAudio((block) => {
        if (this.isAdmitted) this.graph?.play(block)
      }) ?? (() => {})
  }

  private transceivers = (): RTCRtpTransceiver[] =>
    this.options.peer
      .getTransceivers()
      .filter(({ direction, receiver }) => direction !== 'stopped' && receiver.track.kind === 'audio')
  private async putTrack(): Promise<void> {
    const track = this.isAdmitted && !this.isDisposed ? (this.graph?.track ?? null) : null
    const others = this.transceivers().filter(({ sender }) => sender.track !== track)
    await Promise.allSettled(others.map(({ sender }) => sender.replaceTrack(track)))
  }

  /** Just before an answer is made: later the call would have to be agreed on anew. */
  async prepareAnswer(): Promise<void> {
    for (const transceiver of this.transceivers())
      transceiver.direction = withSound[transceiver.direction] ?? transceiver.direction
    await this.putTrack()
  }

  setAdmitted(isAdmitted: boolean): void {
    if (isAdmitted === this.isAdmitted || this.isDisposed) return
    this.isAdmitted = isAdmitted
    if (isAdmitted) void this.open()
    else {
      void this.putTrack()
      this.graph?.captureVoice(null)
      this.graph?.clear()
    }
  }
  setVoice(stream: MediaStream | null): void {
    this.voice = stream
    if (this.isAdmitted) this.graph?.captureVoice(stream)
  }

  private async open(): Promise<void> {
    if (!this.graph) await (this.building ??= this.build().finally(() => (this.building = null)))
    if (!this.isAdmitted || this.isDisposed) return
    await this.putTrack()
    this.graph?.captureVoice(this.voice)
  }
  private async build(): Promise<void> {
    const { buildGraph = buildGuestReturnGraph, bridge } = this.options
    try {
      const graph = await buildGraph((block) => {
        if (this.isAdmitted && !this.isDisposed) bridge?.sendReturnAudio(block)
      })
      if (this.isDisposed) graph.dispose()
      else this.graph = graph
    } catch (error) {
      console.warn('[guestReturn] return feed unavailable', error)
    }
  }

  dispose(): void {
    if (this.isDisposed) return
    this.isDisposed = true
    void this.putTrack()
    this.stopListening()
    this.graph?.dispose()
  }
}
export const createGuestReturnAudio = (options: GuestReturnAudioOptions): GuestReturnAudio =>
  new GuestReturnAudio(options)
