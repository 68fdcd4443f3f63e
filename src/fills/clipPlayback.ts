import type { VideoFill } from './fill.ts'

export type ClipPlaybackMode = NonNullable<VideoFill['playbackMode']>
export interface ClipFacts {
  hasAudio?: boolean
  durationSec?: number
}
type Chosen = { playbackMode?: string; playbackModeSource?: string } | undefined
type Placement = { tier?: string } | undefined

export const playbackModeNames: Record<ClipPlaybackMode, string> = {
  loop: 'Loop',
  once: 'Once',
  bounce: 'Bounce',
  'freeze-last': 'Freeze Last',
}
const doings: Record<ClipPlaybackMode, string> = {
  loop: 'Loops',
  once: 'Plays once',
  bounce: 'Plays back and forth',
  'freeze-last': 'Holds its last frame',
}

/** A clip that is heard is there to be watched; a silent one is a moving picture. */
export const isSlideOwnVideo = (facts: ClipFacts | undefined): boolean => facts?.hasAudio === true

export function resolveClipPlaybackMode(video: Chosen, placement?: Placement, facts?: ClipFacts): ClipPlaybackMode {
  const stored = video?.playbackMode
  if (stored && Object.hasOwn(playbackModeNames, stored)) return stored as ClipPlaybackMode
  return placement?.tier !== 'background' && isSlideOwnVideo(facts) ? 'once' : 'loop'
}

/** Phones get a still picture of a clip unless somebody asked for more: hundreds of them share one network. */
export const showsVideoOnPhones = (video: VideoFill | undefined): boolean => video?.showOnPhones === true

/** Why a clip plays as it does, in one line. */
export function describeClipPlaybackReason(video: Chosen, placement?: Placement, facts?: ClipFacts): string {
  const mode = resolveClipPlaybackMode(video, placement, facts)
  if (video?.playbackMode && video.playbackModeSource === 'user') return `You chose ${playbackModeNames[mode]}`
  if (placement?.tier === 'background') return `${doings[mode]} — it's the slide's background`
  if (isSlideOwnVideo(facts)) return `${doings[mode]} — it's the slide's own video`
  return `${doings[mode]} — ${facts ? 'short silent motion clip' : 'nothing else says otherwise'}`
}
