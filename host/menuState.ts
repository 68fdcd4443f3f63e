import type { MenuState } from '../bridge/areas/app.ts'
import { desktopApi, internalApi } from '../bridge/contract.ts'
import type { Host } from './host.ts'
import { broadcastToAllWindows } from './ipc/router.ts'
import type { Win } from './shell/shell.ts'

/** What pages report about the account and the recorder, for the menu bars of all windows. */
export function registerMenuState({ router, shell }: Pick<Host, 'router' | 'shell'>): void {
  const followed = new WeakSet<Win>()
  let state: MenuState = { isAdmin: false, isRecording: false }
  let recorder: Win | null = null

  const change = (changed: Partial<MenuState>) => {
    state = { ...state, ...changed }
    broadcastToAllWindows(shell, internalApi.menuState, state)
  }
  /** A recorder ends with its page, which can no longer say so. */
  const endWithPage = (win: Win) => {
    if (followed.has(win)) return
    followed.add(win)
    for (const event of ['newPage', 'closed'] as const) win.on(event, () => recorder === win && follow(null))
  }
  const follow = (next: Win | null) => {
    recorder = next
    change({ isRecording: next !== null })
  }
  router.listen(desktopApi.setAdminState, (_from, isAdmin) => change({ isAdmin: Boolean(isAdmin) }))
  router.listen(desktopApi.recording.notifyState, ({ win }, recorderState) => {
    follow(recorderState === 'recording' ? win : null)
    endWithPage(win)
  })
  router.handle(internalApi.getMenuState, () => state)
}
