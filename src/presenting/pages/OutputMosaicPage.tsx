import { useEffect, useRef, type CSSProperties } from 'react'
import { planMosaicStrip, type MosaicSlot } from '../../geometry/mosaicStrip.ts'
import { keepClipsInStep } from '../output/clipsInStep.ts'
import { keepDisplayAwake } from '../output/keepDisplayAwake.ts'
import { followOutputSound } from '../output/outputSound.ts'
import { currentWindowRole } from '../../services/app/windowRole.ts'
import { startCapturedOutput, type PayloadSource } from './capturedOutput.ts'
import { followFonts, useTransparentBackground } from './outputPicture.ts'

const address = new URLSearchParams(location.hash.split('?')[1])
const isKeyed = address.get('keying') === 'external'
const sizeOf = (name: string, otherwise: number) => Number(address.get(name)) || otherwise

const slotKeys = currentWindowRole().renderKeys
const strip = slotKeys.length ? planMosaicStrip(slotKeys.length, sizeOf('width', 1920), sizeOf('height', 1080)) : null

/** What is meant for one of the outputs, as if it had the window to itself. */
function payloadsOf(slotKey: string): PayloadSource | undefined {
  const api = globalThis.desktopAPI?.orvanePopout
  if (!api) return undefined
  return {
    requestCurrentPayload: api.requestCurrentPayload,
    onSlidePayload: (take) =>
      api.onMosaicSlidePayload((message) => message.slotKey === slotKey && take(message.payload)),
  }
}

function Band({ slotKey, slot }: { slotKey: string; slot: MosaicSlot }) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => startCapturedOutput(ref.current!, slotKey, slot.index, payloadsOf(slotKey)), [slotKey, slot])
  const { y: top, width, height } = slot
  const background = isKeyed ? 'transparent' : '#000000'
  return <div ref={ref} style={{ position: 'absolute', left: 0, top, width, height, overflow: 'hidden', background }} />
}

const empty: CSSProperties = { position: 'fixed', inset: 0, background: '#000000' }

/** Several outputs of one size below each other in one window, whose picture the host cuts up. */
export function OutputMosaicPage() {
  useTransparentBackground(isKeyed && strip !== null)
  useEffect(followFonts, [])
  useEffect(followOutputSound, [])
  useEffect(keepClipsInStep, [])
  useEffect(keepDisplayAwake, [])
  if (!strip) return <main data-testid="mosaic-empty" style={empty} />
  return (
    <main style={{ position: 'relative', width: strip.width, height: strip.height }}>
      {strip.slots.map((slot) => (
        <Band key={slotKeys[slot.index]} slotKey={slotKeys[slot.index]!} slot={slot} />
      ))}
    </main>
  )
}
