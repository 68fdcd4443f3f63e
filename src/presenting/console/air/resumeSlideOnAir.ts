import type { CarriedBackground, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { OutputSlidePayload } from '../../../layers/renderState.ts'
import { sameFormat } from '../../../model/canvasFormats.ts'
import { findPosition } from '../deck/playOrder.ts'
import { hasPressed, ovcActivateSlide } from './activation.ts'
import { listDestinations } from '../outputs/destinations.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { armedOnBus, busOfSource } from '../outputs/renderGroups.ts'
import { changeWorkspace } from '../outputs/workspace.ts'
import { consolePorts, type OverlayEntry } from '../ports.ts'
import { overlaysToKeep, takeUpOverlays } from './overlayBundle.ts'
import { isTimedOverlay } from './overlays.ts'
import { isAnythingOnAir, ownScenes, postLiveSlide } from './repost.ts'

const { getState, setState, subscribe } = useEditorStore

/** Later on, an output that is held or has a scene of its own would bring back what the operator has cleared. */
const isUntouched = () =>
  !hasPressed() && !ownScenes.size && !getState().ovcLiveSlide && !consolePorts.audience.isViewer()

const setup = [
  'ovcHeldDestinationIds',
  'ovcActiveLayersAction',
  'ovcPresentationTimerLiveItemId',
  'ovcPresentationTimerStartedAt',
  'ovcPresentationTimerFrozen',
  'ovcPresentationTimerTriggerOrder',
] as const
type Setup = Pick<EditorState, (typeof setup)[number]>

/** What outputs don't tell. */
interface Kept {
  /** Of the newest slide, also after a clear. An arrangement repeats its slides. */
  place: {
    itemId: string | null
    slideId: string
    stepIndex: number
    formatId: string
    buildStep: number | null
    isOn: boolean
  }
  overlays: OverlayEntry[]
  setup: Setup
  /** Buses with a scene of their own. */
  apart: string[]
}
/** In the window's own storage: it outlives a crash of the page, and not the program. */
const keyOf = (name: keyof Kept) => `hesk-editor-on-air-${name}`
function keep<Name extends keyof Kept>(name: Name, value: Kept[Name]): void {
  try {
    globalThis.sessionStorage?.setItem(keyOf(name), JSON.stringify(value))
  } catch {
    // It has no room for it, and what was kept before is no longer so.
    globalThis.sessionStorage.removeItem(keyOf(name))
  }
}
function readKept<Name extends keyof Kept>(name: Name): Kept[Name] | undefined {
  const text = globalThis.sessionStorage?.getItem(keyOf(name))
  return text ? (JSON.parse(text) as Kept[Name]) : undefined
}
const keepOverlays = () =>
  keep(
    'overlays',
    overlaysToKeep().filter(({ slide }) => !isTimedOverlay(slide.id)),
  )

let isFollowed = false
function followAir(): void {
  if (isFollowed) return
  isFollowed = true
  subscribe((state, before) => {
    const { ovcLiveSlide: live, ovcActiveItemId: itemId, ovcActiveOverlayIds, ovcOverlayLeaving } = state
    const newest = live ?? before.ovcLiveSlide
    if (newest && (live !== before.ovcLiveSlide || itemId !== before.ovcActiveItemId)) {
      const { slideId, stepIndex, formatId, buildStep } = newest
      const ofItem = live ? itemId : before.ovcActiveItemId
      keep('place', { itemId: ofItem, slideId, stepIndex, formatId, buildStep, isOn: live !== null })
    }
    if (setup.some((field) => state[field] !== before[field]))
      keep('setup', Object.fromEntries(setup.map((field) => [field, state[field]])) as unknown as Setup)
    const { ovcWorkspace: workspace } = state
    if (workspace && workspace.buses !== before.ovcWorkspace?.buses)
      keep(
        'apart',
        workspace.buses.filter(({ mode }) => mode === 'own').map(({ id }) => id),
      )
    // An overlay gets its time only after it is on.
    if (ovcActiveOverlayIds !== before.ovcActiveOverlayIds || ovcOverlayLeaving !== before.ovcOverlayLeaving)
      queueMicrotask(keepOverlays)
  })
}

/** Outputs still hold their picture, layers stay hidden, and the clocks of the playlist's items run on. */
function takeUpSetup(): void {
  const apart = readKept('apart') ?? []
  // Else the foyer's slide would come up in the room, or the room's in the foyer.
  if (apart.length)
    changeWorkspace(({ buses }) => ({
      buses: buses.map((bus) => (apart.includes(bus.id) ? { ...bus, mode: 'own' } : bus)),
    }))
  const kept = readKept('setup')
  if (!kept) return
  const isArmed = (heldId: string) => listDestinations().some(({ id, status }) => id === heldId && status === 'armed')
  const held = Object.entries(kept.ovcHeldDestinationIds).filter(([id]) => isArmed(id))
  setState({ ...kept, ovcHeldDestinationIds: Object.fromEntries(held) })
}

/** With nothing on air, "Next" goes on behind the slide that was cleared. */
function takeUpPlace({ itemId, slideId, stepIndex, formatId }: Kept['place']): void {
  const { ovcCurrentPresentationSlides: order, ovcPresentationFormats: formats, ...state } = getState()
  const position = findPosition(order, slideId, stepIndex)
  if (position < 0 || state.ovcActiveSlideId !== null || state.ovcSelectedItemId !== itemId) return
  setState({
    ovcActiveItemId: itemId,
    ovcActiveSlideId: slideId,
    ovcActiveStepIndex: position,
    ...(formats.some(({ id }) => sameFormat(id, formatId)) && { ovcActiveFormatId: formatId }),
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

/**
 * What the outputs show: first those that follow the program, and of them the newest. One that is held or has a scene
 * of its own may show a slide that was cleared from the others.
 */
async function readOutputs({ areHeld = false } = {}): Promise<OutputSlidePayload[]> {
  const outputs = globalThis.desktopAPI?.orvanePopout
  const { ovcWorkspace, ovcHeldDestinationIds: held } = getState()
  const { buses = [] } = ovcWorkspace ?? {}
  const rankOf = ({ renderSourceId }: OutputDestination) => Number(busOfSource(buses, renderSourceId) !== buses[0])
  const shown = await Promise.all(
    armedOnBus(ovcWorkspace, null)
      .filter(({ id }) => id in held === areHeld)
      .map(async (output) => {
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
  const place = readKept('place')
  const overlays = readKept('overlays') ?? []
  if (!isFollowed && isUntouched()) takeUpSetup()
  followAir()
  if (place && isUntouched()) takeUpPlace(place)
  if (!isUntouched() || isAnythingOnAir()) return
  const payloads = await readOutputs()
  if (!isUntouched() || isAnythingOnAir()) return
  const heldPayloads = payloads.length ? [] : await readOutputs({ areHeld: true })
  if (!isUntouched() || isAnythingOnAir()) return
  // Nothing but held outputs: let go, they would turn black without the slide that waits behind them.
  if (heldPayloads.length && place?.isOn && findPosition(getState().ovcCurrentPresentationSlides, place.slideId) >= 0) {
    takeUpOverlays(overlays)
    return ovcActivateSlide(place.slideId, place.stepIndex, {
      origin: 'resume',
      shown: { pressedAt: undefined, background: backgroundOn(heldPayloads) },
      ...(place.buildStep !== null && { buildStep: place.buildStep }),
    })
  }
  // The words were cleared, and the rest is still there.
  if (payloads.every(({ slideId, renderState }) => renderState && !slideId)) {
    takeUpOverlays(overlays)
    setState({ ovcLiveBackground: backgroundOn(payloads) })
    if (isAnythingOnAir()) await postLiveSlide()
    return
  }
  for (const payload of payloads) {
    const { slideId, renderState } = payload
    if (!slideId || !isUntouched() || findPosition(getState().ovcCurrentPresentationSlides, slideId) < 0) continue
    takeUpOverlays(overlays)
    const background = backgroundOn(payloads.filter((other) => cueOf(other) === cueOf(payload)))
    await ovcActivateSlide(slideId, place?.stepIndex, {
      origin: 'resume',
      shown: { pressedAt: renderState?.cueAt, background },
      ...(renderState?.buildStep !== undefined && { buildStep: renderState.buildStep }),
    })
  }
}
