import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import type { SinkOutputs } from '../orvane/sinkOutputs.ts'
import { loadNdi } from './ndiBindings.ts'
import { attachNdiSender } from './ndiSender.ts'

const api = desktopApi.orvanePopout

export function registerNdiOutputs({ router, launch }: Host, sinks: SinkOutputs): void {
  router.handle(api.startNdi, (_from, id, opts) =>
    sinks.start(id, opts, async ({ acquirer, onStats }) => {
      const [name, alpha] = [opts.sourceName?.trim() || 'Hesk Editor', opts.alpha === true]
      const setup = { ndi: await loadNdi(launch), name, alpha, onStats, ...sinks.captureOf(opts) }
      return attachNdiSender(acquirer({ transparent: alpha }), setup)
    }),
  )
  router.handle(api.stopNdi, (_from, id) => sinks.stop(id))
}
