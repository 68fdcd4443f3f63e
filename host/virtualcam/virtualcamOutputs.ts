import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import type { SinkOutputs } from '../orvane/sinkOutputs.ts'
import { createVirtualcamLoader, idleStatus } from './virtualcamAddon.ts'
import { attachVirtualcamSender, type VirtualcamSender } from './virtualcamOffscreen.ts'

const api = desktopApi.orvanePopout
const extensionsPane = 'x-apple.systempreferences:com.apple.LoginItems-Settings.extension'
const notArmed = { ok: false, reason: 'not-armed', message: 'That camera output is not armed.', streamName: '' }

export function registerVirtualcamOutputs({ router, launch, shell }: Host, sinks: SinkOutputs): void {
  const { loadVirtualcam, tryLoadVirtualcam } = createVirtualcamLoader(launch)
  const virtualcamSenders = new Map<string, VirtualcamSender | null>()

  router.handle(api.startVirtualcam, (_from, id, opts) =>
    sinks.start(id, opts, async ({ acquirer, onStats }) => {
      // Two pictures in one camera would flicker, and the first to stop would close it for both.
      if (virtualcamSenders.size) throw new Error('Another output feeds the camera already. Turn that one off first.')
      virtualcamSenders.set(id, null)
      try {
        const setup = { camera: await loadVirtualcam(), onStats, ...sinks.captureOf(opts) }
        const sender = await attachVirtualcamSender(acquirer(), setup)
        virtualcamSenders.set(id, sender)
        return { ...sender, close: () => sender.close().finally(() => virtualcamSenders.delete(id)) }
      } catch (error) {
        virtualcamSenders.delete(id)
        throw error
      }
    }),
  )
  router.handle(api.stopVirtualcam, (_from, id) => sinks.stop(id))
  router.handle(api.reconnectVirtualcam, (_from, id) => virtualcamSenders.get(id)?.reconnect() ?? notArmed)
  router.handle(api.virtualcamStatus, () =>
    tryLoadVirtualcam().then(
      (camera) => ({ ...camera.extensionStatus(), available: true }),
      ({ message }: Error) => ({ ...idleStatus, available: false, message }),
    ),
  )
  router.handle(api.activateVirtualcam, async () => {
    ;(await tryLoadVirtualcam()).activateExtension()
    return { ok: true as const }
  })
  router.handle(api.deactivateVirtualcam, async () => {
    ;(await tryLoadVirtualcam()).deactivateExtension()
    return { ok: true as const }
  })
  router.handle(api.openCameraExtensionSettings, () => {
    if (process.platform !== 'darwin') return { ok: false, message: 'Camera extensions are a macOS feature.' }
    return shell.system.openAddress(extensionsPane).then(
      () => ({ ok: true, message: '' }),
      ({ message }: Error) => ({ ok: false, message }),
    )
  })
}
