import { videoManager } from '../../../renderer/video/VideoManager.ts'

const LONG_TASK_WINDOW_MS = 60_000
export const twoDecimals = (value: number): number => Math.round(value * 100) / 100

/** They only ever rise: readers take differences. */
export const probeTotals = { uploadMs: 0, uploads: 0, videoFrames: 0 }
let isArmed = false
let hasUploadProbes = false
let longTasks: { startMs: number; durationMs: number; name: string }[] = []
const trackers = new Map<HTMLVideoElement, Tracker>()
const clips = new Map<string, { fillId: string; src: string; durationSec: number; detectedFps: number }>()

function timeCalls(kind: { prototype: object } | undefined, names: string[]): void {
  const methods = (kind?.prototype ?? {}) as Record<string, (...values: unknown[]) => unknown>
  for (const name of names.filter((one) => one in methods)) {
    const method = methods[name]!
    methods[name] = function (this: unknown, ...values) {
      if (!isArmed) return Reflect.apply(method, this, values)
      const startedAt = performance.now()
      const answer: unknown = Reflect.apply(method, this, values)
      probeTotals.uploadMs += performance.now() - startedAt
      probeTotals.uploads++
      return answer
    }
  }
}
function installTextureUploadProbes(): void {
  if (hasUploadProbes) return
  hasUploadProbes = true
  const page = globalThis as unknown as Record<string, { prototype: object } | undefined>
  for (const name of ['WebGLRenderingContext', 'WebGL2RenderingContext'])
    timeCalls(page[name], ['texImage2D', 'texSubImage2D'])
  timeCalls(page['GPUQueue'], ['copyExternalImageToTexture', 'writeTexture'])
}

interface Tracker {
  fps: number
  waiting: number
  stalled: number
  /** Both 0 before the first sample. */
  lastSampleAtMs: number
  lastTotalFrames: number
  ending: AbortController
}
function trackVideoElement(element: HTMLVideoElement): Tracker {
  const tracker: Tracker = {
    fps: 0,
    waiting: 0,
    stalled: 0,
    lastSampleAtMs: 0,
    lastTotalFrames: 0,
    ending: new AbortController(),
  }
  const { signal } = tracker.ending
  for (const name of ['waiting', 'stalled'] as const) element.addEventListener(name, () => tracker[name]++, { signal })
  let reference: VideoFrameCallbackMetadata | null = null
  const onFrame: VideoFrameRequestCallback = (_now, frame) => {
    if (signal.aborted) return
    probeTotals.videoFrames++
    const seconds = frame.mediaTime - (reference ??= frame).mediaTime
    if (seconds > 0.25) tracker.fps = twoDecimals((frame.presentedFrames - reference.presentedFrames) / seconds)
    // Also when the clip began again.
    if (seconds > 0.25 || seconds < 0) reference = frame
    element.requestVideoFrameCallback(onFrame)
  }
  element.requestVideoFrameCallback?.(onFrame)
  trackers.set(element, tracker)
  return tracker
}
function untrackAllBut(kept: readonly HTMLVideoElement[]): void {
  for (const [element, { ending }] of trackers) {
    if (kept.includes(element)) continue
    ending.abort()
    trackers.delete(element)
  }
}

function bufferedAheadSec({ buffered, currentTime }: HTMLVideoElement): number {
  for (let range = 0; range < buffered.length; range++)
    if (buffered.start(range) <= currentTime && currentTime <= buffered.end(range))
      return twoDecimals(buffered.end(range) - currentTime)
  return 0
}

function sampleVideo(fillId: string, element: HTMLVideoElement, atMs: number) {
  const tracker = trackers.get(element) ?? trackVideoElement(element)
  const { totalVideoFrames, droppedVideoFrames } = element.getVideoPlaybackQuality()
  const { lastSampleAtMs, lastTotalFrames, fps, waiting, stalled } = tracker
  const { videoWidth, videoHeight, readyState, paused, duration, src } = element
  tracker.lastSampleAtMs = atMs
  tracker.lastTotalFrames = totalVideoFrames
  const durationSec = Number.isFinite(duration) ? twoDecimals(duration) : 0
  if (src && !clips.get(fillId)?.detectedFps)
    clips.set(fillId, { fillId, src: src.slice(-80), durationSec, detectedFps: fps })
  return {
    atMs,
    fillId,
    videoWidth,
    videoHeight,
    totalVideoFrames,
    droppedVideoFrames,
    readyState,
    waiting,
    stalled,
    paused,
    currentTime: Math.round(element.currentTime * 1000) / 1000,
    rvfcFps: fps,
    bufferedAheadSec: bufferedAheadSec(element),
    decodedFps:
      lastSampleAtMs > 0 && atMs > lastSampleAtMs
        ? twoDecimals(((totalVideoFrames - lastTotalFrames) / (atMs - lastSampleAtMs)) * 1000)
        : 0,
  }
}

function sampleOutputVideos() {
  const atMs = twoDecimals(performance.now())
  const listed = isArmed ? videoManager.diagnosticElements() : []
  untrackAllBut(listed.map(({ element }) => element))
  return listed.map(({ fillId, element }) => sampleVideo(fillId, element, atMs))
}
/** What the page's clips do, and when the page stood still. */
export function readOutputProbe() {
  const videos = sampleOutputVideos()
  return { videos, clips: [...clips.values()], longTasks }
}

function observeLongTasks(): PerformanceObserver | null {
  try {
    const observer = new PerformanceObserver((list) => {
      const seen = list.getEntries().map(({ startTime, duration, name }) => ({
        startMs: twoDecimals(startTime),
        durationMs: twoDecimals(duration),
        name,
      }))
      longTasks = [...longTasks, ...seen].filter(({ startMs }) => startMs > performance.now() - LONG_TASK_WINDOW_MS)
    })
    observer.observe({ type: 'longtask', buffered: true })
    return observer
  } catch (error) {
    console.warn('[outputDiagProbe] longtask observer did not attach:', error)
    return null
  }
}

/** Until it is armed it costs nothing. Answers how to disarm it. */
export function armOutputDiagProbe(): () => void {
  if (isArmed) return () => {}
  isArmed = true
  installTextureUploadProbes()
  const observer = observeLongTasks()
  return () => {
    isArmed = false
    observer?.disconnect()
    untrackAllBut([])
    longTasks = []
    clips.clear()
  }
}
