/**
 * Keeps the browser's own habits out of the program's windows: it would open windows of its own, close this one, search
 * or zoom. It is sent to the page as text, so it may use nothing from outside itself.
 */
export function keepBrowserOut(): void {
  const mark = Symbol.for('hesk.guarded')
  if (mark in globalThis) return
  Object.defineProperty(globalThis, mark, {})

  /** The page still sees the event, and sees it as nobody's yet. */
  const takeFromBrowser = (event: Event) => {
    event.preventDefault()
    let isPrevented = false
    Object.defineProperties(event, {
      defaultPrevented: { get: () => isPrevented },
      preventDefault: { value: () => (isPrevented = true) },
    })
  }
  const isMac = navigator.platform.startsWith('Mac')
  const editing = /^(Key[ACVXYZ]|Backspace|Delete|Insert|Enter|Home|End|Arrow\w+|Space)$/
  const browserKeys = /^(F1|F3|F5|F6|F7|F10|F11|F12|Browser\w+)$/
  const isBrowsers = (event: KeyboardEvent) => {
    const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
    const isHistory = !isMac && event.altKey && /^(ArrowLeft|ArrowRight|Home|Key[DEF])$/.test(event.code)
    const isTaskList = event.shiftKey && event.code === 'Escape'
    return (isCommand && !editing.test(event.code)) || isHistory || isTaskList || browserKeys.test(event.code)
  }
  addEventListener('keydown', (event) => isBrowsers(event) && takeFromBrowser(event), true)
  // Two fingers on a touchpad come as this too.
  addEventListener('wheel', (event) => event.ctrlKey && takeFromBrowser(event), { capture: true, passive: false })
}

/** For the program's own pages. The same holds. */
export function showIcon(address: string): void {
  const add = () => {
    if (self !== top || document.querySelector('link[rel=icon]')) return
    document.head?.append(Object.assign(document.createElement('link'), { rel: 'icon', href: address }))
  }
  addEventListener('DOMContentLoaded', add)
  add()
}
