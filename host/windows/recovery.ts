import { internalApi } from '../../bridge/contract.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { pause } from '../pause.ts'
import type { Win } from '../shell/shell.ts'

export const hangGraceMs = 3000

/** Brings a vanished or hung page of the editor back. */
export function recoverPage(win: Win, isQuitting: () => boolean): void {
  const reload = () => win.reload().catch((error) => win.destroyed || console.error('[window] Reload failed:', error))

  win.on('crashed', ({ reason }) => {
    console.error(`[window] The page's process ended (${reason}).`)
    if (!isQuitting()) void reload()
  })
  win.on('hung', async () => {
    console.warn('[window] The page does not answer.')
    await pause(hangGraceMs)
    if (win.destroyed || isQuitting()) return
    try {
      await win.run('1+1')
      sendIfAlive(win, internalApi.systemWake)
    } catch {
      if (win.destroyed) return
      console.error('[window] The page still does not answer and is reloaded.')
      await reload()
    }
  })
  win.on('responsive', () => console.log('[window] The page answers again.'))
}
