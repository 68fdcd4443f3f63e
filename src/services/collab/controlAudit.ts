import { createSnapshot } from './snapshot.ts'

export interface ControlAuditEvent {
  ts: number
  actor: string
  /** Null when the program acted by itself. */
  actorPeerId: number | null
  event: string
  peerId?: number
  codeId?: string
  count?: number
  result?: string
  command?: string
}
const keptEvents = 500
const trail = createSnapshot<readonly ControlAuditEvent[]>([])

/** Who was given control of the show, and what became of it, for as long as the window lives. */
export const controlAudit = {
  record: (event: Omit<ControlAuditEvent, 'ts'>): void =>
    trail.set([...trail.get(), { ts: Date.now(), ...event }].slice(-keptEvents)),
  getSnapshot: trail.get,
  subscribe: trail.subscribe,
}
