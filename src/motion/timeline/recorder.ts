import type { ClearCue, PresentationTimeline, TimelineCue } from '../../model/records.ts'
import { orderKeyOf } from './spans.ts'

export interface TimingRecorderState {
  /** The clock at the first thing that was recorded. */
  t0: number | null
  fileId: string | null
  cues: TimelineCue[]
  clearCues: ClearCue[]
}
export const emptyRecorder: TimingRecorderState = { t0: null, fileId: null, cues: [], clearCues: [] }

export interface TimelineNote {
  /** Only the notes of the "operator" are recorded. */
  origin: string
  at: number
  fileId: string | null
  slideId: string
  buildStep?: number
}
type Recorded = TimingRecorderState | 'other-presentation'

function add(
  state: TimingRecorderState,
  { at, fileId }: Pick<TimelineNote, 'at' | 'fileId'>,
  entryAt: (atMs: number) => Partial<TimingRecorderState>,
): Recorded {
  if (state.fileId !== null && fileId !== state.fileId) return 'other-presentation'
  const t0 = state.t0 ?? at
  return { ...state, t0, fileId, ...entryAt(Math.max(0, Math.round(at - t0))) }
}

/** Also for a step of the slide on air. */
export function addRecordedActivation(state: TimingRecorderState, note: TimelineNote, newId: () => string): Recorded {
  const { origin, slideId, buildStep } = note
  if (origin !== 'operator') return state
  const cue = (atMs: number) => ({ id: newId(), atMs, slideId, ...(buildStep !== undefined && { buildStep }) })
  return add(state, note, (atMs) => ({ cues: [...state.cues, cue(atMs)] }))
}

export const addRecordedClear = (
  state: TimingRecorderState,
  note: Pick<TimelineNote, 'at' | 'fileId'> & Pick<ClearCue, 'kind'>,
  newId: () => string,
): Recorded => add(state, note, (atMs) => ({ clearCues: [...state.clearCues, { id: newId(), atMs, kind: note.kind }] }))

export function finishRecordedTimeline(
  { t0, cues, clearCues }: TimingRecorderState,
  now: number,
  order: readonly string[],
  date: Date,
): PresentationTimeline | null {
  if (t0 === null || !(cues.length || clearCues.length)) return null
  return {
    source: 'recorded',
    orderKey: orderKeyOf(order),
    cues,
    ...(clearCues.length > 0 && { clearCues }),
    endMs: Math.max(cues.at(-1)?.atMs ?? 0, clearCues.at(-1)?.atMs ?? 0, Math.round(now - t0)),
    recordedAt: date.toISOString(),
  }
}
