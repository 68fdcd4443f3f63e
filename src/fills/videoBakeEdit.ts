import type { VideoFill } from './fill.ts'

/** What a slide does to a clip while it plays, and what a plain file has to have burnt in. */
export type ClipEdit = Pick<
  VideoFill,
  'startTime' | 'endTime' | 'playbackRate' | 'fadeIn' | 'fadeOut' | 'playbackMode'
> & { flipX?: boolean; flipY?: boolean }

/** Anything smaller comes from rounding. */
const TV_BAKE_TRIM_EPSILON_SEC = 0.02
const TV_BAKE_RATE_EPSILON = 0.001
const shortestFadeSec = 0.02

const above = (value: unknown, limit: number): number => (typeof value === 'number' && value > limit ? value : 0)
/** A loop has no beginning and no end to fade at. */
const fadeSeconds = ({ playbackMode }: ClipEdit, seconds: unknown) =>
  playbackMode === 'loop' || playbackMode === 'bounce' ? 0 : above(seconds, shortestFadeSec)

export const tvBakeStartSeconds = (edit: ClipEdit): number => above(edit.startTime, TV_BAKE_TRIM_EPSILON_SEC)
export const tvBakeIsSped = (edit: ClipEdit): boolean =>
  Math.abs((above(edit.playbackRate, 0) || 1) - 1) > TV_BAKE_RATE_EPSILON
export const tvBakeRate = (edit: ClipEdit): number => (tvBakeIsSped(edit) ? edit.playbackRate! : 1)
export const tvBakeIsTrimmed = (edit: ClipEdit): boolean =>
  tvBakeStartSeconds(edit) > 0 || typeof edit.endTime === 'number'
export const tvBakeIsFlipped = (edit: ClipEdit): boolean => edit.flipX === true || edit.flipY === true
export const tvBakeFadeIn = (edit: ClipEdit): number => fadeSeconds(edit, edit.fadeIn)
export const tvBakeFadeOut = (edit: ClipEdit): number => fadeSeconds(edit, edit.fadeOut)
export const tvBakeIsFaded = (edit: ClipEdit): boolean => tvBakeFadeIn(edit) > 0 || tvBakeFadeOut(edit) > 0
export const needsTvBake = (edit: ClipEdit): boolean =>
  tvBakeIsTrimmed(edit) || tvBakeIsSped(edit) || tvBakeIsFlipped(edit) || tvBakeIsFaded(edit)

/** Equal for edits that give the same film. */
export const normalizeClipEdit = (edit: ClipEdit) => ({
  startTime: tvBakeStartSeconds(edit),
  endTime: typeof edit.endTime === 'number' ? edit.endTime : null,
  playbackRate: tvBakeRate(edit),
  flipX: edit.flipX === true,
  flipY: edit.flipY === true,
  fadeIn: tvBakeFadeIn(edit),
  fadeOut: tvBakeFadeOut(edit),
})
/** Safe in a file's name. */
export const tvBakeEditSignature = (edit: ClipEdit): string =>
  Object.values(normalizeClipEdit(edit))
    .map((value) => (value === null ? 'end' : String(Number(value)).replace(/\W/g, '_')))
    .join('-')
