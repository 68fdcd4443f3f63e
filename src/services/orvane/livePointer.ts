import { isRecord } from '../../model/equality.ts'
import type { OpenForm } from './client/index.ts'

/** Names the session that this computer runs, so that a restart takes it up again. */
export interface LiveSessionPointer {
  version: 1
  sessionId: string
  shortCode: string
  baseUrl: string
  workspaceRoot: string
  playlistId?: string | undefined
  startedAt: number
  /** "ending": the service never confirmed the end. */
  state: 'broadcasting' | 'paused' | 'held' | 'ending'
  /** Of its chat and its end card, as the store has them. */
  settings?: object
  /** Those on the phones, by their ids. */
  openForms?: Record<string, OpenForm>
}

/** A file of the host's: what a page keeps in its own storage is written seconds later, and a crash loses it. */
const pathOfPointer = async () => `${await globalThis.desktopAPI!.getUserDataPath()}/live-session.json`

export async function readLiveSessionPointer(): Promise<LiveSessionPointer | null> {
  try {
    const { fs } = globalThis.desktopAPI!
    const path = await pathOfPointer()
    const stored: unknown = (await fs.exists(path)) && JSON.parse(new TextDecoder().decode((await fs.readFile(path))!))
    return isRecord(stored) && typeof stored['sessionId'] === 'string'
      ? (stored as unknown as LiveSessionPointer)
      : null
  } catch {
    return null
  }
}

let writes = Promise.resolve()
/** Null removes it. In the order asked for; never fails. */
export function writeLiveSessionPointer(pointer: LiveSessionPointer | null): Promise<void> {
  const write = async () => {
    const fs = globalThis.desktopAPI?.fs
    if (!fs) return
    const path = await pathOfPointer()
    if (pointer) await fs.writeFile(path, new TextEncoder().encode(JSON.stringify(pointer)))
    else if (await fs.exists(path)) await fs.deleteFile(path)
  }
  return (writes = writes
    .then(write)
    .catch((error: unknown) => console.warn('[ov] could not persist the live session pointer (#838)', error)))
}
