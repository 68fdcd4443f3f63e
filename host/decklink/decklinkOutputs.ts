import type { DecklinkDevice, DecklinkOptions } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { LastSecond } from '../orvane/paintStatistics.ts'
import type { RenderWindowHandle } from '../orvane/renderWindows.ts'
import type { AttachedSender, SenderGround, SinkOutputs } from '../orvane/sinkOutputs.ts'
import type { OnStats } from '../orvane/sinkStatistics.ts'
import { osrCommitMode } from '../orvane/windowCapture.ts'
import type { Win } from '../shell/shell.ts'
import type { DecklinkBridge } from './decklinkAddon.ts'
import { attachDecklinkSender, type DecklinkSender } from './decklinkOffscreen.ts'
import { buildDecklinkDiagnostics, type DecklinkTimelineReport } from './timeline/decklinkTimeline.ts'
import { extendTickReport, type TickDiagnosticsReport } from './timeline/records.ts'

const api = desktopApi.orvanePopout

async function listDevices(loadDecklink: () => Promise<DecklinkBridge>): Promise<DecklinkDevice[]> {
  try {
    const card = await loadDecklink()
    const devices = await card.listDevices()
    return await Promise.all(devices.map(async (one) => ({ ...one, modes: await card.listSupportedModes(one.index) })))
  } catch (error) {
    console.warn('[decklink] listDecklink failed:', (error as Error).message)
    return []
  }
}

export function registerDecklinkOutputs(
  { router }: Host,
  sinks: SinkOutputs,
  loadDecklink: () => Promise<DecklinkBridge>,
): void {
  const running = new Map<string, { sender: DecklinkSender; opts: DecklinkOptions; zeroCopy: boolean }>()
  /** One card drives one window, however many outputs share it. */
  const cardTickOwners = new WeakMap<Win, string>()
  const tickReports = new WeakMap<Win, TickDiagnosticsReport>()

  async function attach(id: string, opts: DecklinkOptions, ground: SenderGround): Promise<AttachedSender> {
    const transparent = opts.keying === 'external'
    const zeroCopy = sinks.sharedTextureCapture(opts.sharedTexture) && !(transparent && opts.premultiply)
    const [ticks, forwarded] = [new LastSecond(), new LastSecond()]
    const onStats: OnStats = (stats) => {
      const now = performance.now()
      ground.onStats({ ...stats, tickJsPerSec: ticks.count(now), tickSentPerSec: forwarded.count(now) })
    }
    const onFrameTick = ({ win }: RenderWindowHandle) => {
      ticks.note(performance.now())
      const owner = win && cardTickOwners.get(win)
      if (!win || (owner && owner !== id && running.has(owner))) return
      cardTickOwners.set(win, id)
      if (sendIfAlive(win, api.onCardTick)) forwarded.note(performance.now())
    }
    const setup = {
      ...opts,
      card: await loadDecklink(),
      audio: process.env.HESK_DECKLINK_AUDIO !== '0',
      onStats,
      onFrameTick,
    }
    const acquire = ground.acquirer({ transparent, diagnostic: opts.diagnostic, sharedTexture: zeroCopy })
    const sender = await attachDecklinkSender(acquire, setup)
    running.set(id, { sender, opts, zeroCopy })
    const close = () => {
      running.delete(id)
      return sender.close()
    }
    return { window: sender.window, sendAudio: sender.sendAudio, close }
  }

  function reportTimeline(destinationId: string): DecklinkTimelineReport | null {
    const { sender, opts, zeroCopy = null } = running.get(destinationId) ?? {}
    if (!sender || !opts) return null
    const { win } = sender.window
    const tick = (win && tickReports.get(win)) ?? null
    const header = {
      displayMode: opts.displayMode ?? null,
      keying: opts.keying ?? null,
      zeroCopy,
      transport: sender.transport,
      armedOutputs: sinks.boundIds(),
      osrFrameRate: sender.osrFrameRate(),
      osrModeFrameRate: sender.modeFrameRate,
      osrCommitMode: osrCommitMode(),
      genlockOverride: sender.genlockOverride(),
      rendererBackend: tick?.rendererBackend ?? null,
    }
    return buildDecklinkDiagnostics({ destinationId, header, tick, ...sender.timeline() })
  }

  router.handle(api.listDecklinkDevices, () => listDevices(loadDecklink))
  router.handle(api.startDecklink, (_from, id, opts) =>
    sinks
      .start(id, opts, (ground) => attach(id, opts, ground))
      .catch((error: Error) => {
        if (!/EnableVideoOutput/i.test(error.message)) throw error
        throw new Error(
          `${error.message} — this connector may be inactive in the DeckLink profile; change it in Blackmagic Desktop Video Setup`,
        )
      }),
  )
  router.handle(api.stopDecklink, (_from, id) => sinks.stop(id))
  router.handle(api.decklinkTimeline, (_from, id) => reportTimeline(id))
  router.listen(api.reportTickDiagnostics, ({ win }, report) => {
    tickReports.set(win, extendTickReport(tickReports.get(win), report))
  })
}
