import type { AudioWireBlock, AudioWireStats } from '../../bridge/audioPlans.ts'
import { applyWireGain, limitBlock } from './sinkGain.ts'

export const WIRE_JITTER_DEPTH = 5
export const WIRE_MIX_WAIT_MS = 10
const PRODUCER_IDLE_MISSES = 20
const RING_DEPTH = 4

/** Planar 32-bit floats. Whoever gets it must be done with the bytes four blocks later. */
export interface SinkAudioBlock {
  sampleRate: number
  noChannels: number
  noSamples: number
  channelStrideBytes: number
  data: Uint8Array
}
export type SendAudio = (block: SinkAudioBlock) => unknown
export interface WireOptions {
  gain?: () => number
  now?: () => number
  /** Blocks that are kept of one producer. */
  depth?: number
  /** How long a block waits for a producer that has none. */
  waitMs?: number
}
type Block = Omit<AudioWireBlock, 'destinationId' | 'seq'>
interface ProducerQueue {
  waiting: { block: Block; arrivedAt: number }[]
  misses: number
}

export function floatsOf(data: Uint8Array): Float32Array {
  const aligned = data.byteOffset % 4 ? Uint8Array.from(data) : data
  return new Float32Array(aligned.buffer, aligned.byteOffset, aligned.byteLength >> 2)
}
const isSameFormat = (one: Block, other: Block) =>
  one.sampleRate === other.sampleRate && one.noChannels === other.noChannels && one.noSamples === other.noSamples

/** Sums what several windows play for one output. It goes by their arrival alone, and never makes silence. */
export class NdiAudioWire {
  unavailable: string | null = null
  private readonly options: Required<WireOptions>
  private readonly queues = new Map<string, ProducerQueue>()
  private readonly limiter = { gain: 1 }
  private ring: Float32Array[] = []
  private inflight = false
  private sent = 0
  private dropped = 0
  private peakSinceRead = 0

  constructor(
    readonly sendAudio: SendAudio,
    options: WireOptions = {},
  ) {
    this.options = { gain: () => 1, now: Date.now, depth: WIRE_JITTER_DEPTH, waitMs: WIRE_MIX_WAIT_MS, ...options }
  }

  push(block: Block): void {
    const { noSamples, noChannels, producerId, data } = block
    if (!(noSamples > 0 && noChannels > 0) || data.byteLength < noSamples * noChannels * 4) return
    const queue = this.queues.get(producerId) ?? { waiting: [], misses: 0 }
    this.queues.set(producerId, queue)
    queue.misses = 0
    if (queue.waiting.push({ block, arrivedAt: this.options.now() }) > this.options.depth) {
      queue.waiting.shift()
      this.dropped++
    }
    this.drain()
  }
  dispose = (): void => this.queues.clear()

  readStats(): AudioWireStats {
    const audioPeakDbfs = 20 * Math.log10(this.peakSinceRead)
    this.peakSinceRead = 0
    return {
      audioBlocksSent: this.sent,
      audioBlocksDropped: this.dropped,
      audioPeakDbfs,
      audioProducers: this.queues.size,
      ...(this.unavailable && { audioUnavailable: this.unavailable }),
    }
  }

  private drain(): void {
    if (this.inflight) return
    const arrivals = Array.from(this.queues.values()).flatMap(({ waiting: [first] }) =>
      first ? [first.arrivedAt] : [],
    )
    const { now, waitMs } = this.options
    if (!arrivals.length || (arrivals.length < this.queues.size && now() - Math.min(...arrivals) < waitMs)) return
    const contributions: Block[] = []
    for (const [producerId, queue] of this.queues) {
      const next = queue.waiting.shift()
      if (next) contributions.push(next.block)
      else if (++queue.misses > PRODUCER_IDLE_MISSES) this.queues.delete(producerId)
    }
    void this.handOver(this.mix(contributions))
  }

  private mix(contributions: Block[]): SinkAudioBlock {
    const { sampleRate, noChannels, noSamples } = contributions[0]!
    const fitting = contributions.filter((block) => isSameFormat(block, contributions[0]!))
    this.dropped += contributions.length - fitting.length
    const sum = this.nextBuffer(noChannels * noSamples)
    for (const { data } of fitting) {
      const samples = floatsOf(data)
      for (let at = 0; at < sum.length; at++) sum[at]! += samples[at]!
    }
    const levelled = applyWireGain(sum, this.options.gain())
    const peak = limitBlock(levelled, noSamples, this.limiter, fitting.length > 1)
    this.peakSinceRead = Math.max(this.peakSinceRead, peak)
    const data = new Uint8Array(levelled.buffer, levelled.byteOffset, levelled.byteLength)
    return { sampleRate, noChannels, noSamples, channelStrideBytes: noSamples * 4, data }
  }
  private nextBuffer(length: number): Float32Array {
    if ((this.ring[0]?.length ?? 0) < length)
      this.ring = Array.from({ length: RING_DEPTH }, () => new Float32Array(length))
    return this.ring[this.sent % RING_DEPTH]!.subarray(0, length).fill(0)
  }

  private async handOver(block: SinkAudioBlock): Promise<void> {
    this.inflight = true
    this.sent++
    try {
      // A burst from one socket arrives in one go: a sink that takes it at once must not make it overflow.
      const sending = this.sendAudio(block)
      if (sending instanceof Promise) await sending
    } catch {
      // The next block may be taken.
    }
    this.inflight = false
    this.drain()
  }
}
