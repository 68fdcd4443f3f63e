import type { PrivateExtension } from './privateExtension.ts'
import type { Events } from './events.ts'
import type { ShellEvents } from './shell.ts'

const lookEveryMs = 5000
const sleptAfterMs = 10_000

/** The clock alone tells that the machine slept: it jumps while no timer runs. */
export function watchPower(events: Events<ShellEvents>, extension: PrivateExtension): () => void {
  let last = Date.now()
  const timer = setInterval(() => {
    const gap = Date.now() - last
    last = Date.now()
    if (gap < lookEveryMs + sleptAfterMs) return
    events.emit('suspend')
    events.emit('resume')
  }, lookEveryMs)
  timer.unref()

  let locked = false
  extension.on('idle.onStateChanged', (state: 'active' | 'idle' | 'locked') => {
    if (locked === (state === 'locked')) return
    locked = !locked
    events.emit(locked ? 'lock' : 'unlock')
  })
  return () => clearInterval(timer)
}
