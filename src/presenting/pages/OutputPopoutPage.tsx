import { useEffect, useRef, useState, type CSSProperties } from 'react'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { findPaintRoad } from '../output/capture/bandCapture.ts'
import { keepClipsInStep } from '../output/clipsInStep.ts'
import { keepDisplayAwake } from '../output/keepDisplayAwake.ts'
import { followPayloads } from '../output/outputPayloads.ts'
import { followOutputSound } from '../output/outputSound.ts'
import { startCapturedOutput } from './capturedOutput.ts'
import { OutputCover } from './OutputCover.tsx'
import { followFonts, startOutputPicture, useTransparentBackground } from './outputPicture.ts'
import { passKeysToEditor } from '../../services/app/outputKeys.ts'

const address = new URLSearchParams(location.hash.split('?')[1])
const isKiosk = address.get('kiosk') === '1'
const isKeyed = address.get('keying') === 'external'
const destinationId = address.get('destinationId')
const surface = address.get('outputKey') ?? 'output'
// Lists of windows must not offer two of one name, of which one covers the room's display.
document.title = isKiosk ? 'Orvane Output (full screen)' : 'Orvane Output'
const outputs = () => globalThis.desktopAPI?.orvanePopout

const stage: CSSProperties = {
  position: 'fixed',
  inset: 0,
  background: isKeyed ? 'transparent' : '#000000',
  cursor: isKiosk ? 'none' : 'default',
}

interface Trace {
  id?: unknown
}
/** The posting window joins these times with its own. */
function reportPaint({ trace, renderState }: OutputSlidePayload, recvAt: number, effectAt: number): void {
  const { id } = (trace ?? {}) as Trace
  if (id === undefined) return
  const report = { trace, id, recvAt, effectAt, paintAt: Date.now(), layers: renderState?.layers.length ?? 0 }
  outputs()?.reportTrace({ ...report, ...(destinationId && { destinationId }) })
}

function closeOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.repeat || !destinationId) return
  outputs()
    ?.close(destinationId)
    .catch((error: unknown) => console.error('[output] The window could not be closed:', error))
}

/** Feeds the picture, and answers what covers it until the next slide is drawn. */
function useOutput(element: React.RefObject<HTMLDivElement | null>): OutputSlidePayload | null {
  const [cover, setCover] = useState<OutputSlidePayload | null>({})
  useEffect(() => {
    if (findPaintRoad()) return startCapturedOutput(element.current!, surface, 0, outputs())
    let onShown = () => {}
    const fps = Number(address.get('fps')) || 60
    const picture = startOutputPicture({ element: element.current!, surface, fps, onShown: () => onShown() })
    const show = (payload: OutputSlidePayload) => {
      const recvAt = Date.now()
      onShown = () => {
        reportPaint(payload, recvAt, Math.max(recvAt, payload.renderState?.applyAt ?? 0))
        if (payload.renderState) setCover(null)
      }
      picture.show(payload.renderState ?? null)
      if (!payload.renderState) setCover(payload)
    }
    const api = outputs()
    const stop = api && followPayloads(api, address.get('outputKey'), show, picture.prewarm)
    window.addEventListener('keydown', closeOnEscape)
    return () => {
      window.removeEventListener('keydown', closeOnEscape)
      stop?.()
      picture.stop()
    }
  }, [element])
  return cover
}

/** One output's picture, in a window or over a whole display. */
export function OutputPopoutPage() {
  const element = useRef<HTMLDivElement>(null)
  useEffect(followFonts, [])
  useEffect(followOutputSound, [])
  useEffect(keepClipsInStep, [])
  useEffect(keepDisplayAwake, [])
  useEffect(passKeysToEditor, [])
  const cover = useOutput(element)
  useTransparentBackground(isKeyed)
  return (
    <main style={stage}>
      <div ref={element} style={{ position: 'absolute', inset: 0 }} />
      {cover && <OutputCover payload={cover} isSilent={isKiosk || isKeyed} isClear={isKeyed} />}
    </main>
  )
}
