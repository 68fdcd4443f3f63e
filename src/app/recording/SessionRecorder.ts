import { toastService } from '../../services/app/toastService.ts'
import { cacheHomeFolder, getDisplayWorkspaceRoot, getMachineHostname } from '../observability/recordingPlace.ts'
import { buildRecordingZip } from '../observability/recordingZip.ts'
import { SessionRecordingTrace, type SessionRecordingMeta } from '../../services/app/SessionRecordingTrace.ts'
import { setActiveSessionRecorder } from '../../services/app/userActions.ts'
import { attachEventSources } from './eventSources.ts'
import { createJsonlBatcher, type JsonlBatcher } from './jsonlBatcher.ts'
import { DisplayVideoCapture, WindowVideoCapture, type VideoCapture } from './videoCapture.ts'
import { getRecordingsFolder } from './recordingsFolder.ts'
import { getLaunchConnectRecords } from '../../services/proPresenter/network/discovery.ts'

export type RecorderStatus = 'idle' | 'starting' | 'recording' | 'stopping'
export interface RecorderListener {
  onStatus?(status: RecorderStatus): void
  onTick?(elapsedMs: number): void
  onVideoLost?(reason: string): void
}
interface Counts {
  meta: SessionRecordingMeta
  filename: string
  traceEventCount: number
  replayEventCount: number
}
export type RecordingResult = Counts &
  (
    | {
        kind: 'file'
        zipPath: string
        sizeBytes: number
        savedDir: string | null
        usedFallback: boolean
        digest: { recording?: object | null; machineClass?: string | null } | null
      }
    | { kind: 'blob'; blob: Blob }
  )

interface Spool {
  dir: string
  trace: JsonlBatcher
  replay: JsonlBatcher
}
const tickMs = 250
const buildId = (import.meta.env?.VITE_BUILD_ID as string | undefined) ?? 'unknown'
const host = () => globalThis.desktopAPI?.recording

async function openSpool(trace: SessionRecordingTrace): Promise<Spool | null> {
  const recording = host()
  if (!recording) return null
  try {
    const dir = await recording.spoolBegin()
    const into = (file: string) => createJsonlBatcher((text) => recording.spoolAppendText(dir, file, text))
    const spool = { dir, trace: into('trace.jsonl'), replay: into('rrweb.jsonl') }
    trace.attachSink({ trace: spool.trace.push, replay: spool.replay.push })
    return spool
  } catch (error) {
    console.warn('[recording] spool unavailable, falling back to in-memory buffering', error)
    toastService.warning('Recording could not write to disk — buffering in memory, keep it short')
    return null
  }
}

const readme = ({ meta, traceEventCount, replayEventCount }: Counts) =>
  [
    'Hesk Editor session recording.',
    `Started: ${meta.startedAtIso}`,
    `Duration: ${(meta.durationMs / 1000).toFixed(1)}s`,
    `Custom events: ${traceEventCount}`,
    `rrweb events: ${replayEventCount}`,
    meta.videoStartOffsetMs === null ? 'No video.' : `Video offset (ms from t=0): ${meta.videoStartOffsetMs}`,
    '',
    'Events are JSONL (one JSON value per line): rrweb.jsonl, trace.jsonl.',
    'Replay locally: drop the zip into the in-app /recording-replay viewer.',
  ].join('\n')

function tellWhereItIs(zipPath: string, savedDir: string | null, usedFallback: boolean): void {
  const folder = savedDir ?? zipPath.replace(/[\\/][^\\/]*$/, '')
  const action = {
    label: 'Reveal in Finder',
    onClick: () => void globalThis.desktopAPI?.showItemInFolder(zipPath),
  }
  if (usedFallback)
    toastService.warningWithAction(`Recording folder wasn't writable — saved to ${folder} instead`, action)
  else toastService.successWithAction(`Recording saved to ${folder}`, action)
}

/** Records what happens in this window while somebody shows a problem. */
export class SessionRecorder {
  private status: RecorderStatus = 'idle'
  private readonly listeners = new Set<RecorderListener>()
  private trace: SessionRecordingTrace | null = null
  private spool: Spool | null = null
  private video: VideoCapture | null = null
  private detachers: (() => void)[] = []
  private ticking: ReturnType<typeof setInterval> | undefined
  private startedAt = 0
  private markers = 0

  subscribe(listener: RecorderListener): () => void {
    this.listeners.add(listener)
    listener.onStatus?.(this.status)
    return () => void this.listeners.delete(listener)
  }
  getStatus = (): RecorderStatus => this.status

  private tell(call: (listener: RecorderListener) => void): void {
    Array.from(this.listeners).forEach(call)
  }
  private setStatus(status: RecorderStatus): void {
    this.status = status
    this.tell((listener) => listener.onStatus?.(status))
  }

  async start({ withVideo }: { withVideo: boolean }): Promise<void> {
    if (this.status !== 'idle') return
    this.setStatus('starting')
    const trace = new SessionRecordingTrace()
    trace.start()
    this.trace = trace
    this.spool = await openSpool(trace)
    await cacheHomeFolder()
    setActiveSessionRecorder(trace)
    this.startedAt = performance.now()
    this.markers = 0
    if (withVideo) await this.startVideo(trace)
    this.detachers = await attachEventSources(trace)
    trace.push({ type: 'console', level: 'info', args: [`[build] ${buildId}`] })
    for (const args of getLaunchConnectRecords()) trace.push({ type: 'action', name: 'pp:launch-connect', args })
    this.setStatus('recording')
    this.ticking = setInterval(
      () => this.tell((listener) => listener.onTick?.(performance.now() - this.startedAt)),
      tickMs,
    )
  }

  private async startVideo(trace: SessionRecordingTrace): Promise<void> {
    const recording = host()
    const video = recording ? new WindowVideoCapture() : new DisplayVideoCapture()
    const { spool } = this
    if (spool && video instanceof WindowVideoCapture)
      video.spoolTo((bytes) => recording!.spoolAppendBytes(spool.dir, 'recording.webm', bytes))
    video.onFirstFrame(() => trace.markVideoStart())
    video.onVideoLost((reason) => {
      trace.markVideoLost(reason)
      trace.push({ type: 'console', level: 'error', args: [`[recording] video capture lost: ${reason}`] })
      this.tell((listener) => listener.onVideoLost?.(reason))
    })
    globalThis.desktopAPI?.guests.setCaptureHold(true)
    try {
      trace.setVideoMimeType((await video.start()).mimeType)
      this.video = video
    } catch (error) {
      await this.giveUp()
      throw error
    }
  }

  private async giveUp(): Promise<void> {
    setActiveSessionRecorder(null)
    this.trace = null
    globalThis.desktopAPI?.guests.setCaptureHold(false)
    await this.discardSpool()
    this.setStatus('idle')
  }
  private async discardSpool(): Promise<void> {
    const { spool } = this
    this.spool = null
    if (spool)
      await host()
        ?.spoolDiscard({ dir: spool.dir })
        .catch(() => {})
  }

  /** A picture of the window, to find the moment again. */
  async captureMarker(): Promise<{ index: number; elapsedMs: number } | null> {
    if (this.status !== 'recording') return null
    const recording = host()
    if (!recording) {
      console.info('[recording] marker skipped — window capture unavailable here')
      return null
    }
    // The browser gives no other picture of a window while it films it.
    const taken = this.video ? this.video.takePicture() : recording.capturePage()
    const picture = await taken.catch((error: unknown) => {
      console.warn('[recording] marker capture failed', error)
      return null
    })
    if (!picture) return null
    this.markers++
    this.trace?.push({ type: 'snapshot', reason: 'marker', pngBase64: picture })
    return { index: this.markers, elapsedMs: performance.now() - this.startedAt }
  }

  private async stopVideo(): Promise<Blob | null> {
    const { video } = this
    this.video = null
    const blob = await video?.stop().catch((error: unknown) => {
      console.warn('[recording] video stop failed', error)
      return null
    })
    if (video) globalThis.desktopAPI?.guests.setCaptureHold(false)
    return blob ?? null
  }

  async stop(): Promise<RecordingResult | null> {
    const { trace } = this
    if (this.status !== 'recording' || !trace) return null
    this.setStatus('stopping')
    clearInterval(this.ticking)
    for (const detach of this.detachers.splice(0)) {
      try {
        detach()
      } catch (error) {
        console.warn('[recording] detacher failed', error)
      }
    }
    const videoBlob = await this.stopVideo()
    const meta = trace.finalize({
      app: 'hesk-editor',
      gitSha: buildId,
      workspacePath: await getDisplayWorkspaceRoot().catch(() => 'unknown'),
      machine: await getMachineHostname().catch(() => 'unknown'),
    })
    setActiveSessionRecorder(null)
    const result = await (this.spool ? this.finishSpool(this.spool, trace, meta) : this.pack(trace, meta, videoBlob))
    this.trace = null
    this.setStatus('idle')
    return result
  }

  private async finishSpool(
    spool: Spool,
    trace: SessionRecordingTrace,
    meta: SessionRecordingMeta,
  ): Promise<RecordingResult | null> {
    const counts = trace.getCounts()
    const filename = `hesk-recording-${meta.startedAtIso.replace(/[:.]/g, '-')}.zip`
    const known = { meta, filename, traceEventCount: counts.trace, replayEventCount: counts.replay }
    try {
      await Promise.all([spool.trace.drain(), spool.replay.drain()])
      const metaJson = JSON.stringify(meta, null, 2)
      const saveDir = getRecordingsFolder()
      const request = { dir: spool.dir, metaJson, readme: readme(known), filename, ...(saveDir && { saveDir }) }
      const written = await host()!.spoolFinalize(request)
      const { zipPath, bytes: sizeBytes, savedDir, usedFallback } = written
      this.spool = null
      tellWhereItIs(zipPath, savedDir, usedFallback)
      const digest = written.digest as Extract<RecordingResult, { kind: 'file' }>['digest']
      return { ...known, kind: 'file', zipPath, sizeBytes, savedDir, usedFallback, digest }
    } catch (error) {
      console.error('[recording] spool finalize failed', error)
      await this.discardSpool()
      return null
    }
  }

  private async pack(trace: SessionRecordingTrace, meta: SessionRecordingMeta, videoBlob: Blob | null) {
    try {
      const parts = { meta, trace: trace.getTrace(), replayEvents: trace.getReplayEvents(), videoBlob }
      return { kind: 'blob' as const, ...(await buildRecordingZip(parts)) }
    } catch (error) {
      console.error('[recording] the recording could not be packed', error)
      return null
    }
  }
}

export const sessionRecorder = new SessionRecorder()
