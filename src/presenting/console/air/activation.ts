import type { CarriedBackground, LiveSlide, StoredMotion } from '../../../hooks/editorStore/consoleRecords.ts'
import { itemOfLoadedDeck, playlistThemeContext } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { isRecord, jsonValuesEqual } from '../../../services/projectFolder/model/equality.ts'
import type { HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { findPosition, isOverlayEntry } from '../deck/playOrder.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { ovcToggleOverlay } from './overlays.ts'
import { backgroundOf, countBuildSteps, slideOfLive } from './renderStates.ts'
import { ovcRerenderLiveSlide, postLivePicture, prewarmNextSlide } from './repost.ts'
import { endsBackground, layerTargetsOf, runSlideActions } from './slideActions.ts'

const { getState, setState } = useEditorStore

export interface ActivationOptions {
  busTransition?: StoredMotion
  busId?: string | null
  buildStep?: number
  /** Host milliseconds at which outputs are to show it. */
  cueAt?: number
  origin?: string
}

/** Of options that another machine sent, those that are what they should be. */
function sanitizeActivateSlideOpts(given: unknown): ActivationOptions | undefined {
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
    ...(Number.isFinite(buildStep) && { buildStep }),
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
function locate(slideId: string, requested?: number | null): Target | null {
  const state = getState()
  const { ovcLiveSlide: live } = state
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

/** A slide without a background of its own keeps the one before, unless it asks for none. */
const carryBackground = (slide: HeskSlide, place: Place): CarriedBackground =>
  backgroundOf(slide, place) ?? (endsBackground(slide) ? null : getState().ovcLiveBackground)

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
let lastPressedAt = 0

const clampStep = (step: number, count: number) => Math.min(count, Math.max(0, Math.floor(step) || 0))

function storeLive({ slide, place, isOfDeck }: Target, pressedAt: number, options: ActivationOptions): LiveSlide {
  const { origin = 'operator', cueAt } = options
  const count = countBuildSteps(slide, place.formatId)
  const buildStep = count ? clampStep(options.buildStep ?? 0, count) : null
  const itemId = (isOfDeck ? itemOfLoadedDeck(getState())?.id : null) ?? getState().ovcActiveItemId
  const note = { origin, at: pressedAt, fileId: place.file.id, itemId, slideId: slide.id }
  consolePorts.timeline.noteActivation({ ...note, ...(buildStep !== null && { buildStep }) })
  const live = { ...place, buildStep, pressedAt, ...(cueAt !== undefined && { cueAt }) }
  setState({
    ...(isOfDeck && { ovcActiveSlideId: slide.id, ovcActiveStepIndex: place.stepIndex }),
    ovcActiveItemId: itemId,
    ovcLiveSlide: live,
    ovcLiveBackground: carryBackground(slide, place),
  })
  return live
}

async function showLive(live: LiveSlide, { busId, busTransition, cueAt }: ActivationOptions): Promise<void> {
  const storedAt = Date.now()
  const leadMs = consolePorts.audience.showAtLeadMs()
  const applyAt = cueAt ?? (leadMs === null ? undefined : live.pressedAt + leadMs)
  const posted = postLivePicture({ applyAt, isTraced: true }, { busId, busTransition })
  // After the room's own screens: a slow network must not hold them up.
  setTimeout(() => tellAudience((audience) => audience.advance(live, { cueAt, transition: busTransition })))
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
  const pressedAt = (lastPressedAt = Math.max(Date.now(), lastPressedAt + 0.001))
  const { ovcActivePresentationFile: deck, ovcActiveItemId: itemId } = getState()
  const command = { fileId: deck?.id ?? null, itemId, name: 'ov_activate_slide', slideId, stepIndex: position ?? null }
  if (consolePorts.relay({ ...command, opts: sanitizeActivateSlideOpts(options) })) return
  const target = locate(slideId, position)
  if (!target) return
  if (isOverlayEntry(target.place.entry)) return toggleOverlayEntry(target)
  const isNewest = beginPress()
  const gate = consolePorts.gates.mayActivate(target.slide)
  // Only a gate that has to ask may hold the slide up.
  if ((gate !== true && !(await gate)) || !isNewest()) return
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
  setState({ ovcLiveSlide: live })
  await ovcRerenderLiveSlide({ paintAt: cueAt })
  tellAudience((audience) => audience.advance(live, { cueAt, transition: { type: 'cut', durationMs: 0 } }))
}
