import { currentWindowRole } from '../app/windowRole.ts'
import type { AudioSinkPlan, ChannelPair, WindowAudioPlan } from '../../../bridge/audioPlans.ts'
import { Bus, createJunction, createMeter, PatchBay, readPeak, type Patch } from './audioGraph.ts'
import { createDeviceSink, createWireSink, type Sink, type SinkHealth } from './audioSinks.ts'
import { wireAudio } from './blockCapture.ts'

/** Without any device it fails again and again. */
const longestPauseMs = 30_000
export const testTone = { hertz: 1000, level: 0.1, lengthMs: 1500 }

type Tapped = HTMLMediaElement | MediaStream
interface Tap {
  sourceId: string
  node: AudioNode
  head: GainNode
  analyser: AnalyserNode
}
interface MixMinus {
  excludeSourceId: string | null
  mixPair: ChannelPair
  output: GainNode
}
export interface MixMinusTap {
  stream: MediaStream
  output: AudioNode
  dispose(): void
}

const levelOf = ({ roomAudible, gain }: AudioSinkPlan) => (roomAudible ? Math.min(1, Math.max(0, gain)) : 1)

/** A page's one sound graph: all that the page plays is tapped once, and goes where the plan says. It decides nothing. */
export class AudioEngine {
  readonly available = typeof AudioContext !== 'undefined'
  private ctx: AudioContext | null = null
  private plan: WindowAudioPlan = { sinks: [] }
  private readonly taps = new Map<Tapped, Tap>()
  /** Each sink that is fed from the mix has a bus of its own, which holds only the sources that it carries. */
  private readonly sinks = new Map<string, { sink: Sink; bus: Bus | null; plan: AudioSinkPlan }>()
  private readonly mixMinusTaps = new Set<MixMinus>()
  private readonly tones = new Map<AudioNode, number>()
  private readonly mixChannelMutes: boolean[] = []
  private readonly bay = new PatchBay()
  private programBus: Bus | null = null

  context(): AudioContext | null {
    // Longer blocks outlast a busy moment, and a picture takes longer than that to reach its wire.
    const latencyHint: AudioContextOptions['latencyHint'] = currentWindowRole().role === 'osr' ? 0.04 : 'interactive'
    for (const options of [{ sampleRate: wireAudio.sampleRate, latencyHint }, {}]) {
      try {
        return (this.ctx ??= this.openContext(options))
      } catch {
        // Then at the device's own rate, or not at all.
      }
    }
    return null
  }
  /** It can stop when a device is lost or wakes up. Then clips stand still, and recordings lose the microphones. */
  private openContext(options: AudioContextOptions): AudioContext {
    const context = new AudioContext(options)
    let timer: ReturnType<typeof setTimeout> | undefined
    let failures = 0
    const goOn = () => {
      clearTimeout(timer)
      const isRunning = context.state === 'running'
      const pauseMs = isRunning ? longestPauseMs : Math.min(longestPauseMs, 1000 * 2 ** failures++)
      timer = setTimeout(() => {
        if (isRunning) failures = 0
        else if (this.ctx === context) context.resume().catch(() => {})
      }, pauseMs)
    }
    // A start that fails changes no state.
    for (const event of ['statechange', 'error']) context.addEventListener(event, goOn)
    return context
  }
  contextState = (): string => this.ctx?.state ?? 'none'

  /** Until something is tapped no device is opened. */
  configure(plan: WindowAudioPlan): void {
    this.plan = plan
    plan.mixChannelMutes?.forEach((isMuted, channel) => this.keepMute(channel, isMuted))
    this.rewire()
  }

  attach = (element: HTMLMediaElement, sourceId: string): boolean =>
    this.registerTap(element, sourceId, (context) => context.createMediaElementSource(element))
  attachStream = (stream: MediaStream, sourceId: string): boolean =>
    this.registerTap(stream, sourceId, (context) => context.createMediaStreamSource(stream))
  release(tapped: Tapped): void {
    const tap = this.taps.get(tapped)
    if (!tap) return
    this.taps.delete(tapped)
    this.rewire()
    for (const node of [tap.node, tap.head]) node.disconnect()
  }

  peakDbfs(sinkId: string): number {
    const analyser = this.sinks.get(sinkId)?.sink.analyser
    return analyser ? readPeak(analyser) : -Infinity
  }
  sinkPeaksDbfs = (): Map<string, number> =>
    new Map(Array.from(this.sinks.keys(), (sinkId) => [sinkId, this.peakDbfs(sinkId)]))
  sourcePeakDbfs = (sourceId: string): number =>
    Math.max(
      ...Array.from(this.taps.values(), (tap) => (tap.sourceId === sourceId ? readPeak(tap.analyser) : -Infinity)),
    )
  mixChannelPeaksDbfs = (): number[] =>
    this.programBus?.channelAnalysers.map(readPeak) ??
    Array.from({ length: this.plan.mixChannelCount ?? 0 }, () => -Infinity)
  health = (): SinkHealth[] => Array.from(this.sinks.values(), ({ sink }) => sink.health())
  wireSinkIds = (): string[] => this.plan.sinks.filter(({ roomAudible }) => !roomAudible).map(({ id }) => id)
  /** What goes where, and how loud, whether or not it passes through the mix. */
  routedElements = (): { sourceId: string; sinkId: string; gain: number }[] =>
    Array.from(this.taps.values()).flatMap(({ sourceId }) =>
      this.plan.sinks
        .filter(({ sourceIds, channelMaps }) => sourceIds.includes(sourceId) && channelMaps?.[sourceId]?.length !== 0)
        .map((sink) => ({ sourceId, sinkId: sink.id, gain: levelOf(sink) })),
    )

  mixChannelMuted = (channel: number): boolean => this.mixChannelMutes[channel] ?? false
  setMixChannelMuted(channel: number, isMuted: boolean): void {
    if (channel < 0) return
    this.keepMute(channel, isMuted)
    this.rewire()
  }
  private keepMute(channel: number, isMuted: boolean): void {
    this.mixChannelMutes[channel] = isMuted
    for (const bus of this.allBuses()) bus.setMuted(channel, isMuted)
  }

  /** Through that channel's mute to its meter and to every sink that is fed from the mix. */
  playTestTone(channel: number): void {
    const context = this.context()
    if (!context || channel < 0 || channel >= this.mixSize()) return
    const oscillator = new OscillatorNode(context, { frequency: testTone.hertz })
    const tone = oscillator.connect(new GainNode(context, { gain: testTone.level }))
    this.tones.set(tone, channel)
    this.rewire()
    oscillator.addEventListener('ended', () => {
      this.tones.delete(tone)
      this.rewire()
    })
    oscillator.start()
    oscillator.stop(context.currentTime + testTone.lengthMs / 1000)
  }

  /** One pair of the mix without one source, whatever the outputs' levels are. */
  createMixMinusTap(excludeSourceId: string | null, mixPair: ChannelPair): MixMinusTap | null {
    const context = this.context()
    if (!context) return null
    const own = { excludeSourceId, mixPair, output: new GainNode(context) }
    const destination = context.createMediaStreamDestination()
    own.output.connect(destination)
    this.mixMinusTaps.add(own)
    this.rewire()
    const dispose = () => {
      if (!this.mixMinusTaps.delete(own)) return
      this.rewire()
      own.output.disconnect(destination)
    }
    return { stream: destination.stream, output: own.output, dispose }
  }

  dispose(): void {
    this.mixMinusTaps.clear()
    this.tones.clear()
    for (const tapped of this.taps.keys()) this.release(tapped)
    this.bay.set([])
    for (const { sink } of this.sinks.values()) sink.destroy()
    this.sinks.clear()
    this.ctx?.close().catch(() => {})
    this.ctx = this.programBus = null
  }

  private registerTap(tapped: Tapped, sourceId: string, makeNode: (context: AudioContext) => AudioNode): boolean {
    if (this.taps.has(tapped)) return true
    const context = this.context()
    if (!context) return false
    let node: AudioNode
    try {
      node = makeNode(context)
    } catch {
      return false
    }
    const channels = tapped instanceof MediaStream ? (tapped.getAudioTracks()[0]?.getSettings().channelCount ?? 2) : 2
    // A mono clip sounds on both sides and a surround one loses no voice; an interface keeps its channels apart.
    const head =
      channels > 2
        ? createJunction(context, channels)
        : new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' })
    const analyser = node.connect(head).connect(createMeter(context)) as AnalyserNode
    // A clip whose sound leads nowhere would stand still.
    head.connect(new GainNode(context, { gain: 0 })).connect(context.destination)
    this.taps.set(tapped, { sourceId, node, head, analyser })
    this.rewire()
    return true
  }

  private mixSize = () => Math.max(1, this.plan.mixChannelCount ?? 2)
  private allBuses = (): Bus[] =>
    [this.programBus, ...Array.from(this.sinks.values(), ({ bus }) => bus)].filter((bus) => bus !== null)
  private mixPairsOf = ({ sourceId }: Tap): ChannelPair[] =>
    (this.plan.sourceToMix?.[sourceId] ?? []).map(([from, to]) => [from, Math.min(to, this.mixSize() - 1)])

  private ensureSink = (context: AudioContext, { id, roomAudible }: AudioSinkPlan, known: Sink | undefined): Sink =>
    known ?? (roomAudible ? createDeviceSink : createWireSink)(context, id)
  private busOfSize(context: AudioContext, bus: Bus | null, hasMeters: boolean): Bus {
    const size = this.mixSize()
    return bus?.size === size ? bus : new Bus(context, size, { mutes: this.mixChannelMutes, hasMeters })
  }
  private ensureProgramBus = (context: AudioContext): Bus | null =>
    this.plan.sourceToMix || this.tones.size ? this.busOfSize(context, this.programBus, true) : null
  private busForSink = (context: AudioContext, { outputFromMix }: AudioSinkPlan, known: Bus | null): Bus | null =>
    this.programBus && outputFromMix ? this.busOfSize(context, known, false) : null

  private rewire(): void {
    const { ctx, plan } = this
    if (!ctx) return
    const before = this.allBuses()
    this.programBus = this.ensureProgramBus(ctx)
    const gone = new Map(this.sinks)
    this.sinks.clear()
    for (const own of plan.sinks) {
      const known = gone.get(own.id)
      gone.delete(own.id)
      const sink = this.ensureSink(ctx, own, known?.sink)
      this.sinks.set(own.id, { sink, plan: own, bus: this.busForSink(ctx, own, known?.bus ?? null) })
    }
    this.bay.set([
      ...(this.programBus ? this.feedBus(this.programBus, Array.from(this.taps.values())) : []),
      ...Array.from(this.sinks.values()).flatMap((one) => this.patchSink(one.sink, one.plan, one.bus)),
      ...Array.from(this.mixMinusTaps).flatMap((one) => this.patchMixMinus(one)),
    ])
    for (const { sink } of gone.values()) sink.destroy()
    for (const bus of before) if (!this.allBuses().includes(bus)) bus.dispose()
    if (ctx.state === 'suspended') ctx.resume().catch(() => {})
  }

  private feedBus({ input: to, size }: Bus, taps: Tap[]): Patch[] {
    const tones = Array.from(this.tones, ([from, channel]): Patch => ({
      from,
      to,
      pairs: [[0, Math.min(channel, size - 1)]],
    }))
    return [...taps.map((tap) => ({ from: tap.head, to, pairs: this.mixPairsOf(tap) })), ...tones]
  }
  private patchSink(sink: Sink, plan: AudioSinkPlan, bus: Bus | null): Patch[] {
    const [to, level] = [sink.analyser, levelOf(plan)]
    const carried = Array.from(this.taps.values()).filter(({ sourceId }) => plan.sourceIds.includes(sourceId))
    const feeds = bus
      ? this.feedBus(bus, carried)
      : carried.map(({ head, sourceId }) => ({ from: head, to, level, pairs: plan.channelMaps?.[sourceId] }))
    sink.follow(
      plan,
      feeds.some(({ pairs }) => pairs?.length !== 0),
    )
    if (!bus) return feeds
    const pairs = plan.outputFromMix!.map(([from, channel]): ChannelPair => [Math.min(from, bus.size - 1), channel])
    return [...feeds, { from: bus.postMerge, to, level, pairs }]
  }
  private patchMixMinus({ excludeSourceId, mixPair, output: to }: MixMinus): Patch[] {
    const sides = ([from, channel]: ChannelPair) =>
      mixPair.flatMap((wanted, side): ChannelPair[] =>
        wanted === channel && !this.mixChannelMuted(channel) ? [[from, side]] : [],
      )
    return Array.from(this.taps.values())
      .filter(({ sourceId }) => sourceId !== excludeSourceId)
      .map((tap) => ({ from: tap.head, to, pairs: this.plan.sourceToMix && this.mixPairsOf(tap).flatMap(sides) }))
  }
}

export const audioEngine = new AudioEngine()
