import { createHash } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { Worker } from 'node:worker_threads'
import { asScript } from '../ownScript.ts'

export interface Sha256Digest {
  /** Lower-case hexadecimal. */
  hex: string
  size: number
}
type Answer = { id: number; digest: Sha256Digest } | { id: number; error: string }

/** Above this, hashing would hold up live frames, which pass through the host's event loop. */
const OWN_THREAD_FROM_BYTES = 1024 * 1024

function hashInThread(load: NodeJS.Require): void {
  const { parentPort } = load('node:worker_threads') as typeof import('node:worker_threads')
  const { createReadStream } = load('node:fs') as typeof import('node:fs')
  const crypto = load('node:crypto') as typeof import('node:crypto')
  const digest = async (path: string) => {
    const hash = crypto.createHash('sha256')
    let size = 0
    for await (const chunk of createReadStream(path, { highWaterMark: 4 * 1024 * 1024 }) as AsyncIterable<Buffer>) {
      hash.update(chunk)
      size += chunk.byteLength
    }
    return { hex: hash.digest('hex'), size }
  }
  parentPort!.on('message', ({ id, path }: { id: number; path: string }) => {
    digest(path).then(
      (answer) => parentPort!.postMessage({ id, digest: answer }),
      (error: unknown) => parentPort!.postMessage({ id, error: String(error) }),
    )
  })
}

interface Hasher {
  worker: Worker
  waiting: Map<number, { resolve(digest: Sha256Digest): void; reject(error: Error): void }>
}
let hasher: Hasher | null = null
let lastId = 0

function startHasher(): Hasher {
  const waiting: Hasher['waiting'] = new Map()
  const worker = new Worker(asScript(hashInThread), { eval: true })
  const own = { worker, waiting }
  const end = (reason: unknown) => {
    if (hasher === own) hasher = null
    for (const caller of waiting.values()) caller.reject(new Error(`Hashing stopped: ${String(reason)}`))
    waiting.clear()
  }
  worker.on('message', (answer: Answer) => {
    const caller = waiting.get(answer.id)
    waiting.delete(answer.id)
    if (!waiting.size) worker.unref()
    if ('digest' in answer) caller?.resolve(answer.digest)
    else caller?.reject(new Error(answer.error))
  })
  worker.on('error', end)
  worker.on('exit', end)
  worker.unref()
  return own
}

/** SHA-256 of a file of any size at flat memory. Rejects when it can't be read. */
export async function sha256File(path: string): Promise<Sha256Digest> {
  if ((await stat(path)).size < OWN_THREAD_FROM_BYTES) {
    const bytes = await readFile(path)
    return { hex: createHash('sha256').update(bytes).digest('hex'), size: bytes.byteLength }
  }
  const { worker, waiting } = (hasher ??= startHasher())
  const id = ++lastId
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject })
    // Held only while it works, so that an idle thread keeps no program alive.
    worker.ref()
    worker.postMessage({ id, path })
  })
}
