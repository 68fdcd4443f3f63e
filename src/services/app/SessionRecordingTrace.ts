export interface TraceEvent {
  type: string
  [field: string]: unknown
}
export interface ReplayEvent {
  type: unknown
  data: unknown
}
export type Timed<Event> = Event & { t: number }
export interface TraceSink {
  trace(event: Timed<TraceEvent>): void
  replay(event: Timed<ReplayEvent>): void
}
export interface RecordingPlace {
  app: string
  gitSha?: string
  workspacePath?: string
  machine?: string
}
export interface SessionRecordingMeta extends Required<RecordingPlace> {
  schemaVersion: 1
  startedAtIso: string
  startedAtEpochMs: number
  durationMs: number
  ua: string
  viewport: { w: number; h: number; dpr: number }
  videoStartOffsetMs: number | null
  videoMimeType: string | null
  videoEndedAtMs: number | null
  videoLostReason: string | null
}
const noVideo = { videoStartOffsetMs: null, videoMimeType: null, videoEndedAtMs: null, videoLostReason: null }
type VideoFields = Pick<SessionRecordingMeta, keyof typeof noVideo>

/** What happened during a recorded session, on one time line that begins with `start`. */
export class SessionRecordingTrace {
  private startedAt = 0
  private startedAtEpochMs = 0
  private active = false
  private trace: Timed<TraceEvent>[] = []
  private replay: Timed<ReplayEvent>[] = []
  private sink: TraceSink | null = null
  private counts = { trace: 0, replay: 0 }
  private video: VideoFields = { ...noVideo }

  private readonly sinceStart = () => performance.now() - this.startedAt

  start(): void {
    this.startedAt = performance.now()
    this.startedAtEpochMs = Date.now()
    this.trace = []
    this.replay = []
    this.counts = { trace: 0, replay: 0 }
    this.video = { ...noVideo }
    this.active = true
  }
  /** From now on events go there and are not kept here. */
  attachSink = (sink: TraceSink): void => void (this.sink = sink)
  isActive = (): boolean => this.active

  push(event: TraceEvent): void {
    if (!this.active) return
    const timed = { ...event, t: this.sinceStart() }
    this.counts.trace++
    if (this.sink) this.sink.trace(timed)
    else this.trace.push(timed)
  }
  pushReplayEvent({ timestamp, type, data }: ReplayEvent & { timestamp: number }): void {
    if (!this.active) return
    const timed = { t: timestamp - this.startedAtEpochMs, type, data }
    this.counts.replay++
    if (this.sink) this.sink.replay(timed)
    else this.replay.push(timed)
  }
  getTrace = (): Timed<TraceEvent>[] => [...this.trace]
  getReplayEvents = (): Timed<ReplayEvent>[] => [...this.replay]
  getCounts = (): { trace: number; replay: number } => ({ ...this.counts })

  markVideoStart(): void {
    if (this.active) this.video.videoStartOffsetMs ??= this.sinceStart()
  }
  setVideoMimeType = (type: string): void => void (this.video.videoMimeType = type)
  markVideoLost(reason: string): void {
    if (!this.active || this.video.videoLostReason !== null) return
    Object.assign(this.video, { videoEndedAtMs: this.sinceStart(), videoLostReason: reason })
  }

  finalize({ app, gitSha = 'unknown', workspacePath = 'unknown', machine = 'unknown' }: RecordingPlace) {
    this.active = false
    const page: Partial<Pick<Window, 'document' | 'innerWidth' | 'innerHeight' | 'devicePixelRatio'>> = globalThis
    const meta: SessionRecordingMeta = {
      schemaVersion: 1,
      startedAtIso: new Date(this.startedAtEpochMs).toISOString(),
      startedAtEpochMs: this.startedAtEpochMs,
      durationMs: this.sinceStart(),
      app,
      ua: page.document ? navigator.userAgent : 'unknown',
      viewport: { w: page.innerWidth ?? 0, h: page.innerHeight ?? 0, dpr: page.devicePixelRatio ?? 1 },
      ...this.video,
      gitSha,
      workspacePath,
      machine,
    }
    return meta
  }
}
