import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { TimelineNote } from '../../motion/timeline/recorder.ts'
import { consolePorts } from '../console/ports.ts'
import { followActivation, followBuildStep, tlNoteClear } from './livePlayback.ts'
import { recordActivation, tlNoteClearCommand } from './recording.ts'

const noting = (follow: (note: TimelineNote) => void) => (note: TimelineNote) => {
  if (useEditorStore.getState().tlMirror) return
  recordActivation(note)
  follow(note)
}

const tlNoteActivation = noting(followActivation)
const tlNoteBuildStep = noting(followBuildStep)

/** From now on recording and timed playback hear what the operator does. */
export function joinTimeline(): void {
  consolePorts.timeline = {
    noteActivation: tlNoteActivation,
    noteBuildStep: tlNoteBuildStep,
    noteClear: tlNoteClear,
    noteClearCommand: tlNoteClearCommand,
    isPlaying: () => useEditorStore.getState().tlTransport?.playing ?? false,
  }
}
