import type { ShowState } from '../../hooks/editorStore/audienceRecords.ts'
import { findPlaylist, runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import {
  deckLoaded,
  loadPlaylistItemPresentation,
  ovcSetActiveItemId,
  ovcSetSelectedItemId,
  ovcSelectActivePlaylist,
} from '../../playlists/running/index.ts'
import {
  isOverlayOn,
  ovcOverlayVisibilityFromSession,
  ovcPreviewProgram,
  ovcSetLiveBuildStep,
} from '../../presenting/console/forAudience/index.ts'
import {
  ovcActivateSlide,
  ovcClearBackground,
  ovcClearSlide,
  ovcLoadActivePresentation,
} from '../../presenting/console/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { getSessionSnapshot, setFollowing } from '../../services/orvane/client/index.ts'
import { claimPresentationLoad } from '../../services/playlists/loadClaims.ts'
import { isViewer, sessionAccess } from '../session/access.ts'
import { runsheetRowFor } from '../session/decks.ts'
import { presentationFromPublishedSnapshot } from './publishedDeck.ts'
import { runLocally } from './relay.ts'
import { changeCoOp, driverName, refuse } from './roles.ts'
import { deckSyncEntry, localDeck } from './showState.ts'

const { getState, setState } = useEditorStore
const PUBLISHED_RETRY_MS = 3000

type Live = NonNullable<ShowState['live']>
const fresh = () => ({
  /** Decks that are shown from the published copy or an old one, until this machine's own is current. */
  toReload: new Set<string>(),
  fetched: { fileId: '', at: 0 },
  previewKey: '',
  /** The row that the host had on air when the console was last brought to it. */
  itemId: null as string | null,
  toldWaiting: -1,
})
let memory = fresh()
export const forgetFollowing = (): void =>
  void (memory = { ...fresh(), toReload: isViewer() ? memory.toReload : new Set() })

const loadedFileId = () => getState().ovcActivePresentationFile?.id
const deckOf = (mirror: ShowState, fileId: string) => mirror.decks?.find((deck) => deck.fileId === fileId) ?? { fileId }

/** Selection and timers alone: nothing goes to an output. */
async function applyMirrorToConsole(
  { playlist, live, overlays, timers, transport }: ShowState,
  isFollowing: boolean,
): Promise<void> {
  if (playlist && playlist.fileId !== runningPlaylist(getState())?.id && findPlaylist(getState(), playlist.fileId))
    await ovcSelectActivePlaylist(playlist.fileId)
  const itemId = live?.itemId ?? null
  // Only when the host moves on: between that the person may look ahead.
  if (itemId && itemId !== memory.itemId && runningPlaylist(getState())?.items.some(({ id }) => id === itemId)) {
    memory.itemId = itemId
    if (!isFollowing) ovcSetActiveItemId(itemId)
    if (!getState().ovCoOp?.control.driving) ovcSetSelectedItemId(itemId)
    await deckLoaded()
  }
  const wanted = {
    ...((!live || live.fileId === loadedFileId()) && {
      ovcActiveSlideId: live?.slideId ?? null,
      ovcActiveStepIndex: live?.stepIndex ?? null,
    }),
    ...(!isFollowing && { ovcActiveOverlayIds: overlays }),
    ovcPresentationTimerLiveItemId: timers.liveItemId,
    ovcPresentationTimerStartedAt: timers.startedAt,
    ovcPresentationTimerFrozen: timers.frozen,
    tlMirror: transport === undefined ? {} : { transport },
  }
  const state = getState() as unknown as Record<string, unknown>
  const changed = Object.entries(wanted).filter(([field, value]) => !jsonValuesEqual(value, state[field]))
  if (changed.length && isViewer()) setState(Object.fromEntries(changed))
}

async function reloadDeck({ fileId, itemId }: Live & { fileId: string }, mirror: ShowState): Promise<void> {
  const row = runsheetRowFor(fileId, itemId)
  if (row) ovcSetSelectedItemId(row.itemId)
  await deckLoaded()
  const ref = row?.item.kind === 'item' ? row.item.ref : null
  await loadPlaylistItemPresentation({ ...deckOf(mirror, fileId), ...ref, fileId })
}

async function loadPublishedDeck({ fileId, slideId }: Live & { fileId: string }, mirror: ShowState): Promise<void> {
  if (memory.fetched.fileId === fileId && Date.now() - memory.fetched.at < PUBLISHED_RETRY_MS) return
  memory.fetched = { fileId, at: Date.now() }
  const published = await getSessionSnapshot(sessionAccess(getState().ovCoOp!.sessionId)).catch(() => null)
  const file = presentationFromPublishedSnapshot(
    published?.presentationSnapshot,
    fileId,
    slideId,
    deckOf(mirror, fileId).name,
  )
  if (!file || getState().ovCoOp?.mirror?.live?.fileId !== fileId) return
  claimPresentationLoad()
  await ovcLoadActivePresentation(file, { fileId }, { isPrepared: true })
  memory.toReload.add(fileId)
}

/** Makes the deck on air the loaded one: this machine's copy, else what was published. True when it was read anew. */
async function reachDeck(mirror: ShowState, given: Live): Promise<boolean> {
  if (!given.fileId) return false
  const live = { ...given, fileId: given.fileId }
  const deck = deckOf(mirror, live.fileId)
  const [own, before] = [localDeck(deck), getState().ovcActivePresentationFile]
  const isWaiting = deckSyncEntry(deck, own).state === 'waiting'
  const holdsSlide = before?.id === live.fileId && before.slides.some(({ id }) => id === live.slideId)
  const hasCaughtUp = !isWaiting && memory.toReload.delete(live.fileId)
  if (own && (hasCaughtUp || before?.id !== live.fileId)) await reloadDeck(live, mirror)
  else if (!own && !holdsSlide) await loadPublishedDeck(live, mirror)
  if (isWaiting) memory.toReload.add(live.fileId)
  return getState().ovcActivePresentationFile !== before
}

function judgeDecks({ decks = [] }: ShowState): void {
  const { sessionId, deckSync: before } = getState().ovCoOp!
  const deckSync = decks.map((deck) => deckSyncEntry(deck, localDeck(deck)))
  const waiting = deckSync.filter(({ state }) => state === 'waiting').length
  if (!jsonValuesEqual(deckSync, before)) changeCoOp({ deckSync })
  if (waiting === memory.toldWaiting) return
  memory.toldWaiting = waiting
  setFollowing(sessionAccess(sessionId), true, waiting).catch(() => (memory.toldWaiting = -1))
}

function readConsoleForFollow() {
  const { slideId: liveSlideId, file, stepIndex: liveStepIndex } = getState().ovcLiveSlide ?? {}
  return { liveSlideId, liveFileId: file?.id, liveStepIndex }
}

async function followSlide(mirror: ShowState, live: Live): Promise<void> {
  const isShown = () => {
    const { liveSlideId, liveFileId } = readConsoleForFollow()
    return liveSlideId === live.slideId && liveFileId === live.fileId
  }
  const isSettled =
    isShown() &&
    !memory.toReload.has(live.fileId ?? '') &&
    !getState().ovCoOp?.deckSync.some(({ state }) => state === 'waiting')
  const isReloaded = !isSettled && (await reachDeck(mirror, live))
  const { slideId, stepIndex, buildStep } = live
  if (
    isShown() &&
    !isReloaded &&
    (stepIndex === null ||
      getState().ovcLiveSlide!.order[stepIndex]?.id !== slideId ||
      readConsoleForFollow().liveStepIndex === stepIndex)
  )
    return ovcSetLiveBuildStep(buildStep ?? Infinity)
  // The slide's own actions ran on the host, and what they did comes with its show.
  if (loadedFileId() === live.fileId)
    await runLocally(() => ovcActivateSlide(slideId, stepIndex, { origin: 'resume', buildStep: buildStep ?? Infinity }))
}

/** Brings this machine's own outputs to the host's show. */
export async function followPass({ isForced = false } = {}): Promise<void> {
  const { mirror } = getState().ovCoOp ?? {}
  if (!mirror) return
  try {
    if (!isForced) judgeDecks(mirror)
    if (mirror.live) await followSlide(mirror, mirror.live)
    else if (getState().ovcLiveSlide) await runLocally(ovcClearSlide)
    for (const slideId of new Set([...getState().ovcActiveOverlayIds, ...mirror.overlays]))
      if (isOverlayOn(slideId) !== mirror.overlays.includes(slideId))
        await ovcOverlayVisibilityFromSession(slideId, mirror.overlays.includes(slideId))
    if (mirror.background === false && getState().ovcLiveBackground) await runLocally(ovcClearBackground)
  } catch (error) {
    refuse(`Couldn't follow ${driverName()}: ${errorText(error)}`)
  }
}

/** The host's slide in the program picture alone. */
async function previewHostLive(mirror: ShowState): Promise<void> {
  const { live, overlays } = mirror
  const key = JSON.stringify([live, overlays])
  const isNew = key !== memory.previewKey
  const mayLoad = live && !getState().ovCoOp?.control.driving && (isNew || memory.toReload.has(live.fileId ?? ''))
  const isReloaded = mayLoad && (await reachDeck(mirror, live))
  if ((!isNew && !isReloaded) || (live?.fileId && live.fileId !== loadedFileId())) return
  memory.previewKey = key
  await ovcPreviewProgram(live?.slideId ?? null, live?.buildStep)
}

let [isShowing, isWanted] = [false, false]
/** One pass at a time; a show that arrives meanwhile is taken up right after it. */
export async function showMirror(): Promise<void> {
  isWanted = true
  while (isWanted && !isShowing && isViewer()) {
    ;[isShowing, isWanted] = [true, false]
    try {
      const { mirror, following } = getState().ovCoOp!
      if (mirror) await applyMirrorToConsole(mirror, following)
      if (mirror && isViewer()) await (following ? followPass() : previewHostLive(mirror))
    } catch (error) {
      console.warn('[co-operator] the show of the host was not taken up:', error)
    }
    isShowing = false
  }
}
