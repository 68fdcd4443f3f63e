import { openArchive, type Archive } from '../../services/projectFolder/packages/archive.ts'
import type { ReplayEvent, SessionRecordingMeta, Timed, TraceEvent } from '../../services/app/SessionRecordingTrace.ts'

type RecordingMeta = Pick<
  SessionRecordingMeta,
  'startedAtIso' | 'startedAtEpochMs' | 'durationMs' | 'videoStartOffsetMs'
>
export interface Recording {
  meta: RecordingMeta
  trace: Timed<TraceEvent>[]
  replayEvents: (ReplayEvent & { timestamp: number })[]
  video: Blob | null
}

/** Recordings made by the host hold one event per line, those made in the page one list. */
async function readEvents<Event>(archive: Archive, name: string): Promise<Event[] | null> {
  const whole = await archive.read(`${name}.json`)
  if (whole) return JSON.parse(new TextDecoder().decode(whole)) as Event[]
  const lines = await archive.read(`${name}.jsonl`)
  if (!lines) return null
  return new TextDecoder()
    .decode(lines)
    .split(/\r?\n/)
    .filter((line) => line.trim())
    .map((line) => JSON.parse(line) as Event)
}

/** Null for a file that is something else. */
export async function readRecording(bytes: Uint8Array): Promise<Recording | null> {
  const archive = await openArchive(bytes)
  const metaBytes = await archive.read('meta.json')
  const trace = metaBytes && (await readEvents<Timed<TraceEvent>>(archive, 'trace'))
  const events = trace && (await readEvents<Timed<ReplayEvent>>(archive, 'rrweb'))
  if (!events) return null
  const meta = JSON.parse(new TextDecoder().decode(metaBytes)) as RecordingMeta
  const video = await archive.read('recording.webm')
  return {
    meta,
    trace,
    replayEvents: events.map(({ t, type, data }) => ({ type, data, timestamp: meta.startedAtEpochMs + t })),
    video: video && new Blob([video as Uint8Array<ArrayBuffer>], { type: 'video/webm' }),
  }
}

const smoothSeconds = 0.25
/** Where the video must jump to show this moment of the replay; null while it is near enough to play on smoothly. */
export function videoJump(replayMs: number, videoStartOffsetMs: number | null, videoSecond: number): number | null {
  if (videoStartOffsetMs === null) return null
  const target = Math.max(0, (replayMs - videoStartOffsetMs) / 1000)
  return Math.abs(videoSecond - target) > smoothSeconds ? target : null
}
