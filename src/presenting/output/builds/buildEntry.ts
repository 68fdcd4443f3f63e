import { closingTimes, evaluateTracks, shutterTimes, tracksEnd, type BuildTrack } from '../../../motion/buildTracks.ts'
import type { ResolvedTextBuild, UnitPose } from '../../../motion/resolved.ts'
import type { TextBuildTargets } from '../../../renderer/builds/targets.ts'

export const buildTiming = {
  /** From the pieces of a text to the text at rest. */
  settleMs: 120,
  /** Of pieces that their way out leaves standing. */
  closingMs: 150,
  resumeMs: 250,
  /** Leaving words must not lie over the next slide for long. */
  overlapCapMs: 2000,
  retireFadeMs: 200,
  /** Poses of one text in one frame, beyond which it moves without motion blur. */
  motionSampleBudget: 2400,
}

/** The texts of one scene, as builds move them. */
export interface BuildStage {
  targetsOf(key: string): TextBuildTargets | null
  /** False when the piece is gone. */
  pose(key: string, index: number, pose: UnitPose, motion?: readonly UnitPose[]): boolean
  reset(key: string): void
  /** False when there is nothing to fade between. */
  settle(key: string, mix: number): boolean
  fadeRetired(generation: number, alpha: number): void
  endRetired(generation: number): void
}

/** One text on its way. */
export interface BuildEntry extends Pick<TextBuildTargets, 'epoch' | 'count' | 'emPx'> {
  /** "resume" is the way back of a leave that was called off. */
  kind: 'in' | 'out' | 'resume'
  build: ResolvedTextBuild
  tracks: BuildTrack[]
  startedAt: number
  /** The pieces that it moves, when that is not all. */
  lanes?: number[]
  closing?: (number | null)[] | null
  /** How far the text had come to rest when it began to leave. */
  unsettleFrom?: number
  settleAt?: number
  isDone?: boolean
}

export function leavingEntry(
  { epoch, count, emPx }: TextBuildTargets,
  build: ResolvedTextBuild,
  tracks: BuildTrack[],
  from: { startedAt: number; mix: number },
): BuildEntry {
  const closing = closingTimes(tracks, count)
  return { kind: 'out', epoch, count, emPx, build, tracks, closing, startedAt: from.startedAt, unsettleFrom: from.mix }
}

export function lengthOf({ kind, tracks, closing }: BuildEntry): number {
  return kind === 'out' ? tracksEnd(tracks, 'out') + (closing ? buildTiming.closingMs : 0) : tracksEnd(tracks, 'in')
}

/** Of the pieces that it moves. */
export function posesAt(entry: BuildEntry, time: number): UnitPose[] {
  const { kind, tracks, closing, lanes, count } = entry
  const elapsed = time - entry.startedAt
  // A piece that waits for its turn to leave stays where it was caught.
  const caught = kind === 'out' ? tracks.map((track) => ({ ...track, anchor: 'in' as const })) : tracks
  const poses = evaluateTracks(caught, lanes?.length ?? count, { in: Math.max(0, elapsed), out: null })
  for (const [index, pose] of poses.entries()) {
    const closesAt = closing?.[index] ?? Infinity
    if (kind === 'in' && elapsed < 0) pose.alpha = 0
    else if (elapsed > closesAt) pose.alpha *= Math.max(0, 1 - (elapsed - closesAt) / buildTiming.closingMs)
  }
  return poses
}

/** False when a piece is gone. */
export function writePoses(stage: BuildStage, key: string, entry: BuildEntry, time: number): boolean {
  const { kind, build, lanes, count } = entry
  const blur = (kind === 'out' ? build.out : build)?.characteristics.motionBlur
  const times = shutterTimes(time, blur)
  const moments = times.length * count > buildTiming.motionSampleBudget ? [] : times.map((at) => posesAt(entry, at))
  return posesAt(entry, time).every((pose, index) => {
    const motion = moments.length > 1 ? moments.map((poses) => poses[index]!) : undefined
    return stage.pose(key, lanes?.[index] ?? index, pose, motion)
  })
}
