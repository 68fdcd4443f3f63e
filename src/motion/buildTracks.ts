import { easingOf } from './easings.ts'
import { isPlayableTextBuild } from './resolveTextBuild.ts'
import type { ResolvedTextBuild, TextBuildCharacteristics, UnitPose } from './resolved.ts'

type Property = 'alpha' | 'dx' | 'dy' | 'scale' | 'rotation' | 'skewX' | 'blur'
/** One property of one piece, as it changes from an anchor on. */
export interface BuildTrack {
  target: number
  property: Property
  anchor: 'in' | 'out'
  offset: number
  duration: number
  easing: string
  from: number
  to: number
}
export interface BuildTiming {
  durationMs: number
  staggerMs: number
  staggerFitMs?: number
  easing?: string
  delayMs?: number
  outDurationMs?: number
}
/** Milliseconds since the way in and the way out began; null for one that has not. */
export interface BuildClocks {
  in: number | null
  out: number | null
}

const DEFAULT_EM_PX = 48
/** Of a property that rests, and so of every piece once its build has ended. */
const restValues: Record<Property, number> = { alpha: 1, dx: 0, dy: 0, scale: 1, rotation: 0, skewX: 0, blur: 0 }
export const restPose = (): UnitPose => ({ ...restValues })

/** Between two pieces; a fitted build ends in the same time, however many there are. */
export function staggerStep({ staggerMs, staggerFitMs }: BuildTiming, count: number): number {
  if (staggerFitMs === undefined || count < 2) return staggerMs
  return Math.min(staggerMs, staggerFitMs / (count - 1))
}

/** A shuffle that comes out the same on every screen. */
function shuffledRanks(count: number, seed: number): number[] {
  const ranks = Array.from({ length: count }, (_, index) => index)
  let state = seed >>> 0
  for (let last = count - 1; last > 0; last--) {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    const other = Math.floor((state / 2 ** 32) * (last + 1))
    ;[ranks[last], ranks[other]] = [ranks[other]!, ranks[last]!]
  }
  return ranks
}

/** How many steps each piece waits. */
function unitRanks({ order, seed = 0 }: TextBuildCharacteristics, count: number): number[] {
  if (order === 'random') return shuffledRanks(count, seed)
  const middle = (count - 1) / 2
  return Array.from({ length: count }, (_, index) => {
    const fromMiddle = Math.floor(Math.abs(index - middle))
    if (order === 'reverse') return count - 1 - index
    if (order === 'center') return fromMiddle
    return order === 'edges' ? Math.floor(middle) - fromMiddle : index
  })
}

interface Template {
  property: Property
  from: number
  durationMs?: number
  easing?: string
}

function moveTemplate(move: NonNullable<TextBuildCharacteristics['move']>, side: number, emPx: number): Template {
  const distance = move.distanceEm === undefined ? (move.distancePx ?? 0) : move.distanceEm * emPx
  const signs: Record<string, number> = { up: 1, down: -1, left: 1, right: -1, 'to-center': side, 'from-center': -side }
  const property = move.direction === 'up' || move.direction === 'down' ? 'dy' : 'dx'
  return { property, from: distance * (signs[move.direction] ?? 0) }
}
const toRadians = (degrees: number) => (degrees * Math.PI) / 180
const turned = ({ fromDeg, pattern }: { fromDeg: number; pattern?: string }, index: number) =>
  toRadians(fromDeg) * (pattern === 'alternate' && index % 2 ? -1 : 1)

/** Where a piece comes from, one template for each property that moves. */
function templatesFor(
  { fade, move, scale, rotate, skew, blur }: TextBuildCharacteristics,
  index: number,
  middle: number,
  emPx: number,
): Template[] {
  const templates: Template[] = []
  if (fade) templates.push({ property: 'alpha', from: fade.from, durationMs: fade.capMs, easing: fade.easing })
  if (move) templates.push(moveTemplate(move, Math.sign(index - middle), emPx))
  if (scale) templates.push({ property: 'scale', from: scale.from })
  if (rotate) templates.push({ property: 'rotation', from: turned(rotate, index) })
  if (skew) templates.push({ property: 'skewX', from: turned(skew, index) })
  if (blur) templates.push({ property: 'blur', from: blur.fromPx })
  return templates.length ? templates : [{ property: 'alpha', from: 0 }]
}

interface TrackOptions {
  emPx?: number
}
const emOf = ({ emPx = 0 }: TrackOptions) => (emPx > 0 ? emPx : DEFAULT_EM_PX)
const OUT_EASING = 'easeInCubic'

export function buildInTracks(
  characteristics: TextBuildCharacteristics,
  timing: BuildTiming,
  count: number,
  options: TrackOptions = {},
): BuildTrack[] {
  if (!(timing.durationMs > 0) || count <= 0) return []
  const { durationMs, easing = 'linear', delayMs = 0, outDurationMs = 0 } = timing
  const step = staggerStep(timing, count)
  return unitRanks(characteristics, count).flatMap((rank, target) =>
    templatesFor(characteristics, target, (count - 1) / 2, emOf(options)).flatMap((template): BuildTrack[] => {
      const { property, from } = template
      const rest = restValues[property]
      const arrival: BuildTrack = {
        target,
        property,
        anchor: 'in',
        offset: Math.max(0, delayMs) + step * rank,
        duration: template.durationMs ?? durationMs,
        easing: template.easing ?? easing,
        from,
        to: rest,
      }
      if (!(outDurationMs > 0)) return [arrival]
      const leave = { anchor: 'out', offset: step * rank, duration: outDurationMs, easing: OUT_EASING } as const
      return [arrival, { target, property, ...leave, from: rest, to: from }]
    }),
  )
}

/** The way out of its own, from where each piece is now. */
export function buildOutTracks(
  { out, outDelayMs = 0 }: Pick<ResolvedTextBuild, 'out' | 'outDelayMs'>,
  count: number,
  options: TrackOptions = {},
  current?: readonly UnitPose[],
): BuildTrack[] {
  if (!out || !(out.durationMs > 0) || count <= 0) return []
  const { characteristics, durationMs } = out
  const step = staggerStep(out, count)
  return unitRanks(characteristics, count).flatMap((rank, target) => {
    const pose = current?.[target]
    const offset = Math.max(0, outDelayMs) + step * rank
    const templates = templatesFor(characteristics, target, (count - 1) / 2, emOf(options))
    const moving = templates.map(({ property, from, durationMs: own }): BuildTrack => {
      const start = pose?.[property] ?? restValues[property]
      const duration = own ?? durationMs
      return { target, property, anchor: 'out', offset, duration, easing: OUT_EASING, from: start, to: from }
    })
    return [...moving, ...holdTracks(target, pose, new Set(templates.map(({ property }) => property)))]
  })
}

/** What the way out leaves alone stays as it is, also when the way in had not ended. */
function holdTracks(target: number, pose: UnitPose | undefined, moving: ReadonlySet<Property>): BuildTrack[] {
  if (!pose) return []
  return (Object.keys(restValues) as Property[])
    .filter((property) => !moving.has(property) && (pose[property] ?? restValues[property]) !== restValues[property])
    .map((property) => {
      const value = pose[property]!
      return { target, property, anchor: 'out', offset: 0, duration: 1, easing: 'linear', from: value, to: value }
    })
}

/** From wherever the pieces are back to where they rest. */
export const buildResumeTracks = (poses: readonly UnitPose[], duration: number): BuildTrack[] =>
  poses
    .flatMap((pose, target) => holdTracks(target, pose, new Set()))
    .map((track) => ({ ...track, anchor: 'in', duration, easing: 'easeOutCubic', to: restValues[track.property] }))

/** All pieces at one moment. A piece waits where its first track begins. */
export function evaluateTracks(tracks: readonly BuildTrack[], count: number, clocks: BuildClocks): UnitPose[] {
  const poses = Array.from({ length: count }, restPose)
  // The way out comes later and has the last word.
  for (const anchor of ['in', 'out'] as const) {
    const elapsed = clocks[anchor]
    if (elapsed === null) continue
    for (const track of tracks) {
      const pose = poses[track.target]
      if (track.anchor !== anchor || !pose) continue
      if (anchor === 'out' && elapsed < track.offset) continue
      const progress = track.duration > 0 ? (elapsed - track.offset) / track.duration : 1
      pose[track.property] = track.from + (track.to - track.from) * easingOf(track.easing)(progress)
    }
  }
  return poses
}

export const tracksEnd = (tracks: readonly BuildTrack[], anchor: BuildTrack['anchor']): number =>
  Math.max(0, ...tracks.filter((track) => track.anchor === anchor).map((track) => track.offset + track.duration))

/** When pieces that a way out leaves visible are to fade, by piece; null when none stays. */
export function closingTimes(tracks: readonly BuildTrack[], count: number): (number | null)[] | null {
  const end = tracksEnd(tracks, 'out')
  const left = evaluateTracks(tracks, count, { in: null, out: end + 1 }).map(({ alpha }) => alpha > 0.001)
  if (!left.includes(true)) return null
  return left.map((isVisible, target) => {
    if (!isVisible) return null
    return (
      tracksEnd(
        tracks.filter((track) => track.target === target),
        'out',
      ) || end
    )
  })
}

const FRAME_MS = 1000 / 60
/** The moments that a camera's open shutter would see, the last of them now. */
export function shutterTimes(nowMs: number, blur: TextBuildCharacteristics['motionBlur']): number[] {
  if (!blur) return []
  const { shutterDeg, samples = 6 } = blur
  const openMs = (shutterDeg / 360) * FRAME_MS
  return Array.from({ length: samples }, (_, index) => nowMs - openMs * (1 - (index + 1) / samples))
}

/** A build's whole course for a number of pieces, as previews and exports show it: in, hold, and out where it has one. */
export function textBuildTiming(build: ResolvedTextBuild, count: number, options: TrackOptions = {}) {
  const isPlayed = isPlayableTextBuild(build)
  const inTracks = isPlayed ? buildInTracks(build.characteristics, build, count, options) : []
  const outTracks = build.out ? buildOutTracks(build, count, options) : inTracks
  const tracks = build.out ? [...inTracks.filter(({ anchor }) => anchor === 'in'), ...outTracks] : inTracks
  const inEndMs = tracksEnd(tracks, 'in')
  const outLengthMs = tracksEnd(tracks, 'out')
  const outStartMs = inEndMs + build.holdMs
  const fallsBack = build.outDurationMs > 0
  return {
    staggerMs: staggerStep(build, count),
    inEndMs,
    outEndMs: outLengthMs,
    loopMs: outStartMs + outLengthMs,
    /** Only a build that falls back by itself leaves before the slide does. */
    posesAt: (timeMs: number): UnitPose[] =>
      tracks.length
        ? evaluateTracks(tracks, count, {
            in: timeMs,
            out: fallsBack && timeMs >= outStartMs ? timeMs - outStartMs : null,
          })
        : [],
    isSettledAt: (timeMs: number): boolean => timeMs >= inEndMs && !(fallsBack && timeMs >= outStartMs),
  }
}
