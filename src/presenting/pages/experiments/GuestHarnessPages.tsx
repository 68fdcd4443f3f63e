import { useEffect, useRef } from 'react'
import { drawGuest, guestChannel, showGuest, type GuestPicture } from './guestPicture.ts'

const everyMs = 100
const address = new URLSearchParams(location.hash.split('?')[1])
const relay = () => globalThis.desktopAPI?.guests.testRelay

/** Runs while the page shows its picture. */
function usePicture(start: (context: CanvasRenderingContext2D) => (() => void) | undefined) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const startRef = useRef(start)
  useEffect(() => {
    const context = canvasRef.current?.getContext('2d', { willReadFrequently: true })
    return context ? startRef.current(context) : undefined
  }, [])
  return <canvas ref={canvasRef} style={{ position: 'fixed', inset: 0, width: '100%', height: '100%' }} />
}

/** Plays a remote guest: sends a picture of its own over the channel that the address names. */
export function GuestHarnessPage() {
  return usePicture((context) => {
    const channel = address.get('channel') ?? ''
    document.title = `Guest ${channel}`
    const hue = Array.from(channel).reduce((sum, letter) => sum + letter.charCodeAt(0) * 47, 0) % 360
    const timer = setInterval(() => relay()?.publish(channel, drawGuest(context, hue)), everyMs)
    return () => clearInterval(timer)
  })
}

/** Shows the guest in the place that the address names, as an output would. */
export function GuestOutputHarnessPage() {
  return usePicture((context) => {
    const channel = guestChannel(address.get('session') ?? '', address.get('slot') ?? '')
    document.title = `Output of guest ${channel}`
    return relay()?.onMessage((message) => {
      if (message.channel === channel) showGuest(context, message.data as GuestPicture)
    })
  })
}
