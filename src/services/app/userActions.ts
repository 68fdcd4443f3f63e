import type { SessionRecordingTrace } from './SessionRecordingTrace.ts'

const keptActions = 20
let actions: string[] = []
let recorder: SessionRecordingTrace | null = null

/** The recording that user actions are also written into. */
export const setActiveSessionRecorder = (trace: SessionRecordingTrace | null): void => void (recorder = trace)
export const getActiveSessionRecorder = (): SessionRecordingTrace | null => recorder

/** Arguments may hold the user's words: they go into a recording, which the user starts, and nowhere else. */
export function recordUserAction(name: string, args?: unknown): void {
  actions = [...actions, name].slice(-keptActions)
  recorder?.push({ type: 'action', name, args })
}
export const getRecentUserActions = (): string[] => [...actions]
