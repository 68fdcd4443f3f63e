import type { AudioPlanPayload, AudioSinkPlan, WindowAudioPlan } from '../../../bridge/audioPlans.ts'
import { audioEngine } from './AudioEngine.ts'
import { slideMediaSourceId } from './audioRoutes.ts'

/** Whether a sink that carries the slides' sound carries this clip's. */
export type CarriesClip = (sink: AudioSinkPlan, clip: HTMLMediaElement) => boolean

/** To the engine each clip is a source of its own: outputs that share a window must not hear each other. */
const clipIds = new Map<HTMLMediaElement, string>()
let clipsSeen = 0
let current: { plan: WindowAudioPlan; carries: CarriesClip } = { plan: { sinks: [] }, carries: () => true }
let applied = ''

function forEachClip<Value>(bySource: Record<string, Value> | undefined): Record<string, Value> | undefined {
  const ofSlides = bySource?.[slideMediaSourceId]
  return ofSlides
    ? { ...bySource, ...Object.fromEntries(Array.from(clipIds.values(), (id) => [id, ofSlides])) }
    : bySource
}

/** Asks anew which sink carries which clip. */
export function refreshPageSound(): void {
  const { plan, carries } = current
  const sinks = plan.sinks.map((sink) => {
    const clips = sink.sourceIds.includes(slideMediaSourceId)
      ? Array.from(clipIds).filter(([clip]) => carries(sink, clip))
      : []
    return {
      ...sink,
      sourceIds: [...sink.sourceIds, ...clips.map(([, id]) => id)],
      channelMaps: forEachClip(sink.channelMaps),
    }
  })
  const whole = { ...plan, sinks, sourceToMix: forEachClip(plan.sourceToMix) }
  if (applied !== (applied = JSON.stringify(whole))) audioEngine.configure(whole)
}
/** A page that never calls it is silent. */
export function configurePageSound(plan: WindowAudioPlan, carries: CarriesClip = () => true): void {
  current = { plan, carries }
  refreshPageSound()
}

/** From now on it is heard only where the page's plan sends it. */
export function tapClip(clip: HTMLMediaElement): void {
  if (clipIds.has(clip) || !audioEngine.available) return
  const id = `${slideMediaSourceId}#${++clipsSeen}`
  clipIds.set(clip, id)
  refreshPageSound()
  audioEngine.attach(clip, id)
}
export function releaseClip(clip: HTMLMediaElement): void {
  if (!clipIds.delete(clip)) return
  audioEngine.release(clip)
  refreshPageSound()
}

const peakReaders = new Map<string, () => number>()
/** For a source that plays in another window. */
export const providePeak = (sourceId: string, read: () => number): void => void peakReaders.set(sourceId, read)
export const sourcePeakDbfs = (sourceId: string): number =>
  peakReaders.get(sourceId)?.() ??
  Math.max(
    ...(sourceId === slideMediaSourceId ? Array.from(clipIds.values()) : [sourceId]).map(audioEngine.sourcePeakDbfs),
  )

/** The editor's routing as it is now and whenever it changes. Answers the end of it. */
export function followAudioPlans(apply: (payload: AudioPlanPayload) => void): () => void {
  const outputs = globalThis.desktopAPI?.orvanePopout
  if (!outputs || !audioEngine.available) return () => {}
  let isOvertaken = false
  const stop = outputs.onAudioPlans((payload) => {
    isOvertaken = true
    apply(payload)
  })
  outputs.requestAudioPlans().then(
    (payload) => isOvertaken || apply(payload),
    (error: unknown) => console.warn('[audio] The routing could not be read:', error),
  )
  return () => {
    isOvertaken = true
    stop()
    configurePageSound({ sinks: [] })
  }
}
