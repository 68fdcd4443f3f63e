import type { ComponentType } from 'react'
import { joined } from '../../ui/requests/joined.ts'

const screen = joined<{ RecordingControl: ComponentType | null }>({ RecordingControl: null })

/** The recorder comes with the first recording: the editor starts without it. */
export async function loadRecorder() {
  const [{ RecordingControl }, state] = await Promise.all([
    import('./RecordingControl.tsx'),
    import('./recordingState.ts'),
  ])
  screen.join({ RecordingControl })
  return state
}
export function RecorderScreen() {
  const { RecordingControl } = screen.use()
  return RecordingControl && <RecordingControl />
}
