import { findArrangement } from '../../content/songs/arrangements.ts'
import type { TimingTarget } from '../../hooks/editorStore/liveTimelineSlice.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { generateUuid } from '../../model/ids.ts'
import type { ClearCue, HeskFile } from '../../model/records.ts'
import {
  addRecordedActivation,
  addRecordedClear,
  emptyRecorder,
  finishRecordedTimeline,
  type TimelineNote,
  type TimingRecorderState,
} from '../../motion/timeline/recorder.ts'
import { slideOrderOf } from '../../motion/timeline/resolveTimeline.ts'
import { itemOfFile, resolveLiveTimelineContext } from './liveContext.ts'
import { tlStop } from './livePlayback.ts'

const { getState, setState } = useEditorStore

let recorder: TimingRecorderState | null = null
/** As it was at the first cue: the operator may have gone on to the next item when the take ends. */
let recordedFile: HeskFile | null = null

const consoleCopyOf = (fileId: string | null): HeskFile | undefined =>
  [getState().ovcActivePresentationFile, getState().ovcLiveSlide?.file].find((file) => file?.id === fileId) ?? undefined
const recordedCopyOf = (fileId: string): HeskFile | undefined =>
  consoleCopyOf(fileId) ?? (recordedFile?.id === fileId ? recordedFile : undefined)

function targetOf(file: HeskFile, itemId: string | null): TimingTarget {
  const state = getState()
  const isLoaded = state.ovcActivePresentationFile?.id === file.id
  const item = itemOfFile(state, itemId, file.id)
  const arrangement = findArrangement(file.arrangements, item?.ref.arrangement)
  return {
    fileId: file.id,
    openFileId: isLoaded ? state.ovcActivePresentationFileId : null,
    filePath: isLoaded ? state.ovcActivePresentationFilePath : null,
    itemId: item?.id ?? null,
    playlistId: item && runningPlaylist(state)!.id,
    arrangement: arrangement?.name.trim() ?? null,
    homeHasTiming: Boolean((arrangement ?? file).timeline),
  }
}

export function tlArmRecording(): void {
  const { tlMirror, tlTransport } = getState()
  if (tlMirror || tlTransport?.playing) return
  if (tlTransport) tlStop()
  recorder = emptyRecorder
  setState({ tlRecording: { phase: 'armed', startedAt: null, cueCount: 0, timeline: null, target: null } })
}

export function tlDiscardRecording(): void {
  recorder = recordedFile = null
  setState({ tlRecording: null })
}

export function tlStopRecording(): void {
  const { tlRecording: recording } = getState()
  if (!recorder || !recording?.target) return tlDiscardRecording()
  const { fileId, arrangement } = recording.target
  const file = recordedCopyOf(fileId)
  const timeline = finishRecordedTimeline(recorder, Date.now(), file ? slideOrderOf(file, arrangement) : [], new Date())
  recorder = null
  setState({ tlRecording: timeline && { ...recording, phase: 'review', timeline } })
}

/** A slide of another presentation ends the take. */
function record(next: TimingRecorderState | 'other-presentation', itemId: string | null): void {
  if (next === 'other-presentation') return tlStopRecording()
  const known = getState().tlRecording?.target
  const file = known ? recordedFile : consoleCopyOf(next.fileId)
  if (next === recorder || !file) return
  ;[recorder, recordedFile] = [next, file]
  const cueCount = next.cues.length + next.clearCues.length
  const target = known ?? targetOf(file, itemId)
  setState({ tlRecording: { phase: 'recording', startedAt: next.t0, cueCount, timeline: null, target } })
}

export function recordActivation(note: TimelineNote & { itemId?: string | null }): void {
  if (recorder) record(addRecordedActivation(recorder, note, generateUuid), note.itemId ?? getState().ovcActiveItemId)
}

export function tlNoteClearCommand(kind: ClearCue['kind']): void {
  if (!recorder || getState().tlMirror) return
  const { fileId, itemId } = resolveLiveTimelineContext(getState())
  // With nothing on air the console may show any presentation: the clear still belongs to the take.
  const note = { at: Date.now(), fileId: recorder.fileId ?? fileId, kind }
  record(addRecordedClear(recorder, note, generateUuid), itemId)
}
