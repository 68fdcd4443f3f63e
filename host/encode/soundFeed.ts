import type { Writable } from 'node:stream'
import { floatsOf, type SinkAudioBlock } from '../audio/ndiAudioWire.ts'

export const AUDIO_SAMPLE_RATE = 48_000
export const AUDIO_CHANNELS = 2
const frameBytes = AUDIO_CHANNELS * 4
const samplesIn = (ms: number) => Math.floor((ms * AUDIO_SAMPLE_RATE) / 1000)

const timing = {
  /** Blocks come in bunches: silence put in any earlier would cut holes into live sound. */
  silentAfterMs: 200,
  /** The sound card's clock is held against the wall's over so long a time. */
  compareMs: 2000,
  toleranceMs: 20,
  /** Further off, single samples would take too long to make it up. */
  jumpMs: 100,
  /** Of sound that waits for an ffmpeg which has stalled. What comes then turns into silence. */
  longestWaitMs: 60_000,
}
const silence = Buffer.alloc(samplesIn(1000) * frameBytes)

export function interleavePcm(
  planar: Uint8Array,
  channels: number,
  samples: number,
  channelStrideBytes: number,
): Buffer {
  const from = floatsOf(planar)
  const to = new Float32Array(channels * samples)
  for (let channel = 0; channel < channels; channel++)
    for (let at = 0; at < samples; at++) to[at * channels + channel] = from[(channel * channelStrideBytes) / 4 + at]!
  return Buffer.from(to.buffer)
}

/** As many samples as the clock calls for, so that the sound stays with the picture for hours. */
export class SoundFeed {
  private written = 0
  private lastBlockAt = -Infinity
  /** Samples to add (or, below 0, to leave out), one in each block, which nobody hears. */
  private slip = 0
  private comparison = { since: 0, leastLag: Infinity }

  constructor(
    private readonly pipe: Writable,
    private readonly elapsedMs: () => number,
  ) {}

  push({ sampleRate, noChannels, noSamples, channelStrideBytes, data }: SinkAudioBlock): void {
    if (sampleRate !== AUDIO_SAMPLE_RATE || noChannels !== AUDIO_CHANNELS || !this.hasRoom()) return
    const now = this.elapsedMs()
    if (now - this.lastBlockAt > timing.silentAfterMs) this.fillTo(samplesIn(now) - noSamples)
    this.lastBlockAt = now
    // It was so late that silence has taken its place.
    if (this.written - samplesIn(now) > samplesIn(timing.jumpMs)) return
    const block = interleavePcm(data, noChannels, noSamples, channelStrideBytes)
    const step = Math.sign(this.slip)
    this.slip -= step
    this.write(step < 0 ? block.subarray(0, -frameBytes) : block)
    if (step > 0) this.write(block.subarray(-frameBytes))
    this.compare(now)
  }
  tick(): void {
    const now = this.elapsedMs()
    if (now - this.lastBlockAt > timing.silentAfterMs) this.fillTo(samplesIn(now))
  }
  end(): void {
    this.fillTo(samplesIn(this.elapsedMs()))
    this.pipe.end()
  }

  /** The block that was least late tells the drift: all others were only held up on their way. */
  private compare(now: number): void {
    const leastLag = Math.min(this.comparison.leastLag, samplesIn(now) - this.written)
    this.comparison.leastLag = leastLag
    if (now - this.comparison.since < timing.compareMs) return
    this.comparison = { since: now, leastLag: Infinity }
    if (leastLag > samplesIn(timing.jumpMs)) this.fillTo(this.written + leastLag)
    else this.slip = Math.abs(leastLag) > samplesIn(timing.toleranceMs) ? leastLag : 0
  }
  private fillTo(samples: number): void {
    while (this.written < samples && this.hasRoom())
      this.write(silence.subarray(0, (samples - this.written) * frameBytes))
    this.slip = 0
  }
  private hasRoom = () => this.pipe.writable && this.pipe.writableLength < samplesIn(timing.longestWaitMs) * frameBytes
  private write(bytes: Buffer): void {
    this.written += bytes.length / frameBytes
    this.pipe.write(bytes)
  }
}
