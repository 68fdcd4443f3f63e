import { useEffect, useRef, useState } from 'react'
import { startVideoFilterCheck, type VideoFilterCheck } from './videoFilterCheck.ts'

const buttons: [label: string, action: Exclude<keyof VideoFilterCheck, 'tick' | 'end'>][] = [
  ['Play', 'play'],
  ['Pause', 'pause'],
  ['Toggle BlurFilter', 'toggleFilter'],
  ['Toggle Mask', 'toggleMask'],
  ['Sample pixels', 'samplePixels'],
]
const statusEveryMs = 100

/** For whoever looks into the renderer; no menu leads here. */
export function VideoFilterPage() {
  const placeRef = useRef<HTMLDivElement>(null)
  const logRef = useRef<HTMLPreElement>(null)
  const [check, setCheck] = useState<VideoFilterCheck | null>(null)
  const [status, setStatus] = useState('')
  const [lines, setLines] = useState<string[]>([])

  useEffect(() => {
    document.title = 'Spike: Video + Filter (canvas playback?)'
    const log = (line: string) => setLines((before) => [...before, line])
    let isOver = false
    let timer: ReturnType<typeof setInterval> | undefined
    const started = startVideoFilterCheck(placeRef.current!, log)
    started.then(
      (running) => {
        if (isOver) return
        setCheck(running)
        timer = setInterval(() => setStatus(running.tick()), statusEveryMs)
      },
      (error: Error) => log(error.message),
    )
    return () => {
      isOver = true
      clearInterval(timer)
      started.then((running) => running.end()).catch(() => {})
    }
  }, [])
  useEffect(() => {
    // In braces: newer browsers answer a promise, which React would take for the effect's end.
    logRef.current?.scrollTo(0, logRef.current.scrollHeight)
  }, [lines])

  return (
    <main ref={placeRef} style={{ padding: 16, font: '14px system-ui', color: '#eee', background: '#1a1a1a' }}>
      <div style={{ display: 'flex', gap: 8, margin: '12px 0' }}>
        {buttons.map(([label, action]) => (
          <button key={action} type="button" disabled={!check} onClick={() => check?.[action]()}>
            {label}
          </button>
        ))}
      </div>
      <output>{status}</output>
      <pre ref={logRef} aria-label="Log" style={{ height: 160, overflow: 'auto' }}>
        {lines.join('\n')}
      </pre>
    </main>
  )
}
