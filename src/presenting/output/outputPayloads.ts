import type { DesktopApi } from '../../../bridge/contract.ts'
import { isControlOnly, type OutputSlidePayload, type SlideRenderState } from '../../layers/renderState.ts'
import { applyVideoTransport } from './videoTransport.ts'

type PayloadApi = Pick<DesktopApi['orvanePopout'], 'onSlidePayload' | 'requestCurrentPayload'>

/** What a window is sent, and first what it missed. Anything pushed is newer than what was asked for. */
export function followPayloads(
  api: PayloadApi,
  outputKey: string | null,
  show: (payload: OutputSlidePayload) => void,
  prewarm: (state: SlideRenderState) => void = () => {},
): () => void {
  let isOver = false
  const stop = api.onSlidePayload((payload) => {
    if (payload.prewarmState) prewarm(payload.prewarmState)
    applyVideoTransport(payload.transport)
    if (isControlOnly(payload)) return
    isOver = true
    show(payload)
  })
  if (outputKey)
    api.requestCurrentPayload(outputKey).then(
      (payload) => {
        if (payload && !isOver && !isControlOnly(payload)) show(payload)
      },
      // The next slide comes by itself.
      () => {},
    )
  return () => {
    isOver = true
    stop()
  }
}
