import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import type { LiveSlide, StoredMotion } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { HeskSlide } from '../../model/records.ts'
import { resolveSlideTransition } from '../../motion/resolveTransition.ts'
import {
  isOverlayOn,
  recordLiveSnapshotTheme,
  slideOfLive,
  type OverlayNote,
} from '../../presenting/console/forAudience/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import {
  ADVANCE_ORIGIN_ID,
  advanceSlide,
  setSessionOverlay,
  SHOW_AT_LEAD_MS,
  statusOf,
  updateSnapshot,
  type Pointers,
  type SessionAccess,
} from '../../services/orvane/client/index.ts'
import { withoutLocalAddresses } from '../../services/orvane/delivery/localAddresses.ts'
import { carryOverDelivery, type Delivery } from '../../services/orvane/snapshot/build.ts'
import type { LiveSnapshot } from '../../services/orvane/snapshot/records.ts'
import { withinServiceLimit } from '../../services/orvane/snapshot/serviceLimit.ts'
import { mapVariants } from '../../services/orvane/snapshot/variants.ts'
import { isSessionLive, isStillLive, isViewer, liveAccess, logFailure, sessionClock } from './access.ts'
import { ovBackgroundClockForAdvance } from './backgroundPlayback.ts'
import { runBackgroundMediaUpload } from './liveMedia.ts'
import { buildOnAir, pointersOf, showing, type Built } from './onAir.ts'

const { getState, setState } = useEditorStore

interface Cue {
  /** Host milliseconds. */
  showAt: number
  transition: object
}
const freshRecords = () => ({
  /** The newest build, and the one that the service has. */
  current: null as Built | null,
  pushed: null as { built: Built; wire: string; slideIds: ReadonlySet<string> } | null,
  /** The press that receivers have not heard of yet. */
  cue: null as Cue | null,
  /** Something did not arrive, or was not sent during a pause: all is sent again when the service answers. */
  isBehind: false,
  failure: null as string | null,
  /** A session that was taken up again keeps its picture until the operator puts something on air. */
  leavesAlone: false,
  turn: Promise.resolve(),
  /** By file: unchanged slides go out with the media that they were delivered with. */
  deliveries: new Map<string, Delivery>(),
})
let records = freshRecords()

export const resetBroadcast = ({ leavesAlone = false } = {}): void =>
  void (records = { ...freshRecords(), leavesAlone })
export const currentBuild = (): Built | null => records.current
export const noteDelivery = (fileId: string, delivery: Delivery): void => void records.deliveries.set(fileId, delivery)
const pushedAs = (built: Built, snapshot: LiveSnapshot, wire = JSON.stringify(snapshot)) => ({
  built,
  wire,
  slideIds: new Set([...snapshot.slides, ...(snapshot.overlaySlides ?? [])].map(({ id }) => id)),
})
/** For the first snapshot, which goes with the start. */
export function noteStartedWith(built: Built, snapshot: LiveSnapshot): void {
  Object.assign(records, { current: built, pushed: pushedAs(built, snapshot) })
  recordLiveSnapshotTheme(getState().activeThemeId)
}

const isBroadcasting = () => isSessionLive() && getState().ovBroadcasting && !isViewer()

function noteFailure(error: unknown): void {
  const status = statusOf(error)
  // Asking again would not make it smaller.
  records.isBehind = status !== 413
  records.failure =
    status === 413
      ? 'This presentation is too large for Orvane. Phones keep what they show; split it into shorter ones.'
      : `Phones and screens are behind: ${errorText(error)}`
  setState({ ovError: records.failure })
}

/** Another machine hosts the session now. What did not arrive from here is its affair, and no fault to be shown. */
export function stopPublishing(): void {
  const { failure } = records
  resetBroadcast()
  setState(({ ovError }) => ({
    ovMediaUpload: initialAudienceSession().ovMediaUpload,
    ...(failure && failure === ovError && { ovError: null }),
  }))
}

/** One call at a time and in order, or an older slide could land last. Each looks at what is on air when its turn comes. */
function inTurn(failure: string, send: (access: SessionAccess) => Promise<boolean | void>): Promise<void> {
  const own = records
  const run = async () => {
    if (own !== records || !isBroadcasting()) return
    try {
      const hasSent = (await send(liveAccess())) !== false
      if (hasSent && !own.isBehind && own.failure && getState().ovError === own.failure) setState({ ovError: null })
    } catch (error) {
      logFailure(failure)(error)
      if (own === records && isSessionLive()) noteFailure(error)
    }
  }
  return (own.turn = own.turn.then(run))
}

const applyTransitionToPointedVariants = (snapshot: LiveSnapshot, pointers: Pointers, transition: object) =>
  mapVariants(snapshot, ({ slide, key, formatId, variant }) => {
    const isPointed = pointers[formatId]?.slideId === slide.id && pointers[formatId].variantId === key
    return isPointed && !variant.transition ? { ...variant, transition } : variant
  })

/** Every snapshot but the first goes this way. */
export const pushBuild = (built: Built, { isForced = false } = {}): Promise<void> =>
  inTurn('[ov] refresh: snapshot push failed', async (access) => {
    const pointers = built === records.current ? pointersOf(built) : null
    if (!pointers) return false
    const whole = withoutLocalAddresses(carryOverDelivery(built.raw, records.deliveries.get(built.file.id)))
    const slideId = Object.values(pointers)[0]?.slideId
    const snapshot = withinServiceLimit(whole, slideId, getState().ovcActiveOverlayIds)
    const wire = JSON.stringify(snapshot)
    if (!isForced && wire === records.pushed?.wire) {
      records.pushed.built = built
      recordLiveSnapshotTheme(getState().activeThemeId)
      return false
    }
    const [own, { cue }, { activeThemeId: themeId }] = [records, records, getState()]
    own.cue = null
    await updateSnapshot(
      access,
      cue ? applyTransitionToPointedVariants(snapshot, pointers, cue.transition) : snapshot,
      pointers,
    )
    own.pushed = pushedAs(built, snapshot, wire)
    recordLiveSnapshotTheme(themeId)
    if (isStillLive(access.sessionId))
      setState({ ovCurrentByFormat: pointers, ovLivePresentationFileId: built.restingId ? null : built.file.id })
    return true
  })

const ovAdvanceSlide = () =>
  inTurn('[ov] the new slide was not told:', async (access) => {
    const { cue, pushed } = records
    const advance = cue && pushed && pointersOf(pushed.built)
    const { slideId = '', buildStep } = Object.values(advance ?? {})[0] ?? {}
    // Of a long presentation that slide may still be on its way.
    if (!advance || !pushed.slideIds.has(slideId)) return false
    records.cue = null
    const timing = { ...ovBackgroundClockForAdvance(), showAt: sessionClock.fromLocal(cue.showAt) }
    await advanceSlide(access, {
      mode: 'linked',
      advance,
      originId: ADVANCE_ORIGIN_ID,
      transition: cue.transition,
      buildStep,
      ...timing,
    })
    if (isStillLive(access.sessionId)) setState({ ovCurrentByFormat: advance })
    return true
  })

let isForced = false
async function refresh(): Promise<void> {
  const [own, wasForced] = [records, isForced]
  isForced = false
  if (!isBroadcasting() || own.leavesAlone) return
  const made = await buildOnAir().catch(logFailure('[ov] refresh: snapshot build failed'))
  if (!made || own !== records) return
  const before = own.current
  const isSame =
    before?.card === made.card &&
    before.file.id === made.file.id &&
    JSON.stringify(before.raw) === JSON.stringify(made.raw)
  const built = isSame ? Object.assign(before, { file: made.file }) : made
  own.current = built
  if (!isSame || wasForced) void runBackgroundMediaUpload(built)
  await pushBuild(built, { isForced: wasForced })
  await ovAdvanceSlide()
}

let running: Promise<void> | null = null
let queued: Promise<void> | null = null
/** Brings the service's snapshot in step with what is on air. One runs at a time, and all calls meanwhile share the next. */
export function ovRefreshLiveContent({ onlyIfChanged = false } = {}): Promise<void> {
  isForced ||= !onlyIfChanged
  if (!running) return (running = refresh().finally(() => (running = null)))
  return (queued ??= running.then(() => {
    queued = null
    return ovRefreshLiveContent({ onlyIfChanged: true })
  }))
}
export const ovRepublishIfContentChanged = (): Promise<void> => ovRefreshLiveContent({ onlyIfChanged: true })

function transitionOf(live: LiveSlide, asked: StoredMotion | undefined): object {
  const slide = slideOfLive(live)
  if (asked?.type === 'cut' || !slide) return resolveSlideTransition({ globalDefault: asked })
  return resolveSlideTransition({
    variant: pickVariantEntry(slide, live.formatId)?.[1],
    presentationDefault: live.file.presentationSettings?.['defaultTransition'] as StoredMotion | undefined,
    globalDefault: asked ?? getState().ctrlGlobalTransitions.slide,
  })
}

const hasNextOf = ({ order, stepIndex }: LiveSlide): boolean => {
  const next = order.slice(stepIndex + 1).find(({ tier }) => tier !== 'overlay')
  return !next || records.pushed?.slideIds.has(next.id) === true
}

/** From now on the audience sees what is on here. The overlays of before would stay for good: here they are off. */
function endLeavingAlone(): void {
  if (records.leavesAlone) void sendOverlaysAgain()
  records.leavesAlone = false
}

/** Moves the pointers where the service has the slide already; else the deck goes first. */
export async function advanceSessionToSlide(
  live: LiveSlide,
  how: { cueAt?: number; transition?: StoredMotion },
): Promise<void> {
  const isBackgroundBack = showing.clearedOnSlideId !== null && getState().ovcLiveBackground !== null
  Object.assign(showing, { card: null }, isBackgroundBack && { clearedOnSlideId: null })
  endLeavingAlone()
  if (!isBroadcasting()) return
  records.cue = {
    showAt: how.cueAt ?? Math.max(Date.now(), live.pressedAt + SHOW_AT_LEAD_MS),
    transition: transitionOf(live, how.transition),
  }
  const { built, slideIds } = records.pushed ?? {}
  const isThere =
    built &&
    built === records.current &&
    built.file === live.file &&
    slideIds?.has(live.slideId) &&
    !isBackgroundBack &&
    pointersOf(built)
  if (isThere) await ovAdvanceSlide()
  // Of a long presentation the next part goes before it is needed.
  if (!isThere || !hasNextOf(live)) await ovRepublishIfContentChanged()
}

/** Whether the service has a snapshot with the slide. A slow screen is never waited for. */
export async function ovRoomReadyFor(slideId: string): Promise<boolean> {
  await (queued ?? running)
  return records.pushed?.slideIds.has(slideId) ?? false
}

export async function clearSessionContent(kind: 'slide' | 'background' | 'all'): Promise<void> {
  Object.assign(showing, {
    card: null,
    clearedOnSlideId: (kind === 'background' && getState().ovcLiveSlide?.slideId) || null,
  })
  endLeavingAlone()
  await Promise.all([kind === 'all' && ovSetOverlay({ action: 'clear' }), ovRepublishIfContentChanged()])
}

/** Null takes it away again. */
export function postCard(card: HeskSlide | null): Promise<void> {
  if (card === showing.card) return Promise.resolve()
  showing.card = card
  endLeavingAlone()
  return ovRepublishIfContentChanged()
}

let overlayTurn = Promise.resolve()
export function ovSetOverlay(note: OverlayNote): Promise<void> {
  const tell = async () => {
    const isMissing = note.action === 'show' && !records.pushed?.slideIds.has(note.slideId)
    if (isMissing) await ovRepublishIfContentChanged()
    // While the service is away they would queue up behind each other, and the catching up sends those that are on.
    await inTurn(
      '[ov] an overlay was not told:',
      async (access) => !records.isBehind && setSessionOverlay(access, note),
    )
  }
  return (overlayTurn = overlayTurn.then(tell))
}

/** Those that are on here, and no others. */
async function sendOverlaysAgain(): Promise<void> {
  void ovSetOverlay({ action: 'clear' })
  await Promise.all(
    getState()
      .ovcActiveOverlayIds.filter(isOverlayOn)
      .map((slideId) => ovSetOverlay({ action: 'show', slideId })),
  )
}

/** Everything anew: after a pause, and when the service answers again. */
export async function sendAllAgain(): Promise<void> {
  records.isBehind = false
  await ovRefreshLiveContent()
  if (!records.leavesAlone) await sendOverlaysAgain()
}
export const catchUp = (): Promise<void> => (records.isBehind && isBroadcasting() ? sendAllAgain() : Promise.resolve())

const MOST_LANGUAGES = 12
/** An attendee asked for the slides in another language. */
export async function ovFulfillLanguageRequest(code: string): Promise<void> {
  const { ovFulfilledLanguageRequests: known } = getState()
  if (!isSessionLive() || isViewer() || known.includes(code)) return
  if (!/^[a-z]{2,3}(-[a-z0-9]{2,8})?$/.test(code))
    return console.warn('[ov] language-request ignored (malformed code):', code)
  if (known.length >= MOST_LANGUAGES)
    return console.warn('[ov] language-request ignored (per-session language cap reached):', code)
  setState({ ovFulfilledLanguageRequests: [...known, code] })
  await ovRepublishIfContentChanged()
}
