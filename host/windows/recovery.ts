import { internalApi } from '../../bridge/contract.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { pause } from '../pause.ts'
import type { Shell, Win } from '../shell/shell.ts'
import { flushEditor } from '../shutdown.ts'

export const hangGraceMs = 3000
/** A machine that is busy elsewhere can stop a page for some seconds. */
export const lastingHangMs = 10_000

interface RecoveryNeeds {
  shell: Pick<Shell, 'dialogs'>
  isQuitting: () => boolean
}

/** The page may be in the middle of long work that a new start would throw away: only the person can tell. */
const mayLoadAnew = async ({ dialogs }: RecoveryNeeds['shell']) =>
  (await dialogs.ask({
    title: 'Hesk Editor',
    message: 'The editor does not answer.',
    detail: 'Loading it anew takes some seconds and can lose the last change. The outputs keep their picture.',
    buttons: ['Wait', 'Load anew'],
    defaultButton: 0,
    cancelButton: 0,
  })) === 1

/** Brings a vanished or hung page of the editor back. */
export function recoverPage(win: Win, { shell, isQuitting }: RecoveryNeeds): void {
  let isAsking = false
  const reload = () => win.reload().catch((error) => win.destroyed || console.error('[window] Reload failed:', error))
  const offerReload = async () => {
    if (isAsking) return
    isAsking = true
    const isWanted = await mayLoadAnew(shell).finally(() => (isAsking = false))
    if (!isWanted || win.destroyed) return
    // It may have come back while the question stood there.
    await flushEditor(win)
    await reload()
  }

  win.on('crashed', ({ reason }) => {
    console.error(`[window] The page's process ended (${reason}).`)
    if (!isQuitting()) void reload()
  })
  win.on('hung', async () => {
    console.warn('[window] The page does not answer.')
    await pause(hangGraceMs)
    if (win.destroyed || isQuitting()) return
    try {
      const isBack = await Promise.race([win.run('1+1').then(() => true), pause(lastingHangMs)])
      if (isBack) sendIfAlive(win, internalApi.systemWake)
      else if (!isQuitting()) await offerReload()
    } catch {
      if (win.destroyed) return
      console.error('[window] The page still does not answer and is reloaded.')
      await reload()
    }
  })
  win.on('responsive', () => console.log('[window] The page answers again.'))
}
