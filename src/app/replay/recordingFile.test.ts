import { zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { buildRecordingZip } from '../observability/recordingZip.ts'
import { SessionRecordingTrace } from '../../services/app/SessionRecordingTrace.ts'
import { readRecording, videoJump } from './recordingFile.ts'

const toBytes = (value: string) => new TextEncoder().encode(value)

it('reads recordings of the page and of the host alike, and nothing else', async () => {
  const session = new SessionRecordingTrace()
  session.start()
  session.push({ type: 'action', name: 'a' })
  session.pushReplayEvent({ type: 4, data: { href: 'x' }, timestamp: Date.now() + 10 })
  const [trace, replayEvents] = [session.getTrace(), session.getReplayEvents()]
  const meta = session.finalize({ app: 'Hesk Editor' })
  const { blob } = await buildRecordingZip({ meta, trace, replayEvents, videoBlob: null })
  const lines = (events: object[]) => toBytes(`${events.map((event) => JSON.stringify(event)).join('\n')}\n\n`)
  const files = { 'meta.json': toBytes(JSON.stringify(meta)), 'trace.jsonl': lines(trace) }

  const ofPage = await readRecording(new Uint8Array(await blob.arrayBuffer()))
  expect(await readRecording(zipSync({ ...files, 'rrweb.jsonl': lines(replayEvents) }))).toEqual(ofPage)
  const [event] = ofPage!.replayEvents
  expect(event).toMatchObject({ type: 4, timestamp: meta.startedAtEpochMs + replayEvents[0]!.t })
  expect(await readRecording(zipSync(files))).toBeNull()
})

it.each([
  { replayMs: 10_000, offset: 500, at: 9.3, jump: null },
  { replayMs: 10_000, offset: 500, at: 0, jump: 9.5 },
  { replayMs: 100, offset: 500, at: 3, jump: 0 },
  { replayMs: 10_000, offset: null, at: 0, jump: null },
])('at $replayMs ms of the replay a video at $at s jumps to $jump', ({ replayMs, offset, at, jump }) => {
  expect(videoJump(replayMs, offset, at)).toBe(jump)
})
