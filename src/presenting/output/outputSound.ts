import type { AudioSinkPlan } from '../../../bridge/audioPlans.ts'
import { videoTiming } from '../../renderer/video/limits.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { currentWindowRole } from '../../services/app/windowRole.ts'
import { isEchoOf } from '../../services/audio/audioPlanBuilders.ts'
import { slideMediaSourceId } from '../../services/audio/audioRoutes.ts'
import { configurePageSound, followAudioPlans, refreshPageSound } from '../../services/audio/pageSound.ts'
import { clipsOf, onShownChange, shownSurfaces } from './shownClips.ts'

/** Without an id: a new window asks the others what they show. */
interface Showing {
  destinationId?: string
  sources?: string[]
}

/** Each output that this window paints gets the sound of the clips that it shows. */
function followWires(renderKeys: string[]): () => void {
  const shownAt = new WeakMap<HTMLMediaElement, Map<string, number>>()
  const carries = ({ windowKey }: AudioSinkPlan, clip: HTMLMediaElement) => {
    const times = shownAt.get(clip) ?? new Map<string, number>()
    shownAt.set(clip, times)
    if (clipsOf(windowKey!).some(({ element }) => element === clip)) times.set(windowKey!, performance.now())
    // One that leaves fades out.
    return performance.now() - (times.get(windowKey!) ?? -Infinity) < 2 * videoTiming.fadeMs
  }
  const stops = [
    followAudioPlans(({ plans, devices: _devices, guests: _guests, ...mix }) => {
      const sinks = Object.values(plans).filter(
        ({ roomAudible, windowKey }) => !roomAudible && renderKeys.includes(windowKey ?? ''),
      )
      configurePageSound({ sinks, ...mix }, carries)
    }),
    onShownChange(refreshPageSound),
    videoManager.onFrameUpdate(refreshPageSound),
  ]
  return () => stops.forEach((stop) => stop())
}

/** Two screens that play one clip out of the same device would be an echo: the first of them has it. */
function followScreen(destinationId: string): () => void {
  const channel = new BroadcastChannel('slide-sound')
  const elsewhere = new Map<string, string[]>()
  let earlier: string[] = []
  let told = ''
  const tell = () => {
    const sources = shownSurfaces()
      .flatMap(clipsOf)
      .map(({ element }) => element.src)
    if (told !== (told = JSON.stringify(sources))) channel.postMessage({ destinationId, sources } satisfies Showing)
  }
  /** Who gave way stays silent while the clip fades out over there. */
  const gaveWay = new WeakSet<HTMLMediaElement>()
  const carries = (_sink: AudioSinkPlan, clip: HTMLMediaElement) => {
    if (earlier.some((id) => elsewhere.get(id)?.includes(clip.src))) gaveWay.add(clip)
    else if (
      shownSurfaces()
        .flatMap(clipsOf)
        .some(({ element }) => element === clip)
    )
      gaveWay.delete(clip)
    return !gaveWay.has(clip)
  }
  channel.onmessage = ({ data }: MessageEvent<Showing>) => {
    if (data.destinationId) elsewhere.set(data.destinationId, data.sources ?? [])
    else told = ''
    follow()
  }
  const follow = () => {
    tell()
    refreshPageSound()
  }
  channel.postMessage({} satisfies Showing)
  const stops = [
    followAudioPlans(({ plans, devices: _devices, guests: _guests, ...mix }) => {
      const all = Object.values(plans)
      const own = plans[destinationId]
      const before = own ? all.slice(0, all.indexOf(own)).filter((other) => isEchoOf(other, own)) : []
      earlier = before.filter(({ sourceIds }) => sourceIds.includes(slideMediaSourceId)).map(({ id }) => id)
      configurePageSound({ sinks: own ? [own] : [], ...mix }, carries)
    }),
    onShownChange(follow),
    videoManager.onFrameUpdate(follow),
    () => channel.close(),
  ]
  return () => stops.forEach((stop) => stop())
}

/** Plays this output window's share of the routing. Answers the end of it. */
export function followOutputSound(): () => void {
  const { destinationId, renderKeys } = currentWindowRole()
  return destinationId ? followScreen(destinationId) : followWires(renderKeys)
}
