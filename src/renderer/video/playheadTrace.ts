import { rendererPorts } from '../ports.ts'

const FLAG = 'vtyPlayheadTrace'
let isInstalled = false

const callers = (): string =>
  (new Error().stack ?? '')
    .split('\n')
    .slice(3, 8)
    .map((line) => line.trim().replace(/^at /, ''))
    .join(' | ')

/** For whoever looks for what makes a clip jump: tells each write of a media element's time, and from where it came. */
export function installPlayheadTrace(fillOf: (element: HTMLMediaElement) => string | null): void {
  if (isInstalled) return
  isInstalled = true
  try {
    if (localStorage.getItem(FLAG) !== '1') return
    const own = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'currentTime')!
    Object.defineProperty(HTMLMediaElement.prototype, 'currentTime', {
      ...own,
      set(this: HTMLMediaElement, value: number) {
        try {
          rendererPorts.health.record('video.playheadWrite', { fillId: fillOf(this), value, stack: callers() })
        } catch {
          // The write itself must go on.
        }
        own.set!.call(this, value)
      },
    })
  } catch {
    // Without storage or with a fixed property nothing is traced.
  }
}
