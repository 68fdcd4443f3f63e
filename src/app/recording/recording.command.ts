import { command } from '../../ui/commands/command.ts'
import { openBugReport } from '../../ui/errors/reportRequest.ts'
import { loadRecorder } from './recorderScreen.tsx'

export default [
  command({ id: 'report-bug', run: () => openBugReport() }),
  command({ id: 'recording-toggle', whileTyping: true, run: async () => (await loadRecorder()).toggleRecording() }),
  command({ id: 'recording-marker', whileTyping: true, run: async () => (await loadRecorder()).setRecordingMarker() }),
]
