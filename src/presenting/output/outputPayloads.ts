import type { DesktopApi } from '../../../bridge/contract.ts'
import { onLinkBreak } from '../../../bridge/linkBreaks.ts'
import {
  isControlOnly,
  type ClipTimes,
  type OutputSlidePayload,
  type SlideRenderState,
} from '../../layers/renderState.ts'
import { setInStep } from './clipsInStep.ts'
import { afterTransport, joinClips } from './joinClips.ts'
import { getLiveInputManager } from '../../services/liveInputs/liveInputManager.ts'
import { setRendererFeeds } from './rendererFrameSource.ts'
import { applyVideoTransport, type VideoTransport } from './videoTransport.ts'
import { liveValues } from '../../services/liveValues.ts'

type LiveInputs = NonNullable<OutputSlidePayload['liveInputs']>
const none: LiveInputs = { configs: [], feeds: {} }
/** A window may show several outputs, and each of them still the slide before while that is leaving. */
const liveInputs = new Map<symbol, { slideKey: string | undefined; shown: LiveInputs; leaving: LiveInputs }>()

function takeLiveInputs(output: symbol, shown: LiveInputs, slideKey: string | undefined): void {
  const before = liveInputs.get(output)
  const leaving = (before?.slideKey === slideKey ? before?.leaving : before?.shown) ?? none
  // Last, so that the newest setup of an input counts.
  liveInputs.delete(output)
  liveInputs.set(output, { slideKey, shown, leaving })
  const outputs = [...liveInputs.values()]
  const all = [...outputs.map((one) => one.leaving), ...outputs.map((one) => one.shown)]
  getLiveInputManager().setTransportConfigs(all.flatMap(({ configs }) => configs))
  setRendererFeeds(Object.assign({}, ...all.map(({ feeds }) => feeds)) as LiveInputs['feeds'])
}

type PayloadApi = Pick<DesktopApi['orvanePopout'], 'onSlidePayload' | 'requestCurrentPayload'>

/** What a window is sent, and first what it missed. Anything pushed is newer than what was asked for. */
export function followPayloads(
  api: PayloadApi,
  outputKey: string | null,
  show: (payload: OutputSlidePayload) => void,
  prewarm: (state: SlideRenderState) => void = () => {},
): () => void {
  const output = Symbol()
  let pushes = 0
  let joining: { state: SlideRenderState; times: ClipTimes } | null = null
  const join = (state: SlideRenderState, times: ClipTimes) => {
    const own = (joining = { state, times })
    const end = () => {
      if (joining === own) setInStep(true)
      if (joining === own) joining = null
    }
    void joinClips(state, () => (joining === own ? own.times : null)).then(end, end)
  }
  const take = (payload: OutputSlidePayload) => {
    liveValues.receive(payload.renderState?.liveValues ?? [])
    // Without any, those of the slide that is leaving stay as they are.
    if (payload.liveInputs) takeLiveInputs(output, payload.liveInputs, payload.renderState?.slideKey)
    const { renderState, clipTimes } = payload
    show(renderState && clipTimes ? { ...payload, renderState: { ...renderState, isJoined: true } } : payload)
    // The same picture once more, such as with the next second of a clock, doesn't end it.
    if (joining && !clipTimes && joining.state.slideKey === renderState?.slideKey) return
    joining = null
    setInStep(!clipTimes, renderState?.cueAt)
    if (renderState && clipTimes) join(renderState, clipTimes)
  }
  const stop = api.onSlidePayload((payload) => {
    if (payload.prewarmState) prewarm(payload.prewarmState)
    if (payload.transport === 'hold') setInStep(false)
    else applyVideoTransport(payload.transport)
    if (joining && payload.transport)
      joining.times = afterTransport(joining.times, joining.state, payload.transport as VideoTransport)
    if (isControlOnly(payload)) return
    pushes++
    take(payload)
  })
  const ask = () => {
    const before = pushes
    if (!outputKey) return
    api.requestCurrentPayload(outputKey).then(
      (payload) => {
        if (payload && pushes === before && !isControlOnly(payload)) take(payload)
      },
      // The next slide comes by itself.
      () => {},
    )
  }
  ask()
  const stopAsking = onLinkBreak(ask)
  return () => {
    pushes++
    stopAsking()
    liveInputs.delete(output)
    stop()
  }
}
