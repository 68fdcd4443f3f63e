import type { AudioSinkPlan } from '../../../bridge/audioPlans.ts'
import { desktopApi } from '../../../bridge/contract.ts'
import { createMeter } from './audioGraph.ts'
import { captureBlocks, ensureAudioWorkletModule } from './blockCapture.ts'

export interface SinkHealth {
  sinkId: string
  requestedDeviceId: string | null
  fellBackToSystemDefault: boolean
  wireUnavailable?: string
  wireBlocksPosted?: number
}
export interface Sink {
  /** All that is routed to it is summed here. */
  readonly analyser: AnalyserNode
  /** `isActive`: something is routed to it. */
  follow(plan: AudioSinkPlan, isActive: boolean): void
  health(): SinkHealth
  destroy(): void
}

const pageId = Math.random().toString(36).slice(2)
const outputs = () => globalThis.desktopAPI?.orvanePopout

/** Plays out of a device of this machine, and out of the system's default while that is away. */
export function createDeviceSink(context: AudioContext, sinkId: string): Sink {
  const analyser = createMeter(context)
  const { stream } = analyser.connect(context.createMediaStreamDestination()) as MediaStreamAudioDestinationNode
  const element: HTMLAudioElement = Object.assign(new Audio(), { srcObject: stream, hidden: true })
  document.body.append(element)
  let appliedDeviceId: string | null | undefined
  let [fellBack, warnedFallback] = [false, false]
  let applying = Promise.resolve()

  async function moveToDevice(): Promise<void> {
    try {
      // Asked for the one it has, the browser says yes without looking.
      const devices = appliedDeviceId ? await navigator.mediaDevices.enumerateDevices() : []
      if (appliedDeviceId && !devices.some(({ deviceId }) => deviceId === appliedDeviceId)) throw new Error('gone')
      await element.setSinkId(appliedDeviceId ?? '')
      fellBack = false
    } catch {
      fellBack = Boolean(appliedDeviceId)
      if (fellBack && !warnedFallback)
        console.warn(`[audio] output device for "${sinkId}" is gone — using the system default`)
      warnedFallback ||= fellBack
      await element.setSinkId('').catch(() => {})
    }
    // Not before: its first moment would come out of the wrong speakers.
    if (element.srcObject) element.play().catch(() => {})
  }
  const applyDevice = () => void (applying = applying.then(moveToDevice))
  navigator.mediaDevices.addEventListener('devicechange', applyDevice)

  return {
    analyser,
    follow({ deviceId }) {
      if (deviceId === appliedDeviceId) return
      appliedDeviceId = deviceId
      applyDevice()
    },
    health: () => ({ sinkId, requestedDeviceId: appliedDeviceId ?? null, fellBackToSystemDefault: fellBack }),
    destroy() {
      navigator.mediaDevices.removeEventListener('devicechange', applyDevice)
      analyser.disconnect()
      element.srcObject = null
      element.remove()
    },
  }
}

/** Sends its sound to the host, which mixes it into the output of the same id. Idle, it sends nothing. */
export function createWireSink(context: AudioContext, sinkId: string): Sink {
  const analyser = createMeter(context)
  const state = { isLoaded: false, wireActive: false, isGone: false, wireError: '', wireBlocks: 0 }
  let stopCapture: (() => void) | null = null

  function syncWireActive(): void {
    if (!state.isLoaded || state.isGone || !state.wireActive) {
      stopCapture?.()
      stopCapture = null
      return
    }
    const fields = { destinationId: sinkId, producerId: `${pageId}:${sinkId}` }
    const onCount = (blocks: number) => void (state.wireBlocks = blocks)
    stopCapture ??= captureBlocks(analyser, { member: desktopApi.orvanePopout.sendAudioBlock, fields, onCount })
  }
  const buildWireNode = () =>
    ensureAudioWorkletModule(context)
      .then(() => {
        state.isLoaded = true
        syncWireActive()
      })
      .catch((error: Error) => {
        state.wireError = error.message
        console.warn(`[audio] "${sinkId}" cannot carry audio — ${error.message}`)
      })
      .finally(() => state.isGone || outputs()?.reportAudioUnavailable(sinkId, state.wireError || null))
  void buildWireNode()

  return {
    analyser,
    follow(_plan, isActive) {
      state.wireActive = isActive
      syncWireActive()
    },
    health: () => ({
      sinkId,
      requestedDeviceId: null,
      fellBackToSystemDefault: false,
      wireBlocksPosted: state.wireBlocks,
      ...(state.wireError && { wireUnavailable: state.wireError }),
    }),
    destroy() {
      state.isGone = true
      syncWireActive()
      outputs()?.reportAudioUnavailable(sinkId, null)
    },
  }
}
