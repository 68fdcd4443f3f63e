import type { CarriedBackground, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { OutputSlidePayload } from '../../../layers/renderState.ts'
import { hasPressed, ovcActivateSlide } from './activation.ts'
import { listDestinations } from '../outputs/destinations.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { busOfSource } from '../outputs/renderGroups.ts'
import { consolePorts } from '../ports.ts'
import { ownScenes } from './repost.ts'

const { getState, subscribe } = useEditorStore

/** Later on, an output that is held or has a scene of its own would bring back what the operator has cleared. */
const isUntouched = () =>
  !hasPressed() && !ownScenes.size && !getState().ovcLiveSlide && !consolePorts.audience.isViewer()

/** In the window's own storage: it outlives a crash of the page, and not the program. An arrangement repeats its slides. */
const positionKey = 'hesk-editor-slide-position'
let isFollowed = false
function followPosition(): void {
  if (isFollowed) return
  isFollowed = true
  subscribe(({ ovcLiveSlide: live }, before) => {
    if (live && live.stepIndex !== before.ovcLiveSlide?.stepIndex)
      globalThis.sessionStorage?.setItem(positionKey, String(live.stepIndex))
  })
}

const isBackground = ({ tier }: Layer) => tier === 'background'
/** The slide may have none of its own, and some outputs show none. */
function backgroundOn(payloads: OutputSlidePayload[]): CarriedBackground {
  const state = payloads.find(({ renderState }) => renderState?.layers.some(isBackground))?.renderState
  if (!state) return null
  const { layers, width, height, slideKey, ownerProjectPath: projectPath = null, backgroundSince: since } = state
  const fileId = slideKey.slice(0, slideKey.lastIndexOf(':'))
  return { layer: layers.find(isBackground)!, canvasSize: { width, height }, projectPath, fileId, since }
}

/** What the outputs show: first those that follow the program, and of them the newest. One that was held shows an older slide. */
async function readOutputs(): Promise<OutputSlidePayload[]> {
  const outputs = globalThis.desktopAPI?.orvanePopout
  const { buses = [] } = getState().ovcWorkspace ?? {}
  const rankOf = ({ renderSourceId }: OutputDestination) => Number(busOfSource(buses, renderSourceId) !== buses[0])
  const armed = listDestinations().filter(({ status }) => status === 'armed')
  const shown = await Promise.all(
    armed.map(async (output) => {
      const payload = await outputs?.requestCurrentPayload(output.id)
      return payload ? [{ payload, rank: rankOf(output) }] : []
    }),
  )
  const inOrder = shown.flat().toSorted((a, b) => a.rank - b.rank || cueOf(b.payload) - cueOf(a.payload))
  return inOrder.map(({ payload }) => payload)
}
const cueOf = ({ renderState }: OutputSlidePayload) => renderState?.cueAt ?? 0

/**
 * Outputs outlive the editor's page. Without this, "Next" would go back to the first slide in front of everybody. The
 * slide goes on as it is: its clips play on, and its words and background stay.
 */
export async function resumeSlideOnAir(): Promise<void> {
  await startOutputs()
  const position = Number(globalThis.sessionStorage?.getItem(positionKey) ?? NaN)
  followPosition()
  if (!isUntouched()) return
  const payloads = await readOutputs()
  for (const payload of payloads) {
    const { slideId, renderState } = payload
    if (!slideId || !isUntouched()) continue
    const background = backgroundOn(payloads.filter((other) => cueOf(other) === cueOf(payload)))
    await ovcActivateSlide(slideId, position, {
      origin: 'resume',
      shown: { pressedAt: renderState?.cueAt, background },
      ...(renderState?.buildStep !== undefined && { buildStep: renderState.buildStep }),
    })
  }
}
