import type { UpdateState } from '../bridge/areas/app.ts'
import { releaseNotesToPlainText, type ReleaseNotes } from './releaseNotes.ts'

export type UpdateEvent =
  | { kind: 'checking' }
  | { kind: 'available'; version: string; notes?: ReleaseNotes }
  | { kind: 'progress'; percent: number }
  | { kind: 'none' }
  | { kind: 'downloaded'; version: string; notes?: ReleaseNotes }
  | { kind: 'error'; message: string }

const withNotes = (notes: string | undefined) => (notes ? { notes } : {})

/** Once an update is ready to install, only a newer one changes that. */
export function nextUpdateState(state: UpdateState, event: UpdateEvent): UpdateState {
  const notes = 'notes' in event ? releaseNotesToPlainText(event.notes) : ''
  if (event.kind === 'downloaded')
    return { status: 'ready', updateVersion: event.version, ...withNotes(notes || state.notes) }
  if (state.status === 'ready' && !(event.kind === 'available' && event.version !== state.updateVersion)) return state
  switch (event.kind) {
    case 'checking':
      return { status: 'checking' }
    case 'available':
      return { status: 'downloading', updateVersion: event.version, ...withNotes(notes) }
    case 'progress': {
      const { updateVersion } = state
      return { status: 'downloading', updateVersion, percent: Math.round(event.percent), ...withNotes(state.notes) }
    }
    case 'none':
      return { status: 'idle' }
    case 'error':
      return { status: 'error', error: event.message }
  }
}
