import { useEffect, useRef, useState, type CSSProperties } from 'react'
import { readPageSettings } from '../../../bridge/pageSettings.ts'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { loadBundledFonts, registerEmbeddedFontFace } from '../../services/fonts/fontReadiness.ts'
import { borrowFaces, type LentFace } from '../../services/fonts/lentFonts.ts'
import { lastRecoveryEvent } from '../output/deviceRecovery.ts'
import { createLiveRenderer, type LiveRenderer } from '../output/liveRenderer.ts'
import { followPayloads } from '../output/outputPayloads.ts'
import { createRenderStates } from '../output/renderStates.ts'
import { OutputCover } from './OutputCover.tsx'

const address = new URLSearchParams(location.hash.split('?')[1])
const isKiosk = address.get('kiosk') === '1'
const destinationId = address.get('destinationId')
const surface = address.get('outputKey') ?? 'output'
// Lists of windows must not offer two of one name, of which one covers the room's display.
document.title = isKiosk ? 'Orvane Output (full screen)' : 'Orvane Output'
const outputs = () => globalThis.desktopAPI?.orvanePopout

const stage: CSSProperties = {
  position: 'fixed',
  inset: 0,
  background: '#000000',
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

const takeFace = ({ family, weight, style, bytes }: LentFace) =>
  void registerEmbeddedFontFace(family, weight, style, bytes).catch((error: unknown) =>
    console.warn(`[output] The font "${family}" can't be used:`, error),
  )

/**
 * Feeds the renderer, which lives as long as the page: the first slide needn't wait for an engine. Answers what covers
 * its picture until the next slide is drawn.
 */
function useOutput(element: React.RefObject<HTMLDivElement | null>): OutputSlidePayload | null {
  const [cover, setCover] = useState<OutputSlidePayload | null>({})
  useEffect(() => {
    const states = createRenderStates()
    let onShown = () => {}
    const renderer: LiveRenderer = createLiveRenderer({
      states,
      element: element.current!,
      resolution: readPageSettings(location.search).outputResolution,
      fps: Number(address.get('fps')) || 60,
      surface,
      onShown: () => onShown(),
    })
    // Nobody can press "Retry" here: after a failure every new slide is another chance.
    const ensureRunning = () =>
      (lastRecoveryEvent(surface)?.phase === 'failed' ? renderer.restart() : renderer.start()).catch((error: unknown) =>
        console.error('[output] No picture can be drawn:', error),
      )
    const show = (payload: OutputSlidePayload) => {
      const recvAt = Date.now()
      onShown = () => {
        reportPaint(payload, recvAt, recvAt)
        if (payload.renderState) setCover(null)
      }
      states.set(payload.renderState ?? null)
      if (!payload.renderState) setCover(payload)
      void ensureRunning()
    }
    void loadBundledFonts()
    void ensureRunning()
    const api = outputs()
    const stopBorrowing = borrowFaces(takeFace)
    const stop = api && followPayloads(api, address.get('outputKey'), show)
    window.addEventListener('keydown', closeOnEscape)
    return () => {
      window.removeEventListener('keydown', closeOnEscape)
      stop?.()
      stopBorrowing()
      void renderer.stop()
    }
  }, [element])
  return cover
}

/** One output's picture, in a window or over a whole display. */
export function OutputPopoutPage() {
  const element = useRef<HTMLDivElement>(null)
  const cover = useOutput(element)
  return (
    <main style={stage}>
      <div ref={element} style={{ position: 'absolute', inset: 0 }} />
      {cover && <OutputCover payload={cover} isKiosk={isKiosk} />}
    </main>
  )
}
