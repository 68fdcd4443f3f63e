import { zip, type AsyncZippable } from 'fflate'
import { fromBase64 } from '../../services/projectFolder/storage/dataUrl.ts'
import type { ReplayEvent, SessionRecordingMeta, Timed, TraceEvent } from '../../services/app/SessionRecordingTrace.ts'

export interface RecordingParts {
  meta: SessionRecordingMeta
  trace: readonly Timed<TraceEvent>[]
  replayEvents: readonly Timed<ReplayEvent>[]
  videoBlob: Blob | null
}
/** The replay viewer looks for this name. */
const replayEntry = 'rrweb.json'
const toBytes = (text: string) => new TextEncoder().encode(text)

/** Pictures become files of their own: inside the trace they would make it unreadable. */
function splitSnapshots(trace: RecordingParts['trace']) {
  const pictures: Record<string, Uint8Array> = {}
  const entries = trace.map((entry, index) => {
    if (entry.type !== 'snapshot') return entry
    const name = `snap-${String(index).padStart(5, '0')}.png`
    pictures[`snapshots/${name}`] = fromBase64(String(entry.pngBase64))
    return { t: entry.t, type: entry.type, reason: entry.reason, pngBase64: name }
  })
  return { entries, pictures }
}

async function transcribe(video: Uint8Array): Promise<Record<string, Uint8Array>> {
  const host = globalThis.desktopAPI?.recording
  if (!host?.transcribeWebm) return {}
  try {
    const answer = await host.transcribeWebm(video)
    if (answer.ok) return { 'transcript.txt': toBytes(answer.txt), 'transcript.srt': toBytes(answer.srt) }
    console.info('[recording] transcript skipped:', answer.reason)
  } catch (error) {
    console.warn('[recording] transcription failed (non-fatal):', error)
  }
  return {}
}

const readme = ({ meta, trace, replayEvents, videoBlob }: RecordingParts, snapshots: number) =>
  [
    'Hesk Editor session recording.',
    `Started: ${meta.startedAtIso}`,
    `Duration: ${(meta.durationMs / 1000).toFixed(1)}s`,
    `Custom events: ${trace.length}`,
    `Page changes: ${replayEvents.length}`,
    `Snapshots: ${snapshots}`,
    videoBlob ? `Video offset (ms from t=0): ${meta.videoStartOffsetMs ?? 0}` : 'No video.',
    '',
    'Replay locally: drop the zip into the in-app /recording-replay viewer.',
  ].join('\n')

const pack = (files: AsyncZippable) =>
  new Promise<Uint8Array<ArrayBuffer>>((resolve, reject) =>
    zip(files, (error, bytes) => (error ? reject(error) : resolve(bytes as Uint8Array<ArrayBuffer>))),
  )

export async function buildRecordingZip(parts: RecordingParts) {
  const { meta, trace, replayEvents, videoBlob } = parts
  const { entries, pictures } = splitSnapshots(trace)
  const video = videoBlob && new Uint8Array(await videoBlob.arrayBuffer())
  const bytes = await pack({
    'meta.json': toBytes(JSON.stringify(meta, null, 2)),
    'trace.json': toBytes(JSON.stringify(entries)),
    [replayEntry]: toBytes(JSON.stringify(replayEvents)),
    ...pictures,
    ...(video && { 'recording.webm': [video, { level: 0 }], ...(await transcribe(video)) }),
    'README.txt': toBytes(readme(parts, Object.keys(pictures).length)),
  })
  return {
    blob: new Blob([bytes], { type: 'application/zip' }),
    filename: `hesk-recording-${meta.startedAtIso.replace(/[:.]/g, '-')}.zip`,
    meta,
    traceEventCount: trace.length,
    replayEventCount: replayEvents.length,
  }
}
