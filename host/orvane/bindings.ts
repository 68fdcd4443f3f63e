import { desktopApi } from '../../bridge/contract.ts'
import { isControlOnly, type OutputSlidePayload } from '../../src/layers/renderState.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows, sendIfAlive } from '../ipc/router.ts'
import type { RenderWindowHandle } from './renderWindows.ts'

interface OutputBinding {
  key: string
  handle: RenderWindowHandle
  /** Stops what is fed by the window's pictures. */
  closeSink?: () => Promise<void>
}

const api = desktopApi.orvanePopout
const isPicture = ({ slideId, thumbnailUrl, qrFullscreen, renderState: state }: OutputSlidePayload) =>
  Boolean(slideId || thumbnailUrl || qrFullscreen || state?.layers.length || state?.overlayLayers?.length)

export type Bindings = ReturnType<typeof createBindings>

/** Which window paints which output, and the last picture that each window got. */
export function createBindings(
  { shell, isQuitting }: Pick<Host, 'shell' | 'isQuitting'>,
  onWindowGone: (destinationId: string) => void,
) {
  const outputBindings = new Map<string, OutputBinding>()
  const lastPayloadByKey = new Map<string, OutputSlidePayload>()
  const forgetUnused = (key: string) => {
    if (!Array.from(outputBindings.values()).some((binding) => binding.key === key)) lastPayloadByKey.delete(key)
  }
  const reportClosed = (destinationId: string) => {
    // What the program closes as it ends has to be on again at the next start.
    if (!isQuitting()) broadcastToAllWindows(shell, api.onPopoutClosed, { destinationId })
  }

  async function unbindDestination(destinationId: string): Promise<void> {
    const binding = outputBindings.get(destinationId)
    if (!binding) return
    outputBindings.delete(destinationId)
    try {
      await binding.closeSink?.()
    } finally {
      binding.handle.release()
      forgetUnused(binding.key)
    }
  }

  /** Nobody asked the console first, so it is told. */
  async function closeOutputWindow(destinationId: string): Promise<void> {
    if (!outputBindings.has(destinationId)) return
    await unbindDestination(destinationId)
    reportClosed(destinationId)
  }

  return {
    all: outputBindings as ReadonlyMap<string, OutputBinding>,
    get: (destinationId: string): OutputBinding | undefined => outputBindings.get(destinationId),
    /** How many outputs show something to the room. */
    countOnAir: (): number =>
      Array.from(outputBindings.values()).filter(({ key }) => isPicture(lastPayloadByKey.get(key) ?? {})).length,
    /** By the key of a window, or by the output's own id: the console knows no keys. */
    currentPayload: (key: string): OutputSlidePayload | null =>
      lastPayloadByKey.get(outputBindings.get(key)?.key ?? key) ?? null,

    bindDestination(destinationId: string, handle: RenderWindowHandle, closeSink?: () => Promise<void>): void {
      const binding: OutputBinding = { key: handle.key, handle, ...(closeSink && { closeSink }) }
      outputBindings.set(destinationId, binding)
      handle.onClosed(() => {
        if (outputBindings.get(destinationId) === binding) outputBindings.delete(destinationId)
        lastPayloadByKey.delete(binding.key)
        closeSink?.().catch(() => {})
        handle.release()
        reportClosed(destinationId)
        onWindowGone(destinationId)
      })
      handle.onRecovery(({ phase, reason = '' }) =>
        broadcastToAllWindows(shell, api.onOutputRecovery, { destinationId, phase, reason }),
      )
    },
    unbindDestination,
    closeOutputWindow,
    async closeAllOutputWindows(): Promise<void> {
      const visible = Array.from(outputBindings).filter(([, { key }]) => key.startsWith('screen:'))
      console.log(`[kiosk] close all output windows — ${visible.length} open`)
      await Promise.all(visible.map(([destinationId]) => closeOutputWindow(destinationId)))
    },

    postSlide(destinationId: string, payload: OutputSlidePayload): void {
      const binding = outputBindings.get(destinationId)
      if (!binding) return
      if (!isControlOnly(payload)) lastPayloadByKey.set(binding.key, payload)
      if (binding.handle.sendSlidePayload) binding.handle.sendSlidePayload(payload)
      else sendIfAlive(binding.handle.win, api.onSlidePayload, payload)
    },
  }
}
