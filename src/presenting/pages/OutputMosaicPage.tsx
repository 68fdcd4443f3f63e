import { useEffect, useRef, type CSSProperties } from 'react'
import { planMosaicStrip, type MosaicSlot } from '../../geometry/mosaicStrip.ts'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { followPayloads } from '../output/outputPayloads.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { followFonts, startOutputPicture, useTransparentBackground } from './outputPicture.ts'

const address = new URLSearchParams(location.hash.split('?')[1])
const isKeyed = address.get('keying') === 'external'
const sizeOf = (name: string, otherwise: number) => Number(address.get(name)) || otherwise

function readSlotKeys(): string[] {
  try {
    const keys: unknown = JSON.parse(address.get('slots') ?? '')
    return Array.isArray(keys) && keys.every((key) => typeof key === 'string') ? keys : []
  } catch {
    return []
  }
}
const slotKeys = readSlotKeys()
// What it draws leaves for devices and streams; played here, it would sound in the room.
videoManager.setForcedMuted(true)
const strip = slotKeys.length ? planMosaicStrip(slotKeys.length, sizeOf('width', 1920), sizeOf('height', 1080)) : null

/** What is meant for one of the outputs, as if it had the window to itself. */
function followSlot(slotKey: string, picture: ReturnType<typeof startOutputPicture>): () => void {
  const api = globalThis.desktopAPI?.orvanePopout
  if (!api) return () => {}
  const { requestCurrentPayload } = api
  const onSlidePayload: typeof api.onSlidePayload = (take) =>
    api.onMosaicSlidePayload((message) => message.slotKey === slotKey && take(message.payload))
  const take = ({ renderState }: OutputSlidePayload) => renderState && picture.show(renderState)
  return followPayloads({ onSlidePayload, requestCurrentPayload }, slotKey, take, picture.prewarm)
}

function Band({ slotKey, slot }: { slotKey: string; slot: MosaicSlot }) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const fps = Number(address.get('fps')) || 60
    const picture = startOutputPicture({ element: ref.current!, surface: slotKey, fps })
    const stop = followSlot(slotKey, picture)
    return () => {
      stop()
      picture.stop()
    }
  }, [slotKey])
  const { y: top, width, height } = slot
  const background = isKeyed ? 'transparent' : '#000000'
  return <div ref={ref} style={{ position: 'absolute', left: 0, top, width, height, overflow: 'hidden', background }} />
}

const empty: CSSProperties = { position: 'fixed', inset: 0, background: '#000000' }

/** Several outputs of one size below each other in one window, whose picture the host cuts up. */
export function OutputMosaicPage() {
  useTransparentBackground(isKeyed && strip !== null)
  useEffect(followFonts, [])
  if (!strip) return <main data-testid="mosaic-empty" style={empty} />
  return (
    <main style={{ position: 'relative', width: strip.width, height: strip.height }}>
      {strip.slots.map((slot) => (
        <Band key={slotKeys[slot.index]} slotKey={slotKeys[slot.index]!} slot={slot} />
      ))}
    </main>
  )
}
