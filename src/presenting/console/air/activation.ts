import type { CarriedBackground, LiveSlide, StoredMotion } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { pickVariantEntry } from '../../../services/projectFolder/model/pickVariantEntry.ts'
import type { HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { findPosition, isOverlayEntry, stepFrom } from '../deck/playOrder.ts'
import { consolePorts, type PostOptions } from '../ports.ts'
import { postLiveSlide, prewarmNextSlide } from './posting.ts'
import { normalizePresentationSettings } from '../../../services/projectFolder/model/presentationSettings.ts'
import { buildRenderPlan, type RenderPlan } from './renderPlan.ts'
import { findBackgroundLayer, slideOfLive } from './renderStates.ts'

const { getState, setState } = useEditorStore

export interface ActivationOptions {
  busTransition?: StoredMotion
  busId?: string | null
  /** Host milliseconds at which outputs are to show it. */
  cueAt?: number
  origin?: string
}

interface Target extends Omit<LiveSlide, 'buildStep' | 'cueAt'> {
  slide: HeskSlide
  /** It comes from the presentation that is loaded. */
  isOfDeck: boolean
}
/** In the loaded presentation, else in the one that the slide on air came from. */
function locate(slideId: string, requested?: number | null): Target | null {
  const state = getState()
  const { ovcLiveSlide: live, ovcActivePresentationFile: deck } = state
  const loaded = {
    order: state.ovcCurrentPresentationSlides,
    file: deck,
    stepIndex: state.ovcActiveStepIndex,
    formatId: state.ovcActiveFormatId,
    projectPath: state.ovcActivePresentationProjectPath,
  }
  const isOfDeck = !live || findPosition(loaded.order, slideId) >= 0
  const { order, file, formatId, projectPath, stepIndex } = isOfDeck ? loaded : live
  const position = findPosition(order, slideId, requested, stepIndex)
  const slide = file?.slides.find((one) => one.id === slideId)
  if (position < 0 || !file || !slide) return null
  return { slideId, slide, entry: order[position]!, file, formatId, projectPath, order, stepIndex: position, isOfDeck }
}

/** A slide without a background of its own keeps the one before. */
function carryBackground(slide: HeskSlide, formatId: string, before: CarriedBackground): CarriedBackground {
  const layer = findBackgroundLayer(pickVariantEntry(slide, formatId)?.[1].layers ?? [])
  return layer ? { layer } : before
}

/** The newest change of the picture wins: an older one that is still on its way stops where it is. */
let newestChange = 0
export const beginChange = (): (() => boolean) => {
  const own = ++newestChange
  return () => own === newestChange
}

async function renderAll(plan: RenderPlan) {
  for (const group of plan.groups) await plan.renderStateFor(group.formatId, group.themeId)
  return plan.renderProgramState()
}

function publishPlan(plan: RenderPlan, program: Awaited<ReturnType<typeof renderAll>>, cueAt?: number): void {
  setState({
    ovcRenderFormatSources: plan.renderFormatSources,
    ...(program && { ctrlActiveRenderState: { ...program, ...(cueAt !== undefined && { cueAt }) } }),
  })
}

/** Puts a slide on air. Every road to the screens leads through here. */
export async function ovcActivateSlide(
  slideId: string,
  position?: number | null,
  options: ActivationOptions = {},
): Promise<void> {
  const cuedAt = Date.now()
  const { busId = null, busTransition, cueAt, origin = 'operator' } = options
  if (consolePorts.relay({ name: 'ov_activate_slide', slideId, stepIndex: position ?? null })) return
  const target = locate(slideId, position)
  if (!target || isOverlayEntry(target.entry)) return
  const isNewest = beginChange()
  const gate = consolePorts.gates.mayActivate(target.slide)
  // Only a gate that has to ask may hold the slide up.
  if (gate !== true && !(await gate)) return
  if (!isNewest()) return
  const { slide, isOfDeck, ...live } = target
  consolePorts.timeline.noteActivation({ origin, at: cuedAt, fileId: live.file.id, slideId })
  const carried = carryBackground(slide, live.formatId, getState().ovcLiveBackground)
  setState({
    ...(isOfDeck && { ovcActiveSlideId: slideId, ovcActiveStepIndex: live.stepIndex }),
    ...(isOfDeck && { ovcActiveItemId: getState().ovcSelectedItemId ?? getState().ovcActiveItemId }),
    ovcLiveSlide: { ...live, buildStep: null, ...(cueAt !== undefined && { cueAt }) },
    ovcLiveBackground: carried,
  })
  const storedAt = Date.now()
  try {
    const plan = buildRenderPlan(slide, live.file, carried, live.formatId, live.projectPath, busId, busTransition)
    const program = await renderAll(plan)
    if (!isNewest()) return
    publishPlan(plan, program, cuedAt)
    const phases = { gateAndStoreMs: storedAt - cuedAt, planMs: Date.now() - storedAt, totalMs: Date.now() - cuedAt }
    rendererPorts.health.record('ovc.advance.phases', phases)
    const post: PostOptions = { cueAt: cuedAt, busId, ...(cueAt !== undefined && { applyAt: cueAt }) }
    // The room's own screens first: a slow network must not hold them up.
    const posted = postLiveSlide(slideId, live.entry, slide, live.file, plan, post)
    void Promise.resolve(consolePorts.audience.advance(slide, post)).catch(() => {})
    await posted
    prewarmNextSlide(slideId).catch((error: unknown) => console.warn('[ovc] The next slide is not prepared:', error))
  } catch (error) {
    console.error('[ovcActivateSlide] activation failed mid-flight — re-arming auto-advance anyway:', error)
    toastService.error(`"${live.entry.name}" could not be shown. The screens keep what they show.`)
  }
}

/** After what is on air changed: its words, its format, or what outputs show of it. */
export async function ovcRerenderLiveSlide({ paintAt }: { paintAt?: number } = {}): Promise<void> {
  const { ovcLiveSlide: live, ovcLiveBackground: carried } = getState()
  const slide = live && slideOfLive(live)
  if (!slide) return
  const change = newestChange
  const plan = buildRenderPlan(slide, live.file, carried, live.formatId, live.projectPath)
  const program = await renderAll(plan)
  if (change !== newestChange || getState().ovcLiveSlide !== live) return
  publishPlan(plan, program)
  const post = paintAt === undefined ? {} : { applyAt: paintAt }
  await postLiveSlide(live.slideId, live.entry, slide, live.file, plan, post)
}

async function step(direction: 1 | -1): Promise<void> {
  const state = getState()
  const { ovcCurrentPresentationSlides: order, ovcActivePresentationFile: deck } = state
  const from = findPosition(order, state.ovcActiveSlideId, state.ovcActiveStepIndex)
  if (from < 0 && direction === -1) return
  const { loopAtEnd } = normalizePresentationSettings(deck?.presentationSettings)
  const to = stepFrom(order, from, direction, from >= 0 && loopAtEnd)
  if (to !== null) await ovcActivateSlide(order[to]!.id, to)
}
/** After a clear it goes on with the slide behind the cleared one. */
export async function ovcNextSlide(): Promise<void> {
  if (!consolePorts.relay({ name: 'ov_next' }) && !consolePorts.runsheet.promoteSelected()) await step(1)
}
export async function ovcPrevSlide(): Promise<void> {
  if (!consolePorts.relay({ name: 'ov_prev' })) await step(-1)
}
