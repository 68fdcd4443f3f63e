import { zoomRange } from '../../motion/timeline/editing.ts'
import type { SliceCreator } from './state.ts'

export type TimelineTool = 'select' | 'blade' | 'hand' | 'zoom'
/** The video editor's tools and playhead. What changes them loads with its screen. */
export interface TimelineSlice {
  tlTool: TimelineTool
  tlSnapping: boolean
  tlFollowPlayhead: boolean
  tlInOut: { inMs: number; outMs: number } | null
  /** Pixels for a second. */
  tlZoom: number
  /** A cut has the index of the clip before it. */
  tlSelection: { kind: 'clip' | 'cut'; index: number } | null
  /** The lengths of clips' files, as far as they were read. */
  tlFileSeconds: Readonly<Record<string, number>>
  edPlayheadMs: number
  /** When the playhead stood there: views count on from it while it plays. */
  edPlayheadAt: number
  edPlaying: boolean
  edRate: number
  edLoop: boolean
}

export const createTimelineEditSlice: SliceCreator<TimelineSlice> = () => ({
  tlTool: 'select',
  tlSnapping: true,
  tlFollowPlayhead: true,
  tlInOut: null,
  tlZoom: zoomRange.usual,
  tlSelection: null,
  tlFileSeconds: {},
  edPlayheadMs: 0,
  edPlayheadAt: 0,
  edPlaying: false,
  edRate: 1,
  edLoop: false,
})
