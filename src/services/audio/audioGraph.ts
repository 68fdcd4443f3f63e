import type { ChannelPair } from '../../../bridge/audioPlans.ts'

/** Short enough to act at once, long enough not to click. */
const smoothingSec = 0.015
const peakBuffer = new Float32Array(2048)

export const createMeter = (context: BaseAudioContext): AnalyserNode =>
  new AnalyserNode(context, { fftSize: peakBuffer.length })
/** In dBFS; minus infinity for silence. */
export function readPeak(meter: AnalyserNode): number {
  meter.getFloatTimeDomainData(peakBuffer)
  let peak = 0
  for (const sample of peakBuffer) peak = Math.max(peak, Math.abs(sample))
  return 20 * Math.log10(peak)
}
export const rampTo = ({ gain, context }: GainNode, level: number): void =>
  void gain.setTargetAtTime(level, context.currentTime, smoothingSec)

/** Sums channel by channel, without taking four of them for a surround layout. */
export const createJunction = (context: BaseAudioContext, channelCount: number): GainNode =>
  new GainNode(context, { channelCount, channelCountMode: 'explicit', channelInterpretation: 'discrete' })

export interface Patch {
  from: AudioNode
  to: AudioNode
  /** Without them all channels go as they are. */
  pairs?: ChannelPair[] | undefined
  level?: number
}
interface Cable extends Patch {
  fader: GainNode
  unplug: () => void
}

function plug(patch: Patch): Cable {
  const { from, to, pairs, level = 1 } = patch
  const { context } = from
  const fader = new GainNode(context, { gain: level })
  let head: AudioNode = fader
  if (pairs) {
    const width = (side: 0 | 1) => Math.max(...pairs.map((pair) => pair[side] + 1))
    head = new ChannelSplitterNode(context, { numberOfOutputs: width(0) })
    // With one input it would be mono, and "left only" would sound on both sides.
    const merger = new ChannelMergerNode(context, { numberOfInputs: Math.max(2, width(1)) })
    for (const [source, target] of pairs) head.connect(merger, source, target)
    merger.connect(fader)
  }
  from.connect(head)
  fader.connect(to)
  const unplug = () => {
    from.disconnect(head)
    fader.disconnect()
  }
  return { ...patch, fader, unplug }
}

/** All connections of a graph. Told what there should be, it leaves alone what there is: nothing that plays clicks. */
export class PatchBay {
  private cables: Cable[] = []

  set(patches: Patch[]): void {
    const spare = new Set(this.cables)
    const isSame = (cable: Patch, { from, to, pairs }: Patch) =>
      cable.from === from && cable.to === to && String(cable.pairs) === String(pairs)
    this.cables = patches
      .filter(({ pairs }) => pairs?.length !== 0)
      .map((patch) => {
        const kept = Array.from(spare).find((cable) => isSame(cable, patch))
        if (!kept) return plug(patch)
        spare.delete(kept)
        if (kept.level !== patch.level) rampTo(kept.fader, patch.level ?? 1)
        return { ...kept, level: patch.level }
      })
    for (const cable of spare) cable.unplug()
  }
}

/** The channels of the mix, each with its mute and its meter. */
export class Bus {
  readonly input: GainNode
  readonly postMerge: ChannelMergerNode
  readonly channelAnalysers: AnalyserNode[] = []
  private readonly muteGains: GainNode[] = []

  constructor(
    context: BaseAudioContext,
    readonly size: number,
    { mutes, hasMeters = false }: { mutes: boolean[]; hasMeters?: boolean },
  ) {
    this.input = createJunction(context, size)
    this.postMerge = new ChannelMergerNode(context, { numberOfInputs: size })
    const preSplit = this.input.connect(new ChannelSplitterNode(context, { numberOfOutputs: size }))
    for (let channel = 0; channel < size; channel++) {
      const mute = new GainNode(context, { gain: mutes[channel] ? 0 : 1 })
      preSplit.connect(mute, channel).connect(this.postMerge, 0, channel)
      this.muteGains.push(mute)
      if (hasMeters) this.channelAnalysers.push(mute.connect(createMeter(context)) as AnalyserNode)
    }
  }
  setMuted(channel: number, isMuted: boolean): void {
    const mute = this.muteGains[channel]
    if (mute) rampTo(mute, isMuted ? 0 : 1)
  }
  dispose(): void {
    for (const node of [this.input, ...this.muteGains]) node.disconnect()
  }
}
