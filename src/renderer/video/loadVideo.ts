import { findScreenRendition, whenScreenRenditionReady } from '../../services/transcode/screenRendition.ts'
import { rendererPorts } from '../ports.ts'
import { shortSource, videoTiming } from './limits.ts'

export class VideoLoadError extends Error {
  override name = 'VideoLoadError'
  constructor(
    message: string,
    readonly fillId: string,
    readonly src: string,
    /** Nothing was loaded: an earlier failure still counts. */
    readonly held = false,
    /** When it is worth asking again; null for never. */
    readonly retryInMs: number | null = null,
  ) {
    super(message)
  }
}

export const hasPicture = (element: HTMLVideoElement): boolean =>
  element.readyState >= 2 && element.videoWidth > 0 && element.videoHeight > 0

/** Lets go of the file and its decoder. */
export function resetElement(element: HTMLVideoElement): void {
  element.pause()
  element.removeAttribute('src')
  element.load()
}

/** Settles at the first of the events, or when the time is up; then with null. */
function firstEvent(element: HTMLVideoElement, names: readonly string[], limitMs: number): Promise<Event | null> {
  return new Promise((resolve) => {
    const ends = new AbortController()
    const settle = (event: Event | null) => {
      clearTimeout(timer)
      ends.abort()
      resolve(event)
    }
    const timer = setTimeout(() => settle(null), limitMs)
    for (const name of names) element.addEventListener(name, settle, ends)
  })
}

async function seekElement(element: HTMLVideoElement, seconds: number): Promise<void> {
  element.currentTime = seconds
  if (element.seeking) await firstEvent(element, ['seeked', 'error'], videoTiming.seekWaitMs)
}

/** Stands still on its start frame, decoded: playing then begins without a gap. */
export async function warmParkedElement(element: HTMLVideoElement, seconds: number, fillId: string): Promise<void> {
  if (!element.paused) return
  if (!hasPicture(element)) {
    const { muted } = element
    element.muted = true
    const isPlaying = element.play().catch(() => {})
    await Promise.race([isPlaying, firstEvent(element, ['loadeddata', 'error'], videoTiming.seekWaitMs)])
    element.pause()
    element.muted = muted
  }
  const from = element.currentTime
  if (Math.abs(from - seconds) <= videoTiming.parkToleranceSec) return
  rendererPorts.health.record('video.warmPark', { fillId, from, to: seconds })
  await seekElement(element, seconds)
}

function open(element: HTMLVideoElement, src: string): Promise<Event | null> {
  element.src = src
  return firstEvent(element, ['loadeddata', 'canplay', 'error'], videoTiming.loadTimeoutMs)
}
/** A clip that can't be played here plays as its rendition, and waits for that while it is being made. */
async function openPlayable(element: HTMLVideoElement, source: string): Promise<Event | null> {
  const rendition = await findScreenRendition(source)
  if (rendition?.url) {
    const event = await open(element, rendition.url)
    if (event?.type !== 'error') return event
  }
  const event = await open(element, source)
  if (!rendition || rendition.url || hasPicture(element) || !event) return event
  resetElement(element)
  return open(element, await whenScreenRenditionReady(source, rendition))
}

/** A muted element that stands on the clip's start. Fails only when the file can't be read. */
export async function loadVideoElement(fillId: string, source: string, startTime: number): Promise<HTMLVideoElement> {
  const element = document.createElement('video')
  Object.assign(element, { crossOrigin: 'anonymous', playsInline: true, preload: 'auto', muted: true })
  const event = await openPlayable(element, source)
  if (event?.type === 'error') {
    resetElement(element)
    throw new VideoLoadError(`Failed to load video: ${source}`, fillId, source)
  }
  const { readyState, videoWidth, videoHeight, duration } = element
  if (!event)
    console.warn(
      `[VideoManager] video load timeout (${videoTiming.loadTimeoutMs}ms): ${shortSource(source)} (readyState=${readyState}, ${videoWidth}×${videoHeight})`,
    )
  await warmParkedElement(element, duration > 0 ? Math.min(startTime, duration) : startTime, fillId)
  element.addEventListener('emptied', () => {
    rendererPorts.health.record('video.elementReset', { fillId, evt: 'emptied' })
  })
  return element
}
