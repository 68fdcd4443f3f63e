import { internalApi } from '../bridge/contract.ts'
import type { Host } from './host.ts'
import { sendIfAlive } from './ipc/router.ts'
import { pause } from './pause.ts'
import type { Win } from './shell/shell.ts'

const checkAfterMs = 5000
/** The page itself comes with a first frame, which says nothing about whether its scripts run. */
const isFilled = 'Boolean(document.querySelector("#root > :not(#first-frame, link)"))'

async function checkWindow(win: Win): Promise<void> {
  const reload = async (reason: string) => {
    if (win.destroyed) return
    console.warn(`[wake] A window ${reason} and is reloaded.`)
    await win.reload().catch(() => {})
  }
  try {
    await win.run('document.visibilityState')
  } catch {
    return reload('does not answer after waking')
  }
  sendIfAlive(win, internalApi.systemWake)
  await pause(checkAfterMs)
  if (win.destroyed) return
  const filled = await win.run(isFilled).catch(() => null)
  if (filled === null) await reload('does not answer 5 s after waking')
  else if (!filled) await reload('looks empty 5 s after waking')
}

/** A page can come back grey from the machine's sleep. Outside pages and games are left alone. */
export function registerWake({ shell }: Pick<Host, 'shell'>): void {
  let asleepSince = 0
  shell.on('suspend', () => {
    asleepSince = Date.now()
    console.log('[wake] The system goes to sleep.')
  })
  shell.on('resume', () => {
    const seconds = asleepSince ? Math.round((Date.now() - asleepSince) / 1000) : 0
    console.log(`[wake] The system slept for about ${seconds} s.`)
    for (const win of shell.windows()) if (win.trust === 'own' && !win.destroyed) void checkWindow(win)
  })
}
