import { useEffect, useRef, useState, type CSSProperties, type RefObject, type SyntheticEvent } from 'react'
import { designTokens } from '../../ui/theme/tokens.ts'
import { readRecording, videoJump, type Recording } from './recordingFile.ts'
import { ReplayPane } from './ReplayPane.tsx'

const { bg, text, typography } = designTokens
const page: CSSProperties = {
  boxSizing: 'border-box',
  height: '100vh',
  overflow: 'auto',
  padding: 24,
  display: 'flex',
  flexDirection: 'column',
  gap: 16,
  background: bg.default,
  color: text.primary,
  font: `14px/1.5 ${typography.fontFamily}`,
  colorScheme: 'dark',
}
const eventList: CSSProperties = { maxHeight: 300, overflow: 'auto', padding: 12, background: bg.paper, margin: 0 }

/** Videos recorded in a page don't say how long they are; Chromium can move in them once it has looked at their end. */
function findLength({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>): void {
  if (video.duration === Infinity) video.currentTime = Number.MAX_SAFE_INTEGER
}
interface VideoProps {
  video: Blob
  ref: RefObject<HTMLVideoElement | null>
  /** From now on the video can be moved. */
  onReady: () => void
}
function RecordedVideo({ video, ref, onReady }: VideoProps) {
  useEffect(() => {
    const address = URL.createObjectURL(video)
    ref.current!.src = address
    return () => URL.revokeObjectURL(address)
  }, [video, ref])
  return (
    <video
      ref={ref}
      controls
      aria-label="Recorded video"
      style={{ width: '100%' }}
      onLoadedMetadata={findLength}
      onDurationChange={({ currentTarget }) => Number.isFinite(currentTarget.duration) && onReady()}
    />
  )
}

function describe({ startedAtIso, durationMs, videoStartOffsetMs }: Recording['meta']): string {
  const offset = videoStartOffsetMs === null ? '—' : Math.round(videoStartOffsetMs)
  return `${startedAtIso} · ${(durationMs / 1000).toFixed(1)}s · video offset ${offset} ms`
}

/** Replays a bug report's recording beside its video. */
export function RecordingReplayViewer() {
  const [recording, setRecording] = useState<Recording | null>(null)
  /** A recording without page changes leaves the last replay in place. */
  const [replayed, setReplayed] = useState<Recording | null>(null)
  const videoRef = useRef<HTMLVideoElement>(null)
  const replayMs = useRef(0)
  useEffect(() => void (document.title = 'Recording Replay'), [])

  const openFile = async (file: File) => {
    const opened = await readRecording(new Uint8Array(await file.arrayBuffer())).catch((error: unknown) => {
      console.error('Recording can not be read:', error)
    })
    if (opened === null) console.error('Recording zip missing required files')
    if (!opened) return
    setRecording(opened)
    if (opened.replayEvents.length) setReplayed(opened)
  }
  const followReplay = (ms: number) => {
    replayMs.current = ms
    const { current: video } = videoRef
    if (!Number.isFinite(video?.duration)) return
    const second = video && recording && videoJump(ms, recording.meta.videoStartOffsetMs, video.currentTime)
    if (video && typeof second === 'number') video.currentTime = second
  }
  return (
    <main style={page}>
      <h1 style={{ margin: 0, fontSize: 22 }}>Recording Replay</h1>
      <input
        type="file"
        accept=".zip"
        aria-label="Recording"
        onChange={({ target }) => target.files?.[0] && void openFile(target.files[0])}
      />
      {recording && <div style={{ color: text.secondary }}>{describe(recording.meta)}</div>}
      <div style={{ display: 'grid', gap: 16, gridTemplateColumns: recording?.video ? '1fr 1fr' : '1fr' }}>
        {replayed ? <ReplayPane recording={replayed} onTime={followReplay} /> : <div style={{ minHeight: 400 }} />}
        {recording?.video && (
          <RecordedVideo video={recording.video} ref={videoRef} onReady={() => followReplay(replayMs.current)} />
        )}
      </div>
      {recording && recording.trace.length > 0 && (
        <details>
          <summary>Custom events ({recording.trace.length})</summary>
          <pre style={eventList}>{JSON.stringify(recording.trace, null, 2)}</pre>
        </details>
      )}
    </main>
  )
}
