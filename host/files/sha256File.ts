import type { ChildProcess } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { startOwnProcess } from '../ownProcess.ts'

export interface Sha256Digest {
  /** Lower-case hexadecimal. */
  hex: string
  size: number
}
type Answer = { id: number; digest: Sha256Digest } | { id: number; error: string }

/** Above this, hashing would hold up live frames, which pass through the host's event loop. */
const OWN_PROCESS_FROM_BYTES = 1024 * 1024
const IDLE_END_MS = 20_000

interface Hasher {
  child: ChildProcess
  waiting: Map<number, { resolve(digest: Sha256Digest): void; reject(error: Error): void }>
  idle?: ReturnType<typeof setTimeout>
}
let hasher: Hasher | null = null
let lastId = 0

function startHasher(): Hasher {
  const own: Hasher = { child: startOwnProcess('sha256'), waiting: new Map() }
  const end = (reason: unknown) => {
    if (hasher === own) hasher = null
    for (const caller of own.waiting.values()) caller.reject(new Error(`Hashing stopped: ${String(reason)}`))
    own.waiting.clear()
  }
  own.child.on('message', (answer: Answer) => {
    const caller = own.waiting.get(answer.id)
    own.waiting.delete(answer.id)
    if (!own.waiting.size) {
      own.child.channel?.unref()
      own.idle = setTimeout(() => {
        // Forgotten first: a file that comes while it ends would be lost with it.
        if (hasher === own) hasher = null
        own.child.kill()
      }, IDLE_END_MS).unref()
    }
    if ('digest' in answer) caller?.resolve(answer.digest)
    else caller?.reject(new Error(answer.error))
  })
  own.child.on('error', end)
  own.child.on('exit', end)
  return own
}

/** SHA-256 of a file of any size at flat memory. Rejects when it can't be read. */
export async function sha256File(path: string): Promise<Sha256Digest> {
  if ((await stat(path)).size < OWN_PROCESS_FROM_BYTES) {
    const bytes = await readFile(path)
    return { hex: createHash('sha256').update(bytes).digest('hex'), size: bytes.byteLength }
  }
  const { child, waiting, idle } = (hasher ??= startHasher())
  clearTimeout(idle)
  const id = ++lastId
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject })
    // Held only while it works, so that an idle process keeps no program alive.
    child.channel?.ref()
    child.send({ id, path })
  })
}
