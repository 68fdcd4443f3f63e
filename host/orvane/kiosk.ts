import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import type { Display, Rect, Win, WindowOptions } from '../shell/shell.ts'
import { findEditor, intersects, sameRect } from './displays.ts'
import { createPanicShortcut } from './panicShortcut.ts'

export interface KioskDecision {
  kiosk: boolean
  refusal?: 'no-such-display' | 'would-cover-editor'
}
interface KioskTarget {
  target: Display | null
  editorDisplayId: string | null
  editorBounds: Rect | null
  allowEditorDisplay: boolean
}
export interface KioskPlan {
  options: Omit<WindowOptions, 'url'>
  display: Display
  displayId: string
  displayName: string
}
interface KioskBinding {
  destinationId: string
  win: Win
  plan: KioskPlan
  allowEditorDisplay: boolean
  /** A place that the window system insists on: asking again would only make the window jump for ever. */
  insistedBounds: Rect | null
}

export function decideKioskTarget(asked: KioskTarget): KioskDecision {
  const { target, editorDisplayId, editorBounds, allowEditorDisplay } = asked
  if (!target) return { kiosk: false, refusal: 'no-such-display' }
  if (allowEditorDisplay) return { kiosk: true }
  const holdsEditor =
    editorDisplayId === String(target.id) || (editorBounds !== null && intersects(editorBounds, target.bounds))
  return holdsEditor ? { kiosk: false, refusal: 'would-cover-editor' } : { kiosk: true }
}

export const buildNativeDisplayWindowOptions = (display: Display): KioskPlan => ({
  options: { bounds: display.bounds, show: false, focus: false, background: '#000000' },
  display,
  displayId: String(display.id),
  displayName: display.label || 'the second display',
})

const demotedSize = { width: 1280, height: 720 }
function centredIn(area: Rect): Rect {
  const width = Math.min(demotedSize.width, area.width)
  const height = Math.min(demotedSize.height, area.height)
  const x = area.x + Math.round((area.width - width) / 2)
  return { x, y: area.y + Math.round((area.height - height) / 2), width, height }
}

/** Windows that cover a whole display, and stay over it whatever happens to the displays. */
export function createKiosk(host: Pick<Host, 'shell' | 'mainWindow'>, closeAllOutputWindows: () => Promise<void>) {
  const { shell } = host
  const kioskWindows = new Map<string, KioskBinding>()
  const panicShortcut = createPanicShortcut({
    register: (keys, run) => shell.shortcuts.add(keys, run),
    unregister: (keys) => shell.shortcuts.remove(keys),
    onPanic: () => void closeAllOutputWindows(),
  })
  const isCurrent = (binding: KioskBinding) =>
    kioskWindows.get(binding.destinationId) === binding && !binding.win.destroyed
  const forget = (binding: KioskBinding) => {
    if (kioskWindows.get(binding.destinationId) === binding) kioskWindows.delete(binding.destinationId)
    void panicShortcut.sync(kioskWindows.size)
  }
  const reportKioskState = ({ destinationId, plan }: KioskBinding, covering: boolean, disconnected = false) =>
    broadcastToAllWindows(shell, desktopApi.orvanePopout.onOutputDisplayState, {
      destinationId,
      displayName: plan.displayName,
      covering,
      disconnected,
    })

  async function demoteKioskToWindow(binding: KioskBinding): Promise<void> {
    forget(binding)
    const { win } = binding
    if (win.destroyed) return
    const displays = await shell.displays()
    await win.fullScreen(null)
    await win.onTop(false)
    const primary = displays.find((display) => display.primary) ?? displays[0]
    if (primary) await win.setBounds(centredIn(primary.workArea))
    reportKioskState(binding, false, true)
  }

  async function cover(binding: KioskBinding, { bounds }: Display): Promise<boolean> {
    const { win, plan } = binding
    const before = await win.bounds()
    if (sameRect(before, bounds)) return true
    if (binding.insistedBounds && sameRect(before, binding.insistedBounds)) return false
    await win.fullScreen(plan.display)
    const after = await win.bounds()
    binding.insistedBounds = sameRect(after, bounds) ? null : after
    return binding.insistedBounds === null
  }

  async function reapplyKioskBounds(binding: KioskBinding): Promise<void> {
    const displays = await shell.displays()
    const target = displays.find(({ id }) => String(id) === binding.plan.displayId)
    if (!target || !isCurrent(binding)) return
    const editor = await findEditor(host.mainWindow(), displays)
    const { allowEditorDisplay, plan } = binding
    const decision = decideKioskTarget({
      target,
      editorDisplayId: editor?.display?.id ?? null,
      editorBounds: editor?.display?.bounds ?? null,
      allowEditorDisplay,
    })
    if (!decision.kiosk) {
      console.warn(
        `[kiosk] display=${plan.displayId} now overlaps the editor — demoting to a window rather than covering it`,
      )
      return demoteKioskToWindow(binding)
    }
    if (!sameRect(plan.display.bounds, target.bounds)) binding.insistedBounds = null
    plan.display = target
    const covering = await cover(binding, target)
    if (isCurrent(binding)) reportKioskState(binding, covering)
  }

  const quietly = (work: Promise<void>) =>
    void work.catch((error: unknown) => console.error('[kiosk] The window could not be placed:', error))
  function installKioskDisplayWatcher(): void {
    shell.on('displays', (displays) => {
      for (const binding of Array.from(kioskWindows.values())) {
        const isThere = displays.some(({ id }) => String(id) === binding.plan.displayId)
        quietly(isThere ? reapplyKioskBounds(binding) : demoteKioskToWindow(binding))
      }
    })
  }
  installKioskDisplayWatcher()

  return {
    isKiosk: (destinationId: string): boolean => kioskWindows.has(destinationId),
    panicShortcut,
    /** Still hidden. `reveal` shows it once its page is there. */
    async applyKioskWindow(win: Win, destinationId: string, plan: KioskPlan, allowEditorDisplay: boolean) {
      const binding: KioskBinding = { destinationId, win, plan, allowEditorDisplay, insistedBounds: null }
      kioskWindows.set(destinationId, binding)
      win.on('closed', () => forget(binding))
      await panicShortcut.sync(kioskWindows.size)
      await win.fullScreen(plan.display)
      await win.onTop(true)
      return {
        async reveal(): Promise<void> {
          await win.show({ focus: false })
          reportKioskState(binding, await cover(binding, plan.display))
          const recheck = () => isCurrent(binding) && quietly(reapplyKioskBounds(binding))
          win.on('bounds', recheck)
        },
      }
    },
  }
}
