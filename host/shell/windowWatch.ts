import type { ChromiumWindow } from './chromiumWindow.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type { Rect } from './shell.ts'

interface MovedWindow {
  id: number
  left: number
  top: number
  width: number
  height: number
  state: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

/** Reports where windows go and which of them has the focus. */
export function watchWindows(extension: PrivateExtension, windows: () => ChromiumWindow[]): void {
  const last = new Map<number, { bounds: string; state: string }>()
  const settling = new Map<number, NodeJS.Timeout>()

  const settle = ({ id, left, top, width, height, state }: MovedWindow) => {
    settling.delete(id)
    const win = windows().find((one) => one.id === id)
    if (!win) return void last.delete(id)
    const bounds: Rect = { x: left, y: top, width, height }
    const before = last.get(id)
    last.set(id, { bounds: JSON.stringify(bounds), state })
    if (before?.bounds !== JSON.stringify(bounds)) win.events.emit('bounds', bounds)
    if ((before?.state ?? 'normal') !== state) win.events.emit('state', state)
    const { minSize } = win
    if (state !== 'normal' || !minSize || (width >= minSize.width && height >= minSize.height)) return
    const size = { width: Math.max(width, minSize.width), height: Math.max(height, minSize.height) }
    win.setBounds(size).catch(() => {})
  }
  extension.on('windows.onBoundsChanged', (moved: MovedWindow) => {
    // One minimising sends a dozen of these.
    clearTimeout(settling.get(moved.id))
    settling.set(
      moved.id,
      setTimeout(() => settle(moved), 60),
    )
  })

  let focused: ChromiumWindow | undefined
  extension.on('windows.onFocusChanged', (id: number) => {
    const next = windows().find((one) => one.id === id)
    if (next === focused) return
    if (focused && !focused.destroyed) focused.events.emit('blur')
    focused = next
    next?.events.emit('focus')
  })
}

/** Notices pages that no longer answer. */
export function watchHangs(windows: () => ChromiumWindow[], answerWithinMs: number): () => void {
  const waiting = new WeakSet<ChromiumWindow>()
  const ask = async (win: ChromiumWindow) => {
    waiting.add(win)
    await win.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
    waiting.delete(win)
    if (!win.isHung) return
    win.isHung = false
    if (!win.destroyed) win.events.emit('responsive')
  }
  const timer = setInterval(() => {
    for (const win of windows()) {
      if (win.trust !== 'own' || win.hasOpenDialog) continue
      if (!waiting.has(win)) void ask(win)
      else if (!win.isHung) {
        win.isHung = true
        win.events.emit('hung')
      }
    }
  }, answerWithinMs)
  timer.unref()
  return () => clearInterval(timer)
}
