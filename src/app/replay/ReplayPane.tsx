import { useEffect, useRef, useState, type CSSProperties } from 'react'
import { Replayer } from 'rrweb'
import 'rrweb/dist/style.css'
import { designTokens } from '../../ui/theme/tokens.ts'
import type { Recording } from './recordingFile.ts'

const [fullSnapshot, customEvent] = [2, 5]
const minHeight = 400
const bar: CSSProperties = { display: 'flex', alignItems: 'center', gap: 12, padding: '8px 12px' }

const clock = (ms: number) => {
  const seconds = Math.floor(ms / 1000)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** The package counts from the first event and wants two; a mark at each end gives it the recording's own time. */
function withEnds({ meta, replayEvents }: Recording) {
  const mark = (tag: string, ms: number) => ({
    type: customEvent,
    data: { tag, payload: {} },
    timestamp: meta.startedAtEpochMs + ms,
  })
  const events = [mark('start', 0), ...replayEvents, mark('end', meta.durationMs)]
  return events.sort((a, b) => a.timestamp - b.timestamp) as ConstructorParameters<typeof Replayer>[0]
}

/** Before it there is nothing to show: the replayer would leave a later moment standing. */
function firstPictureMs({ meta, replayEvents }: Recording): number {
  const first = replayEvents.find(({ type }) => type === fullSnapshot)
  return first ? first.timestamp - meta.startedAtEpochMs + 1 : 0
}

/** Pages were recorded at the size of their window. */
function keepFitting(pane: HTMLElement, replayer: Replayer): () => void {
  const { wrapper, iframe } = replayer
  wrapper.style.transformOrigin = '0 0'
  const fit = () => {
    const [width, height] = [Number(iframe.width), Number(iframe.height)]
    if (!width || !height) return
    const scale = Math.min(1, pane.clientWidth / width)
    wrapper.style.transform = `scale(${scale})`
    pane.style.height = `${Math.max(minHeight, height * scale)}px`
  }
  const observer = new ResizeObserver(fit)
  observer.observe(pane)
  replayer.on('resize', fit)
  return () => observer.disconnect()
}

/** Follows the replayer, and tells each new time in milliseconds from the recording's start. */
function useReplayer(recording: Recording, onTime: (ms: number) => void) {
  const paneRef = useRef<HTMLDivElement>(null)
  const [replayer, setReplayer] = useState<Replayer | null>(null)
  const [state, setState] = useState({ ms: 0, isPlaying: false })
  const tell = useRef(onTime)
  useEffect(() => void (tell.current = onTime), [onTime])
  useEffect(() => {
    const pane = paneRef.current!
    const made = new Replayer(withEnds(recording), { root: pane, mouseTail: false })
    const stopFitting = keepFitting(pane, made)
    made.pause(firstPictureMs(recording))
    setReplayer(made)
    let frame = 0
    let last = -1
    const follow = () => {
      frame = requestAnimationFrame(follow)
      const [ms, isPlaying] = [made.getCurrentTime(), made.isPlaying()]
      setState((before) => (before.ms === ms && before.isPlaying === isPlaying ? before : { ms, isPlaying }))
      if (ms !== last) tell.current((last = ms))
    }
    follow()
    return () => {
      cancelAnimationFrame(frame)
      stopFitting()
      made.destroy()
      pane.replaceChildren()
    }
  }, [recording])
  return { paneRef, replayer, ...state }
}

interface Props {
  recording: Recording
  onTime: (ms: number) => void
}
/** What the page showed during the recording, with controls to play it and to move in it. */
export function ReplayPane({ recording, onTime }: Props) {
  const { paneRef, replayer, ms, isPlaying } = useReplayer(recording, onTime)
  const { durationMs } = recording.meta
  const firstMs = firstPictureMs(recording)
  const playFrom = (from: number) => replayer?.play(Math.max(from, firstMs))
  const toggle = () => (isPlaying ? replayer?.pause() : playFrom(ms < durationMs ? ms : 0))
  const moveTo = (to: number) => (isPlaying ? playFrom(to) : replayer?.pause(Math.max(to, firstMs)))
  return (
    <section aria-label="Replay" style={{ background: designTokens.bg.paper, minWidth: 0 }}>
      <div ref={paneRef} style={{ position: 'relative', minHeight, overflow: 'hidden' }} />
      <div style={bar}>
        <button type="button" onClick={toggle}>
          {isPlaying ? 'Pause' : 'Play'}
        </button>
        <input
          type="range"
          aria-label="Position"
          aria-valuetext={clock(ms)}
          style={{ flex: 1 }}
          max={durationMs}
          value={Math.min(ms, durationMs)}
          onChange={({ target }) => moveTo(Number(target.value))}
        />
        <span style={{ fontVariantNumeric: 'tabular-nums' }}>
          {clock(ms)} / {clock(durationMs)}
        </span>
      </div>
    </section>
  )
}
