export interface HeardBlock {
  producerId: string
  noSamples: number
  /** Planar. */
  samples: Float32Array
}
interface Producer {
  queue: HeardBlock[]
  offset: number
  isPrimed: boolean
  dryCount: number
}

/** Enough to bridge uneven arrivals. */
const blocksToPrime = 3
/** More would only be delay. */
const maxBlocks = 10
const maxDryCount = 400

/** Mixes everybody a guest hears, each from a short queue of their own. */
export class ReturnMixer {
  private readonly producers = new Map<string, Producer>()

  add(block: HeardBlock): void {
    const producer = this.producers.get(block.producerId) ?? { queue: [], offset: 0, isPrimed: false, dryCount: 0 }
    this.producers.set(block.producerId, producer)
    producer.queue.push(block)
    if (producer.queue.length > maxBlocks) {
      producer.queue.splice(0, producer.queue.length - maxBlocks)
      producer.offset = 0
    }
    producer.dryCount = 0
  }
  clear = (): void => this.producers.clear()
  size = (): number => this.producers.size

  mixInto(output: Float32Array[]): void {
    for (const channel of output) channel.fill(0)
    for (const [id, producer] of this.producers) {
      producer.isPrimed ||= producer.queue.length >= blocksToPrime
      if (producer.isPrimed) this.play(producer, output)
      else if (++producer.dryCount > maxDryCount) this.producers.delete(id)
    }
    for (const channel of output)
      for (let at = 0; at < channel.length; at++) channel[at] = Math.min(1, Math.max(-1, channel[at]!))
  }
  private play(producer: Producer, output: Float32Array[]): void {
    const frames = output[0]?.length ?? 0
    for (let at = 0; at < frames;) {
      const [block] = producer.queue
      if (!block) {
        producer.isPrimed = false
        return
      }
      const count = Math.min(frames - at, block.noSamples - producer.offset)
      const channels = Math.max(1, Math.floor(block.samples.length / block.noSamples))
      output.forEach((channel, index) => {
        const start = Math.min(index, channels - 1) * block.noSamples + producer.offset
        for (let sample = 0; sample < count; sample++) channel[at + sample]! += block.samples[start + sample]!
      })
      at += count
      producer.offset += count
      if (producer.offset < block.noSamples) continue
      producer.queue.shift()
      producer.offset = 0
    }
  }
}
