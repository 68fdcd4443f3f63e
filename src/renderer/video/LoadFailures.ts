import { counted } from '../../services/app/amountTexts.ts'
import { rendererPorts } from '../ports.ts'
import { shortSource, videoTiming } from './limits.ts'
import { VideoLoadError } from './loadVideo.ts'

interface Failure {
  src: string
  attempts: number
  /** Null: nothing is loaded for this fill until it points somewhere else. */
  retryAt: number | null
  timer?: ReturnType<typeof setTimeout>
}

/** A broken file is asked for a few times more, and not on every frame. */
export class LoadFailures {
  private readonly failures = new Map<string, Failure>()
  private readonly wake: (fillId: string) => void

  constructor(wake: (fillId: string) => void) {
    this.wake = wake
  }

  /** Why this source must not be loaded now; null when it may be. */
  heldError(fillId: string, source: string): VideoLoadError | null {
    const failure = this.failures.get(fillId)
    if (failure && failure.src !== source) this.forget(fillId)
    if (failure?.src !== source) return null
    const { attempts, retryAt } = failure
    const retryInMs = retryAt === null ? null : retryAt - Date.now()
    if (retryInMs !== null && retryInMs <= 0) return null
    const message = `Failed to load video (held after ${counted(attempts, 'attempt')}): ${source}`
    return new VideoLoadError(message, fillId, source, true, retryInMs)
  }

  /** Answers when to try again. */
  rememberFailure(fillId: string, src: string, error: unknown): number | null {
    const before = this.failures.get(fillId)
    const attempts = before?.src === src ? before.attempts + 1 : 1
    this.forget(fillId)
    const delayMs = videoTiming.retryDelaysMs[attempts - 1] ?? null
    const failure: Failure = { src, attempts, retryAt: delayMs === null ? null : Date.now() + delayMs }
    this.failures.set(fillId, failure)
    if (attempts === 1)
      console.warn(
        `[VideoManager] video load failed for ${fillId} (${shortSource(src)}) — retrying in ${delayMs! / 1000}s, then holding. Nothing else is logged for this src.`,
        error,
      )
    if (delayMs === null)
      console.warn(
        `[VideoManager] giving up on ${fillId} (${shortSource(src)}) after ${attempts} attempts — no further loads until this fill points somewhere else.`,
      )
    rendererPorts.health.record('video.loadFailed', {
      fillId,
      src: shortSource(src),
      attempts,
      retryInMs: delayMs ?? -1,
    })
    if (delayMs !== null) failure.timer = setTimeout(() => this.wake(fillId), delayMs)
    return delayMs
  }

  forget(fillId: string): void {
    clearTimeout(this.failures.get(fillId)?.timer)
    this.failures.delete(fillId)
  }
  clear(): void {
    for (const fillId of this.failures.keys()) this.forget(fillId)
  }
}
