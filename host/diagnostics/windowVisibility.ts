import type { Shell, Win, WindowState } from '../shell/shell.ts'

export interface VisibilityInputs {
  shown: boolean
  minimized: boolean
  screenLocked: boolean
  suspended: boolean
}
export const isWindowVisible = ({ shown, minimized, screenLocked, suspended }: VisibilityInputs): boolean =>
  shown && !minimized && !screenLocked && !suspended

export interface WindowVisibilityPublisher {
  current(): boolean
  refresh(): Promise<void>
  dispose(): void
}
export interface WindowVisibilityOptions {
  win: Win
  /** Tells of the screen's lock and of sleep. */
  powerMonitor: Pick<Shell, 'on'>
  send: (visible: boolean) => void
  /** For a window that tests keep hidden. */
  assumeShown?: boolean
}

/** Tells a page whether it can really be seen: it runs unthrottled, so it always believes so itself. */
export function createWindowVisibilityPublisher(options: WindowVisibilityOptions): WindowVisibilityPublisher {
  const { win, powerMonitor, send, assumeShown = false } = options
  const inputs: VisibilityInputs = { shown: assumeShown, minimized: false, screenLocked: false, suspended: false }
  let last = isWindowVisible(inputs)

  const change = (changed: Partial<VisibilityInputs>) => {
    Object.assign(inputs, changed)
    const visible = isWindowVisible(inputs)
    if (win.destroyed || visible === last) return
    last = visible
    send(visible)
  }
  const takeState = (state: WindowState) =>
    change({ shown: assumeShown || state !== 'hidden', minimized: state === 'minimized' })
  const refresh = async () => {
    if (!win.destroyed) await win.state().then(takeState, () => {})
  }
  const ends = [
    win.on('state', takeState),
    powerMonitor.on('lock', () => change({ screenLocked: true })),
    powerMonitor.on('unlock', () => change({ screenLocked: false })),
    powerMonitor.on('suspend', () => change({ suspended: true })),
    powerMonitor.on('resume', () => change({ suspended: false })),
  ]
  void refresh()
  return {
    current: () => last,
    refresh,
    dispose() {
      for (const end of ends) end()
    },
  }
}
