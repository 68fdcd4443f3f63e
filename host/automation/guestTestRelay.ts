import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'

/** Pages that stand in for a remote guest, and for an output that shows one. */
const routes = { guest: '/guest-harness', output: '/guest-output-harness' }
const size = { width: 1280, height: 720 }

/** Lets a test's pages play remote guests to each other. Only for runs that a test drives. */
export function registerGuestTestRelay({
  router,
  shell,
  pageAddress,
}: Pick<Host, 'router' | 'shell' | 'pageAddress'>): void {
  const { testRelay } = desktopApi.guests
  const lastData = new Map<string, unknown>()
  const harness: Win[] = []
  const open = async (route: string, query: Record<string, string>, offscreen: boolean) => {
    const url = pageAddress(`${route}?${new URLSearchParams(query).toString()}`)
    harness.push(await shell.open({ url, bounds: size, show: false, focus: false, offscreen }))
  }
  router.listen(testRelay.publish, (_from, channel, data) => {
    if (!channel) return
    lastData.set(channel, data)
    broadcastToAllWindows(shell, testRelay.onMessage, { channel, data })
  })
  router.handle(testRelay.read, (_from, channel) => lastData.get(channel) ?? null)
  router.handle(testRelay.openGuest, (_from, channel) => open(routes.guest, { channel }, false))
  router.handle(testRelay.openOutput, (_from, session, slot) =>
    open(routes.output, { session, slot: String(slot) }, true),
  )
  router.handle(testRelay.closeHarness, async () => {
    lastData.clear()
    await Promise.all(harness.splice(0).map((win) => win.close(true)))
  })
}
