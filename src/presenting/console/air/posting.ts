import type { OutputDestination, PlayOrderEntry } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../../layers/renderState.ts'
import { slideStills } from '../../../previews/slideStills.ts'
import type { HeskFile, HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { findPosition, stepFrom } from '../deck/playOrder.ts'
import { consolePorts, type PostOptions } from '../ports.ts'
import { buildRenderPlan, type RenderPlan } from './renderPlan.ts'
import { slideOfLive } from './renderStates.ts'

const { getState } = useEditorStore

/** The host takes it for every output, and passes it on where a window is open. */
export async function postOutputPayload(destinationId: string, payload: OutputSlidePayload): Promise<void> {
  await globalThis.desktopAPI?.orvanePopout.postSlide(destinationId, payload)
}

/** One that is held keeps its picture, unless it is meant alone. */
function chooseTargets(armed: OutputDestination[], { destinationId }: PostOptions): OutputDestination[] {
  const { ovcHeldDestinationIds: held } = getState()
  const chosen = armed.filter(({ id }) => (destinationId ? id === destinationId : !held[id]))
  return chosen.filter(({ kind }) => isLocalDestination(kind))
}

/** An output that fails must not keep the picture from the others. */
async function postToEach(targets: OutputDestination[], post: (target: OutputDestination) => Promise<void>) {
  const answers = await Promise.allSettled(targets.map(post))
  for (const [index, answer] of answers.entries())
    if (answer.status === 'rejected')
      console.error(`[ovc] "${targets[index]!.label}" did not get its picture:`, answer.reason)
}

export async function postLiveSlide(
  slideId: string,
  _entry: PlayOrderEntry,
  _slide: HeskSlide,
  file: HeskFile,
  plan: RenderPlan,
  options: PostOptions = {},
): Promise<void> {
  const { cueAt, applyAt } = options
  const times = { ...(cueAt !== undefined && { cueAt }), ...(applyAt !== undefined && { applyAt }) }
  await postToEach(chooseTargets(plan.armed, options), async ({ id }) => {
    const { formatId, themeId } = plan.formatByDest.get(id) ?? { formatId: plan.previewFormatId, themeId: null }
    const state = await plan.renderStateFor(formatId, themeId)
    // A slow picture must not be painted over a newer one.
    if (getState().ovcLiveSlide?.slideId !== slideId) return
    const picture: OutputSlidePayload = state
      ? { renderState: { ...state, ...times } }
      : { thumbnailUrl: slideStills.get(file.id, slideId, formatId).url }
    await postOutputPayload(id, { slideId, ...picture })
  })
}

/** Lets the outputs build the slide that comes next while the one on air stands. */
export async function prewarmNextSlide(slideId: string): Promise<void> {
  const { ovcLiveSlide: live } = getState()
  if (live?.slideId !== slideId) return
  const next = stepFrom(live.order, findPosition(live.order, slideId, live.stepIndex), 1, false)
  const slide = live.file.slides.find(({ id }) => next !== null && id === live.order[next]!.id)
  if (!slide) return
  const plan = buildRenderPlan(slide, live.file, null, live.formatId, live.projectPath)
  const targets = plan.armed.filter(({ kind }) => isLocalDestination(kind))
  await postToEach(targets, async ({ id }) => {
    const { formatId, themeId } = plan.formatByDest.get(id)!
    const state = await plan.renderStateFor(formatId, themeId)
    if (state && getState().ovcLiveSlide === live) await postOutputPayload(id, { prewarmState: state })
  })
}

export async function postRenderStateToOutputs(
  renderState: SlideRenderState,
  _mode: 'repour' | 'detach' = 'repour',
  options: PostOptions = {},
): Promise<void> {
  const all = (getState().ovcWorkspace?.destinations ?? []).filter(({ status }) => status === 'armed')
  const armed = consolePorts.destinations.servedByBus(all, options.busId ?? null)
  await postToEach(chooseTargets(armed, options), ({ id }) => postOutputPayload(id, { renderState }))
}

/** What is on air now, for an output that has just come or was held. */
export async function repostToDestination(destinationId: string): Promise<void> {
  const { ovcLiveSlide: live, ovcLiveBackground: carried, ctrlActiveRenderState } = getState()
  const slide = live && slideOfLive(live)
  if (!slide) return postRenderStateToOutputs(ctrlActiveRenderState, 'repour', { destinationId })
  const plan = buildRenderPlan(slide, live.file, carried, live.formatId, live.projectPath)
  await postLiveSlide(live.slideId, live.entry, slide, live.file, plan, { destinationId })
}
