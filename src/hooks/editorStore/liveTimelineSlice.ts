import type { PresentationTimeline } from '../../model/records.ts'
import type { ResolvedTimeline } from '../../motion/timeline/resolveTimeline.ts'
import type { SliceCreator } from './state.ts'

/** Where timed playback stood at the moment `at`. */
export interface TransportPlace {
  playing: boolean
  playheadMs: number
  at: number
}
export interface TimelineTransport
  extends TransportPlace, Pick<ResolvedTimeline, 'endMs' | 'source' | 'from' | 'notes'> {
  fileId: string
  itemId: string | null
  cueId: string | null
  cuesMs: number[]
  label: string
  message: string | null
}
/** Where a take can be saved. */
export interface TimingTarget {
  fileId: string
  openFileId: string | null
  filePath: string | null
  itemId: string | null
  playlistId: string | null
  arrangement: string | null
  homeHasTiming: boolean
}
export interface TimingRecording {
  phase: 'armed' | 'recording' | 'review'
  startedAt: number | null
  cueCount: number
  timeline: PresentationTimeline | null
  target: TimingTarget | null
}

/** The actions that change it are functions of `src/presenting/timeline`. */
export interface LiveTimelineSlice {
  tlTransport: TimelineTransport | null
  tlRecording: TimingRecording | null
  /** Set while this machine only watches the show of another; a host that can't play timing sends no `transport`. */
  tlMirror: { transport?: TransportPlace | null } | null
}

export const createLiveTimelineSlice: SliceCreator<LiveTimelineSlice> = () => ({
  tlTransport: null,
  tlRecording: null,
  tlMirror: null,
})
