import type { Fill, VideoFill } from '../../fills/fill.ts'
import { rendererPorts, type VideoPort } from '../ports.ts'
import { ClipSound } from './ClipSound.ts'
import { RESIDENT_CLIPS, shortSource, videoTiming } from './limits.ts'
import { LoadFailures } from './LoadFailures.ts'
import { loadVideoElement, resetElement, VideoLoadError } from './loadVideo.ts'
import {
  installPlaybackMode,
  isAtEnd,
  startOf,
  stopPlaybackMode,
  type FillPlayback,
  type PlaybackMode,
  type VideoBounds,
} from './playbackModes.ts'
import { installPlayheadTrace } from './playheadTrace.ts'
import { videoFades } from './videoFades.ts'

/** A loaded file, or a live stream, with all fills that show it. */
interface Clip {
  element: HTMLVideoElement
  rawSrc: string
  /** Null for a stream, which belongs to whoever made it. */
  shareKey: string | null
  fillIds: Set<string>
  sound: ClipSound
  onGlass: boolean
  usedAt: number
  /** Ends what listens to the element. */
  ends: AbortController
}
interface PlayedFill extends FillPlayback {
  clip: Clip
}
export type VideoLoadOptions = Pick<
  VideoFill,
  'startTime' | 'endTime' | 'posterTime' | 'manualStart' | 'playbackMode' | 'playbackRate'
>

/** What may change the picture while no frame of it plays. */
const wakeUpEvents = ['loadeddata', 'play', 'pause', 'seeked', 'ended', 'resize']

const isInAny = (owners: ReadonlyMap<symbol, ReadonlySet<string>>, { fillIds }: Clip): boolean =>
  [...owners.values()].some((shown) => [...fillIds].some((id) => shown.has(id)))

/** The page's one player: it owns the elements behind all video fills. */
export class VideoManager implements VideoPort {
  private readonly fills = new Map<string, PlayedFill>()
  private readonly clips = new Set<Clip>()
  private readonly pendingLoads = new Map<string, Promise<HTMLVideoElement>>()
  /** Two loads for one fill can overtake each other: the last one asked for counts. */
  private readonly wanted = new Map<string, string>()
  private readonly failures = new LoadFailures((fillId) => this.tellFrame([fillId]))
  private readonly pinned = new Map<symbol, ReadonlySet<string>>()
  private readonly onGlassByOwner = new Map<symbol, ReadonlySet<string>>()
  private readonly frameCallbacks = new Set<(fillId: string) => void>()
  private readonly endedCallbacks = new Set<(fillId: string) => void>()
  private restingClips: Clip[] = []
  private frameRevision = 0
  private sweepTimer: ReturnType<typeof setTimeout> | undefined

  /** Fills that play the same file in the same way show one element. */
  static shareKeyFor(source: string, options: VideoLoadOptions = {}): string {
    const { startTime = 0, endTime, posterTime, manualStart, playbackMode, playbackRate = 1 } = options
    return JSON.stringify([source, startTime, endTime, posterTime, manualStart, playbackMode, playbackRate])
  }

  async getVideo(fillId: string, source: string, options: VideoLoadOptions = {}): Promise<HTMLVideoElement> {
    const shareKey = VideoManager.shareKeyFor(source, options)
    const current = this.fills.get(fillId)?.clip
    if (current && this.canServe(current, source, shareKey)) {
      current.usedAt = Date.now()
      return current.element
    }
    const held = this.failures.heldError(fillId, source)
    if (held) throw held
    const loadKey = `${fillId}|${shareKey}`
    this.wanted.set(fillId, loadKey)
    const pending = this.pendingLoads.get(loadKey)
    if (pending) return pending
    const load = this.load(fillId, source, shareKey, options).finally(() => {
      this.pendingLoads.delete(loadKey)
      if (this.wanted.get(fillId) === loadKey) this.wanted.delete(fillId)
    })
    this.pendingLoads.set(loadKey, load)
    return load
  }

  private canServe(clip: Clip, source: string, shareKey: string): boolean {
    if (clip.rawSrc !== source || clip.element.error) return false
    if (clip.shareKey === shareKey) return true
    // A trim that is being changed needs no new file, unless another fill plays the old one.
    if (clip.fillIds.size > 1 || this.findShared(shareKey)) return false
    clip.shareKey = shareKey
    return true
  }
  private findShared = (shareKey: string): Clip | undefined =>
    [...this.clips].find((clip) => clip.shareKey === shareKey && !clip.element.error)

  private async load(
    fillId: string,
    source: string,
    shareKey: string,
    { startTime = 0 }: VideoLoadOptions,
  ): Promise<HTMLVideoElement> {
    const before = this.fills.get(fillId)?.clip
    if (before) {
      const [oldSrc, newSrc] = [shortSource(before.rawSrc), shortSource(source)]
      rendererPorts.health.record('video.getVideo.srcMismatch.teardown', { fillId, oldSrc, newSrc })
      this.teardownEntry(fillId)
    }
    const shared = this.findShared(shareKey)
    if (shared) return this.join(fillId, shared, startTime)
    installPlayheadTrace((element) => this.diagnosticElements().find((one) => one.element === element)?.fillId ?? null)
    const element = await loadVideoElement(fillId, source, startTime).catch((error: unknown) => {
      const retryInMs = this.failures.rememberFailure(fillId, source, error)
      throw new VideoLoadError(`Failed to load video: ${source}`, fillId, source, false, retryInMs)
    })
    this.failures.forget(fillId)
    const twin = this.findShared(shareKey)
    const isOvertaken = this.wanted.get(fillId) !== `${fillId}|${shareKey}`
    if (twin || isOvertaken) resetElement(element)
    if (isOvertaken) throw new DOMException('Another clip took its place.', 'AbortError')
    if (twin) return this.join(fillId, twin, startTime)
    this.adopt(fillId, element, source, shareKey)
    return element
  }

  private join(fillId: string, clip: Clip, startTime: number): HTMLVideoElement {
    // Nobody sees it: it may stand anywhere.
    if (!clip.onGlass && clip.element.paused) clip.element.currentTime = startTime
    clip.fillIds.add(fillId)
    clip.usedAt = Date.now()
    this.fills.set(fillId, { clip, element: clip.element, bounds: {} })
    const members = clip.fillIds.size
    rendererPorts.health.record('video.shareJoin', { fillId, members, src: shortSource(clip.rawSrc) })
    this.sweep()
    return clip.element
  }

  private adopt(fillId: string, element: HTMLVideoElement, src: string, shareKey: string | null): void {
    const ends = new AbortController()
    const sound = new ClipSound(element)
    const fillIds = new Set([fillId])
    const clip: Clip = { element, rawSrc: src, shareKey, sound, ends, fillIds, onGlass: false, usedAt: Date.now() }
    this.clips.add(clip)
    this.fills.set(fillId, { clip, element, bounds: {} })
    const wakeHandler = () => this.tellFrame(clip.fillIds)
    for (const name of wakeUpEvents) element.addEventListener(name, wakeHandler, ends)
    const watch = () => {
      if (ends.signal.aborted) return
      // The browser tells the time of a clip too seldom to end it on its frame.
      for (const id of clip.fillIds) this.fills.get(id)?.timeupdateHandler?.()
      wakeHandler()
      request = element.requestVideoFrameCallback(watch)
    }
    let request = element.requestVideoFrameCallback(watch)
    ends.signal.addEventListener('abort', () => element.cancelVideoFrameCallback(request))
    this.sweep()
  }

  private tellFrame(fillIds: Iterable<string>): void {
    this.frameRevision++
    for (const fillId of fillIds) for (const listener of this.frameCallbacks) listener(fillId)
  }

  /** Clips that nobody sees or hears stop costing power; what is heard, streams, and the clips of `kept` go on. */
  pauseForVisibility(kept: ReadonlySet<string>): void {
    const unnoticed = [...this.clips].filter(
      ({ element, shareKey, fillIds }) =>
        shareKey && !element.paused && element.muted && ![...fillIds].some((id) => kept.has(id)),
    )
    for (const { element } of unnoticed) element.pause()
    this.restingClips.push(...unnoticed)
  }

  resumeForVisibility(): void {
    for (const clip of this.restingClips.splice(0)) if (this.clips.has(clip)) clip.element.play().catch(() => {})
  }

  registerStreamVideo(fillId: string, element: HTMLVideoElement): HTMLVideoElement {
    const current = this.fills.get(fillId)
    if (current?.element === element && current.clip.shareKey === null) return element
    if (current) this.teardownEntry(fillId)
    this.adopt(fillId, element, '', null)
    rendererPorts.health.record('video.stream.register', { fillId })
    return element
  }

  private teardownEntry(fillId: string): void {
    const fill = this.fills.get(fillId)
    if (!fill) return
    stopPlaybackMode(fill)
    this.fills.delete(fillId)
    const { clip } = fill
    clip.fillIds.delete(fillId)
    const members = clip.fillIds.size
    if (members) return rendererPorts.health.record('video.shareLeave', { fillId, members })
    this.clips.delete(clip)
    clip.ends.abort()
    clip.sound.stop()
    const release = () => {
      clip.sound.release()
      if (clip.shareKey === null) rendererPorts.health.record('video.stream.unregister', { fillId })
      else resetElement(clip.element)
    }
    if (clip.shareKey !== null && clip.sound.isAudible()) clip.sound.fadeOut(videoTiming.fadeMs, release)
    else release()
  }

  peekVideo = (fillId: string): HTMLVideoElement | null => this.fills.get(fillId)?.element ?? null
  /** A picture with it was painted, and with that the clip was started. */
  isOnGlass = (fillId: string): boolean => this.fills.get(fillId)?.clip.onGlass ?? false
  getFrameRevision = (): number => this.frameRevision
  getVideoState(fillId: string): { isPlaying: boolean; currentTime: number; duration: number } | null {
    const element = this.peekVideo(fillId)
    if (!element) return null
    const { currentTime, duration } = element
    return { isPlaying: this.isFillPlaying(fillId), currentTime, duration: Number.isFinite(duration) ? duration : 0 }
  }
  isFillPlaying(fillId: string): boolean {
    const element = this.peekVideo(fillId)
    return !!element && !element.paused && !element.ended
  }
  diagnosticElements = (): { fillId: string; element: HTMLVideoElement }[] =>
    [...this.fills].map(([fillId, { element }]) => ({ fillId, element }))
  resolveResidentFillId({ id, video }: Pick<Fill, 'id' | 'video'>): string | null {
    if (this.fills.has(id)) return id
    const [serves] = [...this.fills].find(([, { clip }]) => clip.rawSrc !== '' && clip.rawSrc === video?.src) ?? []
    return serves ?? null
  }

  setBounds(fillId: string, { startTime, endTime }: VideoBounds): void {
    const fill = this.fills.get(fillId)
    if (!fill || (fill.bounds.startTime === startTime && fill.bounds.endTime === endTime)) return
    fill.bounds = { startTime, endTime }
    if (fill.mode) this.installMode(fillId, fill, fill.mode)
  }
  setPlaybackMode(fillId: string, mode: string): void {
    const fill = this.fills.get(fillId)
    // Set up anew with every build of its layer, a clip that has ended would count as running again.
    if (fill && fill.clip.shareKey !== null && fill.mode !== mode) this.installMode(fillId, fill, mode as PlaybackMode)
  }
  private installMode(fillId: string, fill: PlayedFill, mode: PlaybackMode): void {
    installPlaybackMode(fill, mode, () => {
      for (const listener of this.endedCallbacks) listener(fillId)
    })
  }
  setVolume(fillId: string, volume: number, muted: boolean): void {
    this.fills.get(fillId)?.clip.sound.set(volume, muted)
  }
  setPlaybackRate(fillId: string, rate: number): void {
    const element = this.peekVideo(fillId)
    // The browser refuses rates outside of these.
    if (element && rate > 0) element.defaultPlaybackRate = element.playbackRate = Math.min(16, Math.max(0.0625, rate))
  }

  play(fillId: string): void {
    const fill = this.fills.get(fillId)
    if (!fill) return
    fill.clip.sound.comeBack()
    if (!fill.element.paused) return
    if (fill.clip.shareKey !== null && isAtEnd(fill)) fill.element.currentTime = startOf(fill)
    fill.endedEmitted = false
    fill.element.play().catch(() => {})
  }
  pause(fillId: string): void {
    this.peekVideo(fillId)?.pause()
  }
  seek(fillId: string, seconds: number): void {
    const fill = this.fills.get(fillId)
    if (!fill || fill.clip.shareKey === null || !Number.isFinite(seconds)) return
    fill.element.currentTime = seconds
    fill.endedEmitted = false
    fill.suppressBoundedRestart = isAtEnd(fill)
  }
  seekVideosToStart(fillIds: readonly string[], { unlessWithinSec }: { unlessWithinSec?: number } = {}): void {
    for (const fillId of fillIds) {
      const fill = this.fills.get(fillId)
      if (!fill || fill.clip.shareKey === null) continue
      fill.endedEmitted = false
      const [start, was] = [startOf(fill), fill.element.currentTime]
      if (unlessWithinSec !== undefined && Math.abs(was - start) <= unlessWithinSec) continue
      rendererPorts.health.record('video.seekVideosToStart', { fillId, start, was })
      fill.element.currentTime = start
      videoFades.beginAnew(fill.element)
    }
  }

  reassignFill(from: string, to: string): boolean {
    const fill = this.fills.get(from)
    if (from === to || !fill || this.fills.has(to)) return false
    this.fills.delete(from)
    this.fills.set(to, fill)
    fill.clip.fillIds.delete(from)
    fill.clip.fillIds.add(to)
    // Its end must be told under the new name.
    if (fill.mode) {
      const { endedEmitted } = fill
      this.installMode(to, fill, fill.mode)
      fill.endedEmitted = endedEmitted
    }
    return true
  }

  setPinnedFills(owner: symbol, fillIds: ReadonlySet<string>): void {
    if (fillIds.size) this.pinned.set(owner, fillIds)
    else this.pinned.delete(owner)
    this.sweep()
  }
  setOnGlassFills(owner: symbol, fillIds: ReadonlySet<string>): void {
    if (fillIds.size) this.onGlassByOwner.set(owner, fillIds)
    else this.onGlassByOwner.delete(owner)
    for (const clip of this.clips) {
      const isOnGlass = isInAny(this.onGlassByOwner, clip)
      if (isOnGlass === clip.onGlass) continue
      clip.onGlass = isOnGlass
      if (isOnGlass) clip.sound.comeBack()
      else if (clip.shareKey !== null) clip.sound.fadeOut(videoTiming.fadeMs, () => clip.element.pause())
    }
    this.sweep()
  }

  /** Lets go of what was used longest ago: each loaded clip holds a decoder. */
  private sweep = (): void => {
    clearTimeout(this.sweepTimer)
    const isUsed = (clip: Clip) =>
      clip.shareKey === null || clip.onGlass || isInAny(this.onGlassByOwner, clip) || isInAny(this.pinned, clip)
    const idle = [...this.clips].filter((clip) => !isUsed(clip)).sort((one, other) => one.usedAt - other.usedAt)
    const surplus = idle.slice(0, Math.max(0, idle.length - RESIDENT_CLIPS))
    const since = Date.now() - videoTiming.graceMs
    for (const clip of surplus) if (clip.usedAt <= since) for (const fillId of clip.fillIds) this.teardownEntry(fillId)
    if (surplus.some(({ usedAt }) => usedAt > since)) this.sweepTimer = setTimeout(this.sweep, videoTiming.graceMs)
  }

  onFrameUpdate(listener: (fillId: string) => void): () => void {
    this.frameCallbacks.add(listener)
    return () => void this.frameCallbacks.delete(listener)
  }
  /** Once for each run of a clip that doesn't repeat. */
  onEnded(listener: (fillId: string) => void): () => void {
    this.endedCallbacks.add(listener)
    return () => void this.endedCallbacks.delete(listener)
  }

  dispose(): void {
    for (const { sound } of this.clips) sound.set(0, true)
    for (const fillId of this.fills.keys()) this.teardownEntry(fillId)
    for (const registry of [this.pinned, this.onGlassByOwner, this.frameCallbacks, this.endedCallbacks, this.wanted])
      registry.clear()
    this.failures.clear()
    clearTimeout(this.sweepTimer)
  }
}

export const videoManager = new VideoManager()
