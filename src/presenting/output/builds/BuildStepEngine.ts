import { buildInTracks, buildOutTracks, buildResumeTracks, restPose } from '../../../motion/buildTracks.ts'
import type { ResolvedTextBuild, UnitPose } from '../../../motion/resolved.ts'
import { isPlayableTextBuild } from '../../../motion/resolveTextBuild.ts'
import type { RetiredText } from '../../../renderer/builds/retire.ts'
import type { TextBuildTargets } from '../../../renderer/builds/targets.ts'
import {
  buildTiming,
  leavingEntry,
  lengthOf,
  posesAt,
  writePoses,
  type BuildEntry,
  type BuildStage,
} from './buildEntry.ts'

type Build = ResolvedTextBuild | undefined
interface Caught {
  poses: UnitPose[] | undefined
  mix: number
}
/** The words of a slide that has gone, which play their way out above the next one. */
interface Retire {
  keys: string[]
  bandBuild: ResolvedTextBuild
  /** Until the next slide is up. */
  pending: Map<string, Caught> | null
  /** Another change came before that. */
  fadePending: boolean
  endAt: number
  isCapped: boolean
}

// The text stays until its slide goes: only previews and films let it fall back by itself.
const inTracks = (build: ResolvedTextBuild, count: number, emPx: number) =>
  buildInTracks(build.characteristics, { ...build, outDurationMs: 0 }, count, { emPx })

/** Plays the builds of one scene's texts: in, step by step, and out. */
export class BuildStepEngine {
  private readonly stage: BuildStage
  private readonly now: () => number
  private readonly entries = new Map<string, BuildEntry>()
  private readonly retires = new Map<number, Retire>()
  /** The texts of the scene that build, with how many of their lines are revealed. */
  private band = new Map<string, number | undefined>()
  private revision = 0

  constructor(stage: BuildStage, now: () => number) {
    this.stage = stage
    this.now = now
  }

  private hasRetiring = (): boolean => this.retires.size > 0
  isMoving = (): boolean => this.hasRetiring() || [...this.entries.values()].some(({ isDone }) => !isDone)

  /** A new slide. */
  begin(ids: readonly string[], build: Build, delayMs = 0): void {
    this.stopBand()
    for (const id of this.rebase(ids)) this.startLayer(id, build, { delayMs })
  }
  /** What was there already goes on as it is. */
  beginNew(ids: readonly string[], build: Build): void {
    for (const id of this.rebase(ids)) this.startLayer(id, build)
  }
  /** The same slide at another press. A step back is not played. */
  beginStep(ids: readonly string[], build: Build, isForward: boolean): void {
    const before = this.band
    for (const id of this.rebase(ids)) if (isForward) this.startLayer(id, build)
    for (const [id, revealed] of this.band) {
      const fromGroup = before.get(id)
      if (fromGroup === undefined || revealed === fromGroup) continue
      this.cancelToRest(id)
      if (isForward) this.startLayer(id, build, { fromGroup })
    }
  }
  /** Answers the texts that are new. */
  rebase(ids: readonly string[]): string[] {
    const before = this.band
    this.band = new Map(ids.map((id) => [id, this.stage.targetsOf(id)?.reveal?.revealed]))
    for (const id of before.keys()) if (!this.band.has(id)) this.cancelToRest(id)
    return ids.filter((id) => !before.has(id))
  }

  private startLayer(id: string, given: Build, { fromGroup = 0, delayMs = 0 } = {}): void {
    const targets = this.stage.targetsOf(id)
    const build = targets?.build ?? given
    if (!targets || !isPlayableTextBuild(build)) return
    const { epoch, count, emPx, reveal } = targets
    if (reveal && (reveal.revealed <= fromGroup || (fromGroup > 0 && !reveal.groups))) return
    const lanes = reveal?.groups?.flatMap((group, unit) =>
      group >= fromGroup && group < reveal.revealed ? [unit] : [],
    )
    const tracks = inTracks(build, lanes?.length ?? count, emPx)
    if (!tracks.length) return
    this.stage.reset(id)
    this.play(id, { kind: 'in', build, tracks, epoch, count, emPx, lanes, startedAt: this.now() + delayMs })
  }
  private play(key: string, entry: BuildEntry): void {
    this.entries.set(key, entry)
    this.stage.settle(key, entry.unsettleFrom ?? 0)
    this.step(key, entry, this.now())
    this.revision++
  }
  private cancelToRest(key: string): void {
    if (!this.entries.delete(key)) return
    this.stage.reset(key)
    this.stage.settle(key, 1)
    this.revision++
  }

  /** 0 while a text's pieces are shown, 1 when the settled text is. */
  private mixAt({ settleAt }: BuildEntry, time: number): number {
    return settleAt === undefined ? 0 : Math.min(1, Math.max(0, (time - settleAt) / buildTiming.settleMs))
  }
  /** Where a text is at a moment, for a way out that begins there. */
  private catchAt(key: string, time: number): Caught {
    const entry = this.entries.get(key)
    if (!entry) return { poses: undefined, mix: 1 }
    const mix = this.mixAt(entry, time)
    if (entry.settleAt !== undefined) return { poses: undefined, mix }
    const moved = posesAt(entry, time)
    const poseOf = (_: unknown, unit: number) => moved[entry.lanes?.indexOf(unit) ?? unit] ?? restPose()
    return { poses: Array.from({ length: entry.count }, poseOf), mix }
  }
  private startLeaving(key: string, given: Build, { poses, mix }: Caught, startedAt: number): BuildEntry | null {
    const targets = this.stage.targetsOf(key)
    const build = targets?.build ?? given
    if (!targets || !build) return null
    const tracks = buildOutTracks(build, targets.count, targets, poses?.length === targets.count ? poses : undefined)
    if (!tracks.length) return null
    const entry = leavingEntry(targets, build, tracks, { startedAt, mix })
    this.play(key, entry)
    return entry
  }

  /** The texts that are to leave, with the time at which each began. Those no longer named come back. */
  setLeave(leaving: ReadonlyMap<string, number>, build: Build): void {
    for (const id of this.band.keys()) {
      const entry = this.entries.get(id)
      const startedAt = leaving.get(id)
      if (startedAt !== undefined && entry?.kind !== 'out')
        this.startLeaving(id, entry?.build ?? build, this.catchAt(id, startedAt), startedAt)
      if (startedAt !== undefined || entry?.kind !== 'out') continue
      const tracks = buildResumeTracks(posesAt(entry, this.now()), buildTiming.resumeMs)
      const { epoch, count, emPx } = entry
      this.play(id, { kind: 'resume', build: entry.build, tracks, epoch, count, emPx, startedAt: this.now() })
    }
  }

  retire({ generation, retired }: RetiredText, bandBuild: ResolvedTextBuild): void {
    const pending = new Map(retired.map(({ layerId, key }) => [key, this.catchAt(layerId, this.now())]))
    for (const { layerId } of retired) {
      this.entries.delete(layerId)
      this.band.delete(layerId)
    }
    const keys = [...pending.keys()]
    this.retires.set(generation, { keys, bandBuild, pending, fadePending: false, endAt: Infinity, isCapped: false })
  }
  supersedeRetiring(): void {
    for (const retire of this.retires.values()) retire.fadePending = true
  }
  /** When the next slide is up. True when words begin to leave above it. */
  beginOverlap(): boolean {
    const now = this.now()
    let hasBegun = false
    for (const [generation, retire] of this.retires) {
      const { pending, bandBuild, fadePending } = retire
      retire.pending = null
      if (fadePending) Object.assign(retire, { endAt: Math.min(retire.endAt, now), isCapped: true })
      if (fadePending || !pending) continue
      const started = [...pending].flatMap(([key, caught]) => this.startLeaving(key, bandBuild, caught, now) ?? [])
      const lengthMs = Math.max(buildTiming.settleMs, ...started.map(lengthOf))
      retire.endAt = now + Math.min(lengthMs, buildTiming.overlapCapMs)
      retire.isCapped = lengthMs > buildTiming.overlapCapMs
      if (started.length) hasBegun = true
      else this.endRetire(generation)
    }
    return hasBegun
  }
  private stepRetires(time: number): void {
    for (const [generation, { endAt, isCapped }] of this.retires) {
      if (time < endAt) continue
      const alpha = isCapped ? 1 - (time - endAt) / buildTiming.retireFadeMs : 0
      if (alpha > 0) this.stage.fadeRetired(generation, alpha)
      else this.endRetire(generation)
    }
  }
  private endRetire(generation: number): void {
    for (const key of this.retires.get(generation)!.keys) this.entries.delete(key)
    this.retires.delete(generation)
    this.stage.endRetired(generation)
  }

  /** The text was laid out anew. False when its pieces are others now. */
  private follow(entry: BuildEntry, { epoch, count, emPx, build = entry.build }: TextBuildTargets): boolean {
    if (count !== entry.count) return false
    Object.assign(entry, { epoch, emPx, isDone: false })
    if (entry.kind === 'in')
      Object.assign(entry, { build, tracks: inTracks(build, entry.lanes?.length ?? count, emPx) })
    return true
  }
  /** True when the picture changed. */
  private step(key: string, entry: BuildEntry, time: number): boolean {
    const targets = this.stage.targetsOf(key)
    const isKnown = targets && (targets.epoch === entry.epoch || this.follow(entry, targets))
    if (isKnown && entry.isDone) return false
    const isOn = isKnown && (entry.kind === 'out' ? this.stepOut(key, entry, time) : this.stepIn(key, entry, time))
    if (!isOn) this.cancelToRest(key)
    return true
  }
  /** These two answer whether the entry goes on. */
  private stepIn(key: string, entry: BuildEntry, time: number): boolean {
    if (entry.settleAt === undefined) {
      if (time - entry.startedAt < lengthOf(entry)) return writePoses(this.stage, key, entry, time)
      this.stage.reset(key)
      entry.settleAt = time
    }
    const mix = (time - entry.settleAt) / buildTiming.settleMs
    return mix < 1 && this.stage.settle(key, mix)
  }
  private stepOut(key: string, entry: BuildEntry, time: number): boolean {
    const elapsed = Math.max(0, time - entry.startedAt)
    const mix = Math.max(0, (entry.unsettleFrom ?? 0) - elapsed / buildTiming.settleMs)
    this.stage.settle(key, mix)
    entry.isDone = mix === 0 && elapsed >= lengthOf(entry)
    return writePoses(this.stage, key, entry, time)
  }

  /** Once a frame. Answers a number that changes whenever the picture did. */
  tick(time: number): number {
    let hasChanged = this.hasRetiring()
    for (const [key, entry] of this.entries) if (this.step(key, entry, time)) hasChanged = true
    this.stepRetires(time)
    return hasChanged ? ++this.revision : this.revision
  }

  private stopBand(): void {
    this.rebase([])
  }
  stop(): void {
    this.stopBand()
    for (const generation of this.retires.keys()) this.endRetire(generation)
  }
}
