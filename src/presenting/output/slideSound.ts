import { videoManager } from '../../renderer/video/VideoManager.ts'

/**
 * The same clip plays in every output window, and heard from two it would be an echo. The window that was open first
 * has the sound, and leaves it to the next one when it goes.
 */
export function takeTurnsWithSound(): () => void {
  videoManager.setForcedMuted(true)
  const ends = new AbortController()
  const untilEnd = () => {
    videoManager.setForcedMuted(false)
    return new Promise<void>((resolve) => ends.signal.addEventListener('abort', () => resolve()))
  }
  navigator.locks.request('slide-sound', { signal: ends.signal }, untilEnd).catch((error: unknown) => {
    if (!ends.signal.aborted) console.error('[output] The sound of slides stays off here:', error)
  })
  return () => {
    ends.abort()
    videoManager.setForcedMuted(true)
  }
}
