import type { Host } from '../host.ts'

/** Only for runs that a test drives: in any other, nothing of it is even loaded. */
export function registerAutomation(host: Host): void {
  if (!host.launch.isTest) return
  host.onMainWindow((win) => {
    // Not before the first page stands: how fast the program starts is measured in such runs as well.
    const stopWaiting = win.on('loaded', () => {
      stopWaiting()
      void import('./openToDriver.ts').then(({ openToDriver }) => openToDriver(host))
    })
  })
}
