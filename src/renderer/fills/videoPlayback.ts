import type { Fill, VideoFill } from '../../fills/fill.ts'
import type { SubScene } from '../engine/SubScene.ts'
import { rendererPorts } from '../ports.ts'

/** An editor's canvas holds its videos until they are played; a passive surface only looks. */
export type VideoSurface = 'program' | 'editor' | 'passive'

const lastTrimBounds = new WeakMap<HTMLVideoElement, string>()

/** Moves to the poster or into the trim, but only when those were changed: else each rebuild would jump. */
function seekToTrim(fillId: string, element: HTMLVideoElement, video: VideoFill, surface: VideoSurface): void {
  const { startTime = 0, endTime, posterTime, manualStart } = video
  const trim = JSON.stringify([startTime, endTime, posterTime, manualStart])
  if (lastTrimBounds.get(element) === trim) return
  lastTrimBounds.set(element, trim)
  const end = endTime ?? (Number.isFinite(element.duration) ? element.duration : Infinity)
  const stands = manualStart || (surface === 'editor' && element.paused)
  if (stands && posterTime !== undefined)
    rendererPorts.video.seek(fillId, Math.min(end, Math.max(startTime, posterTime)))
  else if (element.currentTime < startTime || element.currentTime > end) rendererPorts.video.seek(fillId, startTime)
}

/** Gives the player the fill's settings. What is to start by itself does so when the scene is painted. */
export function configurePlayback(
  fill: Fill,
  element: HTMLVideoElement,
  surface: VideoSurface,
  { media }: Pick<SubScene, 'media'>,
): void {
  if (surface === 'passive') return
  const { video: player } = rendererPorts
  const { id, video = {} } = fill
  const { playbackMode = 'loop', playbackRate = 1, volume = 1, muted = true, startTime, endTime, manualStart } = video
  player.setVolume(id, volume, muted)
  if (playbackRate !== element.defaultPlaybackRate) player.setPlaybackRate(id, playbackRate)
  player.setBounds(id, { startTime, endTime })
  player.setPlaybackMode(id, playbackMode)
  seekToTrim(id, element, video, surface)
  const shouldPlayOnSurface = surface === 'program' && !manualStart
  if (shouldPlayOnSurface) media.waiting.add(id)
}
