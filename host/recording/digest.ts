import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { arch, cpus, totalmem } from 'node:os'
import { join } from 'node:path'
import { parseTraceEvent, readTraceLines, type TraceEvent } from './traceLines.ts'

const kept = { actions: 40, errors: 10, errorCharacters: 300, transcriptCharacters: 200_000, snapshots: 6 }

export interface RecordingSummary {
  filename: string
  sizeBytes: number
  durationMs: number
  transcript?: string
  consoleErrors?: { message: string; count: number }[]
  actions?: string[]
  markerCount: number
  markerSnapshots?: string[]
  willUpload: true
}
export interface RecordingDigest {
  recording: RecordingSummary
  machineClass: string
}

export const describeMachineClass = (): string =>
  `${arch()} · ${cpus().length} cores · ${Math.round(totalmem() / 1024 ** 3)} GB`

function errorMessageOf({ type, message, level, args }: TraceEvent): string {
  if (type === 'error') return typeof message === 'string' ? message : ''
  if (type !== 'console' || level !== 'error' || !Array.isArray(args)) return ''
  return args.map((value) => (typeof value === 'string' ? value : JSON.stringify(value))).join(' ')
}

function describeAction({ name, t }: TraceEvent): string {
  const time = typeof t === 'number' ? `${(t / 1000).toFixed(1)}s` : '?'
  return `\`${time}\` ${name as string}`
}

export async function summarizeTrace(path: string) {
  const actions: string[] = []
  const errors = new Map<string, number>()
  let markerCount = 0
  for await (const line of readTraceLines(path)) {
    const event = parseTraceEvent(line)
    if (!event) continue
    if (event.type === 'snapshot' && event.reason === 'marker') markerCount += 1
    else if (event.type === 'action' && typeof event.name === 'string') {
      actions.push(describeAction(event))
      if (actions.length > kept.actions) actions.shift()
    } else {
      const message = errorMessageOf(event).slice(0, kept.errorCharacters)
      if (message) errors.set(message, (errors.get(message) ?? 0) + 1)
    }
  }
  const counted = Array.from(errors, ([message, count]) => ({ message, count }))
  const consoleErrors = counted.toSorted((a, b) => b.count - a.count).slice(0, kept.errors)
  return { actions, consoleErrors, markerCount }
}

/** Pictures for the report itself, which must stay small. */
async function readSnapshots(folder: string): Promise<string[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.png')).toSorted()
  if (!names.length) return []
  const { default: sharp } = await import('sharp')
  const reduce = (name: string) =>
    sharp(join(folder, name)).resize({ width: 800, withoutEnlargement: true }).png().toBuffer()
  const pictures = await Promise.all(names.slice(0, kept.snapshots).map(reduce))
  return pictures.map((picture) => picture.toString('base64'))
}

/** What a bug report tells about its recording without anybody opening the archive. */
export async function buildRecordingDigest(dir: string, filename: string, metaJson: string): Promise<RecordingDigest> {
  const { durationMs } = JSON.parse(metaJson) as { durationMs?: unknown }
  const trace = join(dir, 'trace.jsonl')
  const none = { actions: [], consoleErrors: [], markerCount: 0 }
  const { actions, consoleErrors, markerCount } = existsSync(trace) ? await summarizeTrace(trace) : none
  const spoken = await readFile(join(dir, 'transcript.txt'), 'utf8').catch(() => '')
  const transcript = spoken.trim().slice(0, kept.transcriptCharacters)
  const markerSnapshots = await readSnapshots(join(dir, 'snapshots'))
  const recording: RecordingSummary = {
    filename,
    sizeBytes: 0,
    durationMs: typeof durationMs === 'number' ? durationMs : 0,
    ...(transcript && { transcript }),
    ...(consoleErrors.length && { consoleErrors }),
    ...(actions.length && { actions }),
    markerCount,
    ...(markerSnapshots.length && { markerSnapshots }),
    willUpload: true,
  }
  return { recording, machineClass: describeMachineClass() }
}
