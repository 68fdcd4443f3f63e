interface Options {
  processorOptions: { blockSamples: number; channels: number }
}

const COUNT_EVERY_BLOCKS = 100

/** Cuts what it hears into blocks of even length, by the clock of the audio thread. */
class BlockCapture extends AudioWorkletProcessor {
  private readonly samples: number
  private readonly channels: number
  private block: Float32Array
  private filled = 0
  private seq = 0
  private isActive = false
  private out: MessagePort = this.port

  constructor({ processorOptions: { blockSamples, channels } }: Options) {
    super()
    this.samples = blockSamples
    this.channels = channels
    this.block = new Float32Array(blockSamples * channels)
    this.port.onmessage = ({ data }: MessageEvent<{ active?: boolean; out?: MessagePort }>) => {
      this.isActive = data.active === true
      this.out = data.out ?? this.out
      this.filled = 0
    }
  }

  process([input = []]: Float32Array[][]): boolean {
    const frames = input[0]?.length ?? 128
    if (!this.isActive) return true
    for (let at = 0; at < frames;) {
      const count = Math.min(frames - at, this.samples - this.filled)
      for (let channel = 0; channel < this.channels; channel++) {
        const heard = input[channel]?.subarray(at, at + count)
        const start = channel * this.samples + this.filled
        if (heard) this.block.set(heard, start)
        else this.block.fill(0, start, start + count)
      }
      at += count
      this.filled += count
      if (this.filled === this.samples) this.post()
    }
    return true
  }
  private post(): void {
    const { buffer } = this.block
    const block = { sampleRate, noChannels: this.channels, noSamples: this.samples, seq: ++this.seq, data: buffer }
    this.out.postMessage(block, [buffer])
    if (this.seq % COUNT_EVERY_BLOCKS === 0) this.port.postMessage(this.seq)
    this.block = new Float32Array(this.samples * this.channels)
    this.filled = 0
  }
}
registerProcessor('hesk-block-capture', BlockCapture)
