import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'

export interface TraceEvent {
  type?: unknown
  [field: string]: unknown
}

/** Lines that hold something. Node's own reader would also split at separators that stand inside a text. */
export async function* readTraceLines(path: string): AsyncGenerator<string> {
  let begun: string[] = []
  const finish = (end: string) => {
    const line = (begun.join('') + end).replace(/\r$/, '')
    begun = []
    return line
  }
  for await (const piece of createReadStream(path, 'utf8') as AsyncIterable<string>) {
    const parts = piece.split('\n')
    const rest = parts.pop()!
    for (const line of parts.map(finish)) if (line.trim()) yield line
    begun.push(rest)
  }
  const last = finish('')
  if (last.trim()) yield last
}

export function parseTraceEvent(line: string): TraceEvent | null {
  try {
    const event: unknown = JSON.parse(line)
    return typeof event === 'object' && event !== null ? (event as TraceEvent) : null
  } catch {
    return null
  }
}

export const looksLikeBase64 = (text: unknown): text is string =>
  typeof text === 'string' && text.length > 0 && text.length % 4 === 0 && /^[A-Za-z\d+/]+={0,2}$/.test(text)

/** Moves the trace's pictures into files of their own, and names these in their place. */
export async function extractSpoolSnapshots(dir: string): Promise<void> {
  const trace = join(dir, 'trace.jsonl')
  const [rewritten, snapshots] = [`${trace}.tmp`, join(dir, 'snapshots')]
  if (!existsSync(trace)) return
  let count = 0
  const rewrite = async function* () {
    for await (const line of readTraceLines(trace)) {
      const name = `snap-${String(count).padStart(5, '0')}.png`
      count += 1
      const event = parseTraceEvent(line)
      if (event?.type === 'snapshot' && looksLikeBase64(event.pngBase64)) {
        await mkdir(snapshots, { recursive: true })
        await writeFile(join(snapshots, name), Buffer.from(event.pngBase64, 'base64'))
        yield `${JSON.stringify({ ...event, pngBase64: name })}\n`
      } else yield `${line}\n`
    }
  }
  try {
    await pipeline(rewrite, createWriteStream(rewritten))
    await (count ? rename(rewritten, trace) : rm(rewritten))
  } catch (error) {
    await rm(rewritten, { force: true })
    await rm(snapshots, { recursive: true, force: true })
    throw error
  }
}
