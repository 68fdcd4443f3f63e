import type { BridgeObject } from '../../bridge/members.ts'
import { desktopApi } from '../../bridge/contract.ts'
import type { Router } from '../ipc/router.ts'

const keptLatencies = 4000

export type AudioTestBlock = Parameters<BridgeObject<typeof desktopApi.audioSpike>['sendBlock']>[0]
export interface AudioTestSender {
  /** What the outputs' mix would do to this destination. */
  wireGain: () => number
  send: (block: AudioTestBlock, gain: number) => Promise<void>
}

/** Measures how long a page's sound takes to an output's sender. Only for runs that a test drives. */
export function registerAudioRelay(
  router: Router,
  /** Null while no sender is open for the destination. */
  senderOf: (destinationId: string) => AudioTestSender | null,
) {
  const counts = { received: 0, dropped: 0, errored: 0 }
  const latenciesMs: number[] = []
  const busy = new Set<string>()

  router.listen(desktopApi.audioSpike.sendBlock, async (_from, block) => {
    const { destinationId, sentAtMs } = block
    const sender = senderOf(destinationId)
    if (!sender || busy.has(destinationId)) {
      counts.dropped++
      return
    }
    busy.add(destinationId)
    try {
      await sender.send(block, sender.wireGain())
      counts.received++
      latenciesMs.push(Date.now() - sentAtMs)
      if (latenciesMs.length > keptLatencies) latenciesMs.shift()
    } catch {
      counts.errored++
    } finally {
      busy.delete(destinationId)
    }
  })
  return {
    getStats() {
      const sorted = latenciesMs.toSorted((one, other) => one - other)
      const count = sorted.length
      const mean = sorted.reduce((sum, latency) => sum + latency, 0) / count
      return {
        ...counts,
        latencyMsMean: count ? Number(mean.toFixed(2)) : null,
        latencyMsP95: sorted[Math.min(Math.trunc(count * 0.95), count - 1)] ?? null,
        latencyMsSamples: count,
      }
    },
    resetStats() {
      Object.assign(counts, { received: 0, dropped: 0, errored: 0 })
      latenciesMs.splice(0)
    },
  }
}
