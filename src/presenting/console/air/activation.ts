import type {
  CarriedBackground,
  LayerTargets,
  LiveSlide,
  StoredMotion,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { beginUrgentWork } from '../../../hooks/editorStore/urgentWork.ts'
import { itemOfLoadedDeck, playlistThemeContext } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { motionMarksOf } from '../../../renderer/engine/mediaContinuity.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { isRecord, jsonValuesEqual } from '../../../model/equality.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { findPosition, isOverlayEntry } from '../deck/playOrder.ts'
import { getLibraryService } from '../../../services/projectFolder/library/LibraryService.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { listDestinations, ovcSetDestinationError } from '../outputs/destinations.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { ovcToggleOverlay } from './overlays.ts'
import { backgroundOf, countBuildSteps, hasOpaqueGround, slideOfLive } from './renderStates.ts'
import { ovcRerenderLiveSlide, postLiveSlide, prewarmNextSlide, repostChangedOutputs } from './repost.ts'
import { endsBackground, layerTargetsOf, runSlideActions } from './slideActions.ts'

const { getState, setState } = useEditorStore

export interface ActivationOptions {
  busTransition?: StoredMotion
  busId?: string | null
  buildStep?: number
  /** Host milliseconds at which outputs are to show it. */
  cueAt?: number
  origin?: string
  /** Where to look for the slide after a clear, when another presentation is loaded. */
  from?: LiveSlide
  /** For a slide that the outputs show already: it goes on as it is, and its clips with it. */
  shown?: { pressedAt: number | undefined; background: CarriedBackground }
}

/** Of options that another machine sent, those that are what they should be. */
export function sanitizeActivateSlideOpts(given: unknown): ActivationOptions | undefined {
  if (!isRecord(given)) return undefined
  const { busTransition: motion, busId, buildStep, cueAt } = given
  const options = {
    ...(isRecord(motion) && {
      busTransition: {
        ...(typeof motion['type'] === 'string' && { type: motion['type'] }),
        ...(Number.isFinite(motion['durationMs']) && { durationMs: motion['durationMs'] }),
      },
    }),
    ...((busId === null || typeof busId === 'string') && { busId }),
    ...(typeof buildStep === 'number' && buildStep >= 0 && { buildStep: Math.min(buildStep, Number.MAX_SAFE_INTEGER) }),
    ...(Number.isFinite(cueAt) && { cueAt }),
  }
  return Object.keys(options).length ? (options as ActivationOptions) : undefined
}

type Place = Omit<LiveSlide, 'buildStep' | 'cueAt' | 'pressedAt'>
interface Target {
  place: Place
  slide: HeskSlide
  /** It comes from the presentation that is loaded. */
  isOfDeck: boolean
}
/** In the loaded presentation, else in the one that the slide on air came from. */
function locate(slideId: string, requested?: number | null, from?: LiveSlide): Target | null {
  const state = getState()
  const live = state.ovcLiveSlide ?? from
  const loaded = {
    order: state.ovcCurrentPresentationSlides,
    file: state.ovcActivePresentationFile,
    stepIndex: state.ovcActiveStepIndex,
    formatId: state.ovcActiveFormatId,
    projectPath: state.ovcActivePresentationProjectPath,
    themes: itemOfLoadedDeck(state) ? playlistThemeContext(state) : {},
  }
  const isOfDeck = !live || findPosition(loaded.order, slideId) >= 0
  const { order, file, formatId, projectPath, themes, stepIndex: current } = isOfDeck ? loaded : live
  const stepIndex = findPosition(order, slideId, requested, current)
  const slide = file?.slides.find((one) => one.id === slideId)
  if (stepIndex < 0 || !file || !slide) return null
  const place = { slideId, entry: order[stepIndex]!, file, formatId, projectPath, themes, order, stepIndex }
  return { place, slide, isOfDeck }
}

/** A slide without a background of its own keeps the one before, unless it asks for none or that would cover its theme. */
function carryBackground(
  slide: HeskSlide,
  place: Place,
  pressedAt: number,
  carried: CarriedBackground,
): CarriedBackground {
  const own = backgroundOf(slide, place)
  if (own?.layer.motion) {
    const marks = motionMarksOf(own.layer)
    const goesOn = carried && motionMarksOf(carried.layer).some((mark) => marks.includes(mark))
    return { ...own, since: goesOn ? carried.since : pressedAt }
  }
  const isForeign = carried?.fileId !== undefined && carried.fileId !== place.file.id
  const ends = endsBackground(slide) || (isForeign && hasOpaqueGround(slide, place))
  return own ?? (ends ? null : carried)
}

/** What a slide's action hid stays hidden until the presentation ends. True when that changed. */
function takeLayersAction({ slide, place }: Target): boolean {
  const { ovcActiveLayersAction: before, ovcLiveSlide: live } = getState()
  const isOverlay = isOverlayEntry(place.entry)
  const fileId = (isOverlay && live ? live : place).file.id
  const targets = layerTargetsOf(slide)
  const kept = isOverlay || before?.fileId === fileId ? before : null
  const action = targets ? { fileId, targets } : kept
  if (jsonValuesEqual(action, before)) return false
  setState({ ovcActiveLayersAction: action })
  return true
}

/** Hides or shows layers until the presentation on air ends; null shows what its own settings say. */
export async function ovcSetActiveLayersAction(targets: LayerTargets | null): Promise<void> {
  const { ovcLiveSlide: live, ovcActivePresentationFile: deck } = getState()
  setState({ ovcActiveLayersAction: targets && { fileId: (live?.file ?? deck)?.id ?? null, targets } })
  await repostChangedOutputs()
  tellAudience((audience) => audience.contentChanged())
}

async function toggleOverlayEntry(target: Target): Promise<void> {
  const { id } = target.slide
  const isOn = () => getState().ovcActiveOverlayIds.includes(id)
  if (!isOn()) runSlideActions(target.slide, isOn)
  const hasChanged = takeLayersAction(target)
  await ovcToggleOverlay(id)
  if (!hasChanged) return
  await ovcRerenderLiveSlide()
  tellAudience((audience) => audience.contentChanged())
}

/** The newest press wins, however long an older one has to ask for its turn. */
let newestPress = 0
export const beginPress = (): (() => boolean) => {
  const own = ++newestPress
  return () => own === newestPress
}
/** A slide was pressed or cleared since this page was loaded. */
export const hasPressed = (): boolean => newestPress > 0
let lastPressedAt = 0

const clampStep = (step: number, count: number) => Math.min(count, Math.max(0, Math.floor(step) || 0))

function storeLive({ slide, place, isOfDeck }: Target, pressedAt: number, options: ActivationOptions): LiveSlide {
  const { origin = 'operator', cueAt, shown } = options
  const count = countBuildSteps(slide, place.formatId)
  const buildStep = count ? clampStep(options.buildStep ?? 0, count) : null
  const itemId = (isOfDeck ? itemOfLoadedDeck(getState())?.id : null) ?? getState().ovcActiveItemId
  const note = { origin, at: Math.min(pressedAt, Date.now()), fileId: place.file.id, itemId, slideId: slide.id }
  consolePorts.timeline.noteActivation({ ...note, ...(buildStep !== null && { buildStep }) })
  const live = { ...place, buildStep, pressedAt, ...(cueAt !== undefined && { cueAt }) }
  setState({
    ...(isOfDeck && { ovcActiveSlideId: slide.id, ovcActiveStepIndex: place.stepIndex }),
    ovcActiveItemId: itemId,
    ovcLiveSlide: live,
    ovcLiveBackground: carryBackground(
      slide,
      place,
      pressedAt,
      shown ? shown.background : getState().ovcLiveBackground,
    ),
  })
  return live
}

/** Phones and paired screens have their slides from the session. */
function failWithoutSession(): void {
  if (consolePorts.audience.isLive()) return
  for (const { id, kind, status } of listDestinations())
    if (status === 'armed' && !isLocalDestination(kind))
      ovcSetDestinationError(id, 'Orvane session is not live — restart it and re-arm')
}

async function showLive(live: LiveSlide, { busId, busTransition, cueAt }: ActivationOptions): Promise<void> {
  const storedAt = Date.now()
  const leadMs = consolePorts.audience.showAtLeadMs()
  const applyAt = cueAt ?? (leadMs === null ? undefined : live.pressedAt + leadMs)
  const posted = postLiveSlide({ applyAt, isTraced: true }, { busId, busTransition })
  // After the room's own screens: a slow network must not hold them up.
  setTimeout(() => tellAudience((audience) => audience.advance(live, { cueAt, transition: busTransition })))
  failWithoutSession()
  if (!(await posted)) return
  const [gateMs, planMs] = [storedAt - live.pressedAt, Date.now() - storedAt]
  rendererPorts.health.record('ovc.advance.phases', { gateMs, planMs, totalMs: gateMs + planMs })
  prewarmNextSlide(live).catch((error: unknown) => console.warn('[ovc] The next slide is not prepared:', error))
}

/** Puts a slide on air. Every road to the screens leads through here. */
export async function ovcActivateSlide(
  slideId: string,
  position?: number | null,
  options: ActivationOptions = {},
): Promise<void> {
  // Outputs tell two presses apart by their times.
  const pressedAt = options.shown?.pressedAt ?? (lastPressedAt = Math.max(Date.now(), lastPressedAt + 0.001))
  const { ovcActivePresentationFile: deck, ovcActiveItemId, ovcSelectedItemId } = getState()
  const itemId = ovcSelectedItemId ?? ovcActiveItemId
  const projectId = deck && getLibraryService().resolveFileRef({ fileId: deck.id })?.meta.projectId
  const ofDeck = { fileId: deck?.id ?? null, itemId, ...(deck && { name: deck.name }), ...(projectId && { projectId }) }
  const args = { ...ofDeck, slideId, stepIndex: position ?? null, opts: sanitizeActivateSlideOpts(options) }
  if (consolePorts.relay({ id: 'ov_activate_slide', args })) return
  const target = locate(slideId, position, options.from)
  if (!target) return console.warn(`[ovcActivateSlide] no slide ${slideId} in the presentation`)
  if (isOverlayEntry(target.place.entry)) return toggleOverlayEntry(target)
  const isNewest = beginPress()
  const gate = consolePorts.gates.mayActivate(target.slide)
  // Only a gate that has to ask may hold the slide up.
  if ((gate !== true && !(await gate)) || !isNewest()) return
  beginUrgentWork()
  try {
    if (options.origin !== 'resume')
      runSlideActions(target.slide, () => getState().ovcLiveSlide?.pressedAt === pressedAt)
    takeLayersAction(target)
    await showLive(storeLive(target, pressedAt, options), options)
  } catch (error) {
    console.error('[ovcActivateSlide] activation failed mid-flight — re-arming auto-advance anyway:', error)
    toastService.error(`"${target.place.entry.name}" could not be shown. The screens keep what they show.`)
  }
}

/** How far the slide on air is built; null when it comes all at once. */
export function buildStateOf(live: LiveSlide | null): { step: number; count: number } | null {
  const slide = live && slideOfLive(live)
  const count = slide ? countBuildSteps(slide, live.formatId) : 0
  return count ? { step: Math.min(count, live!.buildStep ?? count), count } : null
}

export async function ovcSetLiveBuildStep(step: number, how: Pick<ActivationOptions, 'origin' | 'cueAt'> = {}) {
  const { origin = 'operator', cueAt } = how
  const { ovcLiveSlide: before } = getState()
  const build = buildStateOf(before)
  const buildStep = build && clampStep(step, build.count)
  if (!before || buildStep === null || buildStep === build!.step) return
  const { file, slideId } = before
  consolePorts.timeline.noteBuildStep({ origin, at: Date.now(), fileId: file.id, slideId, buildStep })
  const live = { ...before, buildStep }
  beginUrgentWork()
  setState({ ovcLiveSlide: live })
  await ovcRerenderLiveSlide({ paintAt: cueAt })
  tellAudience((audience) => audience.advance(live, { cueAt, transition: { type: 'cut', durationMs: 0 } }))
}
