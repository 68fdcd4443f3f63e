import type { SenderOptions, StartedAnswer } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import type { SendAudio } from '../audio/ndiAudioWire.ts'
import type { OutputAudio } from '../audio/outputAudio.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import type { Bindings } from './bindings.ts'
import type { OffscreenWindows } from './offscreenWindows.ts'
import type { OsrOutputIdentity, RenderWindowAcquirer } from './osrAcquire.ts'
import type { CaptureSpec } from './paintFrame.ts'
import type { RenderWindowHandle } from './renderWindows.ts'
import type { OnStats } from './sinkStatistics.ts'

/** A device or an encoder that is fed by a window. */
export interface AttachedSender {
  window: RenderWindowHandle
  /** Without it the output gets no audio wire. */
  sendAudio?: SendAudio | undefined
  close: () => Promise<void>
}
export interface SenderGround {
  acquirer: (identity?: Omit<OsrOutputIdentity, 'renderKey'>) => RenderWindowAcquirer
  onStats: OnStats
}
export type InTurn = <Answer>(destinationId: string, work: () => Promise<Answer>) => Promise<Answer>

const positive = (value: unknown, otherwise: number) => (typeof value === 'number' && value > 0 ? value : otherwise)

/** What every kind of output without a display has in common: its start, its stop, its window and its sound. */
export function createSinkOutputs(
  { shell, launch }: Pick<Host, 'shell' | 'launch'>,
  parts: { bindings: Bindings; audio: OutputAudio; windows: OffscreenWindows; inTurn: InTurn },
) {
  const { bindings, audio, windows, inTurn } = parts
  // Encoders and devices share one colour between two pixels.
  const scaled = (side: number) => Math.max(2, 2 * Math.round((side * launch.outputResolution) / 2))

  async function end(destinationId: string): Promise<void> {
    audio.closeNdiAudioWire(destinationId)
    await bindings.unbindDestination(destinationId).finally(audio.broadcastAudioPlans)
  }

  return {
    boundIds: (): string[] => Array.from(bindings.all.keys()),
    sharedTextureCapture: windows.sharedTextureCapture,
    captureOf: ({ width, height, fps }: SenderOptions): CaptureSpec => ({
      width: scaled(positive(width, 1920)),
      height: scaled(positive(height, 1080)),
      fps: positive(fps, 30),
    }),

    start: (
      destinationId: string,
      { renderKey }: Pick<SenderOptions, 'renderKey'>,
      attach: (ground: SenderGround) => Promise<AttachedSender>,
    ): Promise<StartedAnswer> =>
      inTurn(destinationId, async () => {
        if (bindings.get(destinationId)) return { ok: true, alreadyOpen: true }
        const { window, close, sendAudio } = await attach({
          acquirer: (identity) =>
            windows.osrOutputAcquire({ ...identity, renderKey: renderKey || `dest:${destinationId}` }),
          onStats: (stats) =>
            broadcastToAllWindows(shell, desktopApi.orvanePopout.onOutputStats, { destinationId, ...stats }),
        })
        bindings.bindDestination(destinationId, window, close)
        if (sendAudio) {
          audio.openNdiAudioWire(destinationId, sendAudio)
          audio.broadcastAudioPlans()
        }
        return { ok: true, alreadyOpen: false }
      }),

    /** `isMeant` is asked when its turn has come: by then the output may have been started anew. */
    stop: (destinationId: string, isMeant = () => true): Promise<{ ok: true }> =>
      inTurn(destinationId, async () => {
        if (isMeant()) await end(destinationId)
        return { ok: true }
      }),
  }
}
export type SinkOutputs = ReturnType<typeof createSinkOutputs>
