import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../../layers/renderState.ts'
import { jsonValuesEqual } from '../../../services/projectFolder/model/equality.ts'
import { tracePost } from '../health/stageTiming.ts'
import { formatThemeKey } from '../outputs/destinationFormat.ts'
import { isLocalDestination } from '../outputs/destinationKinds.ts'
import { armedOnBus, buildStageGroups, isServedByBus, type RenderTarget } from '../outputs/renderGroups.ts'
import { consolePorts } from '../ports.ts'
import { withOverlays } from './overlayBundle.ts'
import { buildRenderPlan, finishState, type Picture, type RenderPlan } from './renderPlan.ts'
import { ensureThemeSwatchTablesFor } from './themeTables.ts'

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
}
const lastPosted = new Map<string, Shown>()
const lastFeeds = new Map<string, RenderTarget>()
let programFormatId = 'hd'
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

async function send(destinationId: string, shown: Shown, { applyAt, isTraced }: PostOptions = {}): Promise<void> {
  const { slideId, state } = shown
  const posted = postOutputPayload(destinationId, {
    ...(slideId && { slideId }),
    renderState: applyAt === undefined ? state : { ...state, applyAt },
    ...(isTraced && state.cueAt !== undefined && { trace: tracePost(destinationId, state.cueAt) }),
  })
  notePosted(destinationId, shown)
  consolePorts.outputs.reportDemand(destinationId, state)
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

function postToScreens(plan: RenderPlan, stateFor: StateFor, options: PostOptions): Promise<void> {
  const { destinationId, onlyChanged } = options
  const slideId = plan.picture.slide?.id
  const alone = plan.armed.filter(({ id, kind }) => id === destinationId && isLocalDestination(kind))
  return postToEach(destinationId ? alone : listListeners(plan.armed), async (id) => {
    const target = plan.formatByDest.get(id)!
    const state = await stateFor(target)
    if (!state || (onlyChanged && jsonValuesEqual(state, lastPosted.get(id)?.state))) return
    await send(id, { ...(slideId && { slideId }), state, target }, options)
  })
}

async function publishProgram(plan: RenderPlan, stateFor: StateFor): Promise<void> {
  const state = await stateFor(plan.programTarget)
  if (!state) return
  programFormatId = plan.programTarget.formatId
  setState({ ctrlActiveRenderState: state })
}

/** What the console's small pictures show, and what it tells about each format. */
async function publishFeeds(plan: RenderPlan, stateFor: StateFor, isCurrent: () => boolean): Promise<void> {
  const stages = plan.picture.slide ? buildStageGroups(plan.groups, getState().ovcStagePreviewThemeId) : []
  const statesOf = async (targets: Iterable<readonly [string, RenderTarget]>) => {
    const made = await Promise.all([...targets].map(async ([key, target]) => [key, await stateFor(target)] as const))
    return Object.fromEntries(made.filter((entry): entry is [string, SlideRenderState] => entry[1] !== null))
  }
  const [feeds, ovcStageRenderStates] = await Promise.all([
    statesOf(plan.targetBySource),
    statesOf(stages.map((group) => [formatThemeKey(group.formatId, group.themeId), group])),
  ])
  if (!isCurrent()) return
  for (const [sourceId, target] of plan.targetBySource) lastFeeds.set(sourceId, target)
  setState(({ ovcFeedRenderStates }) => ({ ovcFeedRenderStates: { ...ovcFeedRenderStates, ...feeds } }))
  if (!isOfProgram(plan.picture)) return
  const { renderFormatSources, renderTemplateInfo } = plan
  setState({
    ovcStageRenderStates,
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
  const posted = postToScreens(plan, stateFor, options)
  if (!destinationId && isOfProgram(picture)) await publishProgram(plan, stateFor)
  await posted
  if (!destinationId) await publishFeeds(plan, stateFor, isCurrent)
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
}

/** Changes the overlays on top of what each screen shows. */
export async function repaintOverlaysOnOutputs(): Promise<void> {
  const { ctrlActiveRenderState: program, ovcFeedRenderStates, ovcWorkspace, ovcActiveFormatId } = getState()
  const nothing = { slide: null, file: null, carried: null, formatId: ovcActiveFormatId, projectPath: null }
  const plan = buildRenderPlan(nothing)
  const posted = postToEach(listListeners(), async (id) => {
    const target = plan.formatByDest.get(id)!
    const last = lastPosted.get(id) ?? { state: (await plan.renderStateFor(target))!, target }
    await send(id, { ...last, state: finishState(last.state, last.target) })
  })
  const feeds = Object.entries(ovcFeedRenderStates).map(([sourceId, state]) => {
    const target = isServedByBus(ovcWorkspace?.buses ?? [], sourceId, null) && lastFeeds.get(sourceId)
    return [sourceId, target ? finishState(state, target) : state] as const
  })
  setState({
    ctrlActiveRenderState: withOverlays(program, programFormatId),
    ovcFeedRenderStates: Object.fromEntries(feeds),
  })
  await posted
}
