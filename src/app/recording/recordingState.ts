import { create } from 'zustand'
import { formatElapsed } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { explainScreenRefusal } from '../../ui/notices/screenRefusal.ts'
import { sessionRecorder, type RecorderStatus, type RecordingResult } from './SessionRecorder.ts'

export interface StartProblem {
  kind: 'stale' | 'denied' | 'failed'
  title: string
  body: string
}
interface RecordingState {
  status: RecorderStatus
  elapsedMs: number
  videoLost: boolean
  problem: StartProblem | null
  result: RecordingResult | null
}
/** What the recording control shows. */
export const useRecording = create<RecordingState>()(() => ({
  status: 'idle',
  elapsedMs: 0,
  videoLost: false,
  problem: null,
  result: null,
}))

function explainStart(error: unknown): StartProblem {
  const message = error instanceof Error ? error.message : String(error)
  const failed = { kind: 'failed', title: 'The recording could not start', body: message || 'Unknown error' } as const
  return explainScreenRefusal(message) ?? failed
}

export async function toggleRecording(): Promise<void> {
  const status = sessionRecorder.getStatus()
  if (status === 'idle') {
    try {
      await sessionRecorder.start({ withVideo: true })
      useRecording.setState({ problem: null })
    } catch (error) {
      console.error('[recording] start failed', error)
      useRecording.setState({ problem: explainStart(error) })
    }
  } else if (status === 'recording') {
    const result = await sessionRecorder.stop()
    if (result) useRecording.setState({ result })
    else toastService.error('Recording could not be saved — see the console for details.')
  }
}

export async function setRecordingMarker(): Promise<void> {
  const marker = await sessionRecorder.captureMarker()
  if (marker) toastService.info(`Marker ${marker.index} at ${formatElapsed(marker.elapsedMs)}`, 2500)
}

/** For as long as the editor is open; the host tells every window's menu. */
export const followRecorder = (): (() => void) =>
  sessionRecorder.subscribe({
    onStatus(status) {
      useRecording.setState({ status, ...(status === 'starting' && { videoLost: false, elapsedMs: 0 }) })
      if (status === 'recording' || status === 'idle') globalThis.desktopAPI?.recording.notifyState(status)
    },
    onTick: (elapsedMs) => useRecording.setState({ elapsedMs }),
    onVideoLost: () => useRecording.setState({ videoLost: true }),
  })
