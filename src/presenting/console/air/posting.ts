import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../../layers/renderState.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { readClipTimes } from '../../output/joinClips.ts'
import { tracePost } from '../health/stageTiming.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { armedOnBus, isServedByBus, type RenderTarget } from '../outputs/renderGroups.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { liveInputsOf } from './liveInputBundle.ts'
import { withOverlays } from './overlayBundle.ts'
import { buildRenderPlan, finishState, type Picture, type RenderPlan } from './renderPlan.ts'
import { ensureThemeSwatchTablesFor } from './themeTables.ts'
import { outputDemandGate } from '../../../services/providers/outputDemandGate.ts'
import { demandOf, withLiveValues } from './liveValueDemand.ts'

const { getState, setState } = useEditorStore

export interface PostOptions {
  /** Host milliseconds: when the operator cued it, and when outputs are to show it. */
  cueAt?: number | undefined
  applyAt?: number | undefined
  /** Only this one, held or not. */
  destinationId?: string
  /** Outputs that show the same already are left alone. */
  onlyChanged?: boolean
  isTraced?: boolean
}
interface Shown {
  slideId?: string
  state: SlideRenderState
  target: RenderTarget
  applyAt?: number | undefined
  liveInputs?: OutputSlidePayload['liveInputs']
}
const lastPosted = new Map<string, Shown>()
const lastFeeds = new Map<string, RenderTarget>()
let previewFormatId = 'hd'
const postListeners = new Set<() => void>()

function notePosted(destinationId: string, shown: Shown | null): void {
  if (shown) lastPosted.set(destinationId, shown)
  else lastPosted.delete(destinationId)
  for (const listener of postListeners) listener()
}
export const forgetPosted = (destinationId: string): void => notePosted(destinationId, null)
/** What an output was last sent; while it is held, that is what it shows. */
export const postedTo = (destinationId: string): Shown | undefined => lastPosted.get(destinationId)
export function onPosted(listener: () => void): () => void {
  postListeners.add(listener)
  return () => void postListeners.delete(listener)
}

const nextListeners = new Set<(program: SlideRenderState) => void>()
/** Tells what the program will probably show after the present slide. */
export function onNextProgram(listener: (program: SlideRenderState) => void): () => void {
  nextListeners.add(listener)
  return () => void nextListeners.delete(listener)
}

/** The host takes it for every output, and passes it on where a window is open. */
export async function postOutputPayload(destinationId: string, payload: OutputSlidePayload): Promise<void> {
  await globalThis.desktopAPI?.orvanePopout.postSlide(destinationId, payload)
}

/** The outputs of this machine that take pictures now. One that is held keeps its own. */
export function listListeners(armed = armedOnBus(getState().ovcWorkspace, null)): OutputDestination[] {
  const { ovcHeldDestinationIds: held } = getState()
  return armed.filter(({ id, kind }) => isLocalDestination(kind) && !held[id])
}

/** An output that fails must not keep the picture from the others, nor one that is slow hold them up. */
async function postToEach(targets: OutputDestination[], post: (destinationId: string) => Promise<void>) {
  const failed = (label: string) => (error: unknown) =>
    console.error(`[ovc] "${label}" did not get its picture:`, error)
  await Promise.all(targets.map(({ id, label }) => post(id).catch(failed(label))))
}

/** A window or display of the room; those on the stage keep their words. */
function showsJoinCode(destinationId: string, { intent }: RenderTarget): boolean {
  const kind = getState().ovcWorkspace?.destinations.find(({ id }) => id === destinationId)?.kind
  return intent !== 'stage' && (kind === 'popout' || kind === 'native-display')
}

async function send(destinationId: string, given: Shown, options: PostOptions = {}): Promise<void> {
  const { applyAt, isTraced } = options
  // First: a clock that nobody showed has stood still.
  outputDemandGate.reportOutputDemand(destinationId, demandOf(given.state))
  const shown = { ...given, state: withLiveValues(given.state), applyAt, liveInputs: liveInputsOf(given.state) }
  const { slideId, state, liveInputs } = shown
  const qrFullscreen = showsJoinCode(destinationId, shown.target) && consolePorts.audience.joinCode()
  const clipTimes = options.destinationId && readClipTimes(state)
  const posted = postOutputPayload(
    destinationId,
    qrFullscreen
      ? { qrFullscreen }
      : {
          ...(slideId && { slideId }),
          ...(liveInputs && { liveInputs }),
          renderState: applyAt === undefined ? state : { ...state, applyAt },
          ...(clipTimes && { clipTimes }),
          ...(isTraced && state.cueAt !== undefined && { trace: tracePost(destinationId, state.cueAt) }),
        },
  )
  notePosted(destinationId, shown)
  await posted.catch((error: unknown) => {
    forgetPosted(destinationId)
    throw error
  })
}

/** By bus: the newest picture wins, and an older one that is still on its way stops where it is. */
const newestPictures = new Map<string | null, symbol>()
function claimScreens({ busId = null }: Picture, isNew: boolean): () => boolean {
  const { buses = [] } = getState().ovcWorkspace ?? {}
  const hasOwn = () => getState().ovcWorkspace?.buses.some((bus, at) => at && bus.id === busId && bus.mode === 'own')
  const key = hasOwn() ? busId : null
  const isFollower = key === null && busId !== null && busId !== buses[0]?.id
  if (isNew && !isFollower) newestPictures.set(key, Symbol('picture'))
  const own = newestPictures.get(key)
  return () => newestPictures.get(key) === own && Boolean(hasOwn()) === (key !== null)
}

type StateFor = (target: RenderTarget) => Promise<SlideRenderState | null>

function postRenderStateToOutputs(plan: RenderPlan, stateFor: StateFor, options: PostOptions): Promise<void> {
  const { destinationId, onlyChanged } = options
  const slideId = plan.picture.slide?.id
  const alone = plan.armed.filter(({ id, kind }) => id === destinationId && isLocalDestination(kind))
  return postToEach(destinationId ? alone : listListeners(plan.armed), async (id) => {
    const target = plan.formatByDest.get(id)!
    const state = await stateFor(target)
    if (!state || (onlyChanged && jsonValuesEqual(withLiveValues(state), lastPosted.get(id)?.state))) return
    await send(id, { ...(slideId && { slideId }), state, target }, options)
  })
}

async function publishProgram(plan: RenderPlan, stateFor: StateFor): Promise<void> {
  const state = await stateFor(plan.programTarget)
  if (!state) return
  previewFormatId = plan.programTarget.formatId
  setState({ ctrlActiveRenderState: state })
}

/** What the console's small pictures show, and what it tells about each format. */
async function fillRenderSourceFeedStates(
  plan: RenderPlan,
  stateFor: StateFor,
  isCurrent: () => boolean,
): Promise<void> {
  const made = await Promise.all(
    [...plan.targetBySource].map(async ([id, target]) => [id, await stateFor(target)] as const),
  )
  const feeds = Object.fromEntries(made.filter((entry): entry is [string, SlideRenderState] => entry[1] !== null))
  if (!isCurrent()) return
  for (const [sourceId, target] of plan.targetBySource) lastFeeds.set(sourceId, target)
  setState(({ ovcFeedRenderStates }) => ({ ovcFeedRenderStates: { ...ovcFeedRenderStates, ...feeds } }))
  if (!isOfProgram(plan.picture)) return
  const { renderFormatSources, renderTemplateInfo } = plan
  setState({
    ovcRenderFormatSources: { ...renderFormatSources },
    ovcRenderTemplateInfo: { ...renderTemplateInfo },
  })
}

const isOfProgram = ({ busId }: Picture) => !busId || busId === getState().ovcWorkspace?.buses[0]?.id

/** Every change of the picture ends here. False when a newer one overtook it; fails when none could be made. */
export async function postPicture(picture: Picture, options: PostOptions = {}): Promise<boolean> {
  const { cueAt, destinationId } = options
  const isCurrent = claimScreens(picture, !destinationId)
  const plan = buildRenderPlan(picture)
  const stateFor: StateFor = async (target) => {
    const state = await plan.renderStateFor(target)
    if (!state || !isCurrent()) return null
    return cueAt === undefined ? state : { ...state, cueAt }
  }
  // The room's screens first: whatever follows the store may take its time.
  const posted = postRenderStateToOutputs(plan, stateFor, options)
  if (!destinationId && isOfProgram(picture)) await publishProgram(plan, stateFor)
  await posted
  tellAudience((audience) => audience.pictureChanged())
  if (!destinationId) await fillRenderSourceFeedStates(plan, stateFor, isCurrent)
  ensureThemeSwatchTablesFor([...plan.themeIds])
    .then(
      (hasCome) => hasCome && isCurrent() && postPicture(picture, { ...options, onlyChanged: true, isTraced: false }),
    )
    .catch((error: unknown) => console.warn("[ovc] A theme's colours did not reach the outputs:", error))
  return isCurrent()
}

/** Lets the outputs build a picture while the one on air stands. */
export async function prewarmPicture(picture: Picture, isWanted: () => boolean): Promise<void> {
  const plan = buildRenderPlan(picture)
  await postToEach(
    plan.armed.filter(({ kind }) => isLocalDestination(kind)),
    async (id) => {
      const state = await plan.renderStateFor(plan.formatByDest.get(id)!)
      if (state && isWanted()) await postOutputPayload(id, { prewarmState: state })
    },
  )
  const nextSlideRenderState = nextListeners.size ? await plan.renderProgramState() : null
  if (!isWanted()) return
  if (nextSlideRenderState) for (const listener of nextListeners) listener(nextSlideRenderState)
  useEditorStore.setState({ ovcNextTemplateInfo: plan.renderTemplateInfo })
}

/** Changes the overlays on top of what each screen shows. */
export async function repaintOverlaysOnOutputs(): Promise<void> {
  const { ctrlActiveRenderState: program, ovcFeedRenderStates, ovcWorkspace, ovcActiveFormatId } = getState()
  const nothing = { slide: null, file: null, carried: null, formatId: ovcActiveFormatId, projectPath: null }
  const plan = buildRenderPlan(nothing)
  const posted = postToEach(listListeners(), async (id) => {
    const target = plan.formatByDest.get(id)!
    const cleared = lastPosted.has(id) ? null : await plan.renderStateFor(target)
    // A slide that was pressed meanwhile stays.
    const last = lastPosted.get(id) ?? { state: cleared!, target }
    await send(id, { ...last, state: finishState(last.state, last.target) })
  })
  const feeds = Object.entries(ovcFeedRenderStates).map(([sourceId, state]) => {
    const target = isServedByBus(ovcWorkspace?.buses ?? [], sourceId, null) && lastFeeds.get(sourceId)
    return [sourceId, target ? finishState(state, target) : state] as const
  })
  setState({
    ctrlActiveRenderState: withOverlays(program, previewFormatId),
    ovcFeedRenderStates: Object.fromEntries(feeds),
  })
  tellAudience((audience) => audience.pictureChanged())
  await posted
}

/** After live values changed: the same picture again, to the outputs that show one of them. */
export const ovcRepostLiveTokens = (): Promise<void> =>
  postToEach(getState().ovcWorkspace?.destinations.filter(isListening) ?? [], async (id) => {
    const last = lastPosted.get(id)
    // A slide that waits for its time goes on waiting.
    if (last && withLiveValues(last.state) !== last.state) await send(id, last, { applyAt: last.applyAt })
  })
/** The same after an input was set up anew, or a renderer that serves as one went on. */
export const repostLiveInputs = (): Promise<void> =>
  postToEach(getState().ovcWorkspace?.destinations.filter(isListening) ?? [], async (id) => {
    const last = lastPosted.get(id)
    if (last?.liveInputs && !jsonValuesEqual(last.liveInputs, liveInputsOf(last.state)))
      await send(id, last, { applyAt: last.applyAt })
  })
const isListening = (destination: OutputDestination) =>
  destination.status === 'armed' && listListeners([destination]).length > 0

/** The same for the console's own pictures. */
export function ctrlRerenderActiveHeskSlide(): void {
  const { ctrlActiveRenderState: before, ovcFeedRenderStates: feeds } = getState()
  const ctrlActiveRenderState = withLiveValues(before)
  if (ctrlActiveRenderState !== before) setState({ ctrlActiveRenderState })
  const ticked = Object.entries(feeds).map(([id, state]) => [id, withLiveValues(state)] as const)
  if (ticked.some(([id, state]) => state !== feeds[id])) setState({ ovcFeedRenderStates: Object.fromEntries(ticked) })
}
