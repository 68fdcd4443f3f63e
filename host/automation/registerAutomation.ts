import type { Host } from '../host.ts'

/** Only for runs that a test drives: in any other, nothing of it is even loaded. */
export async function registerAutomation(host: Host): Promise<void> {
  if (!host.launch.isTest) return
  const { openToDriver } = await import('./openToDriver.ts')
  openToDriver(host)
}
