import type { PreloadState, PreparedDeck } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { getSessionReadiness, publishSessionManifest, statusOf } from '../../services/orvane/client/index.ts'
import {
  buildSessionManifest,
  preloadRefusalMessage,
  type PreloadDeck,
} from '../../services/orvane/delivery/manifest.ts'
import type { MediaOptions } from '../../services/orvane/delivery/passes.ts'
import type { LiveSnapshot } from '../../services/orvane/snapshot/records.ts'
import { isSessionLive, isStillLive, isViewer, liveAccess, logFailure } from './access.ts'
import { noteDelivery } from './broadcast.ts'
import {
  buildDeckSnapshot,
  listServiceRows,
  loadedDeck,
  readRunsheetPresentation,
  runtimeScreenFormatIdsFor,
  type Deck,
} from './decks.ts'
import { changeMediaUpload } from './liveMedia.ts'
import { resolveMedia } from './media.ts'
import type { Built } from './onAir.ts'

const { getState, setState } = useEditorStore
const LIVE_UPLOAD_POLL_MS = 250

let registered = new Map<string, PreloadDeck>()
let publishedText = ''
let turn = Promise.resolve()
export function resetPreload(): void {
  ;[registered, publishedText] = [new Map(), '']
}
const changePreload = (change: Partial<PreloadState>) =>
  setState(({ ovPreload }) => ({ ovPreload: { ...ovPreload, ...change } }))

interface ServiceDeck {
  itemId: string
  fileId: string
  name: string
  read: () => Promise<Deck | null>
}
/** Without a playlist the service is the one presentation that is loaded. */
function listServiceDecks(): ServiceDeck[] {
  const rows = listServiceRows().map((row) => ({ ...row, read: () => readRunsheetPresentation(row) }))
  const deck = loadedDeck()
  if (rows.length || !deck) return rows
  return [{ itemId: deck.file.id, fileId: deck.file.id, name: deck.file.name, read: async () => deck }]
}

async function publishSessionPreload(): Promise<void> {
  const decks = listServiceDecks().flatMap(({ itemId }) => registered.get(itemId) ?? [])
  if (!decks.length || !isSessionLive() || isViewer()) return
  const { ovcActiveItemId, ovLivePresentationFileId } = getState()
  const manifest = buildSessionManifest(decks, ovcActiveItemId ?? ovLivePresentationFileId, runtimeScreenFormatIdsFor())
  const [text, access] = [JSON.stringify(manifest), liveAccess()]
  if (text === publishedText) return
  try {
    const { manifestVersion } = await publishSessionManifest(access, manifest)
    if (!isStillLive(access.sessionId)) return
    publishedText = text
    changePreload({ manifest, manifestVersion, rejection: null })
  } catch (error) {
    const [status, message] = [statusOf(error), errorText(error, '')]
    const isUnsupported = status === 405 || (status === 404 && message !== 'session-not-found')
    if (isUnsupported || !isStillLive(access.sessionId)) return
    console.warn(`[ov] preload manifest refused (${status}):`, message)
    changePreload({ rejection: preloadRefusalMessage(status, message) })
  }
}
/** Tells the screens what the whole service needs, when that has changed. */
const publishPreloadManifest = (): Promise<void> => (turn = turn.then(publishSessionPreload))
function registerPreloadDecks(decks: readonly PreloadDeck[]): Promise<void> {
  for (const deck of decks) registered.set(deck.itemId, deck)
  return publishPreloadManifest()
}

export const registerLiveDeck = ({ file }: Built, snapshot: LiveSnapshot): Promise<void> =>
  registerPreloadDecks(
    listServiceDecks().flatMap(({ itemId, name, fileId }) => (fileId === file.id ? [{ itemId, name, snapshot }] : [])),
  )

let [isReading, isReadWanted] = [false, false]
export async function readPreloadReadiness(): Promise<void> {
  isReadWanted = true
  while (isReadWanted && !isReading && isSessionLive()) {
    ;[isReading, isReadWanted] = [true, false]
    const access = liveAccess()
    const readiness = await getSessionReadiness(access).catch(logFailure('[ov] preload readiness read failed:'))
    isReading = false
    if (readiness && isStillLive(access.sessionId)) changePreload({ readiness })
  }
}

/** Sends a deck's media ahead, so that it goes live in one step. Answers how many files failed; null when it can't be read. */
async function sendAhead(sessionId: string, { itemId, name, read }: ServiceDeck, options: Partial<MediaOptions>) {
  const deck = await read()
  if (!deck) return null
  const screenFormatIds = runtimeScreenFormatIdsFor({ goingLive: true })
  const raw = await buildDeckSnapshot(deck, {
    runtimeScreenFormatIds: screenFormatIds,
    extraLanguages: getState().ovFulfilledLanguageRequests,
  })
  const focus = { has: () => isStillLive(sessionId) }
  const { snapshot, failures } = await resolveMedia(raw, deck.projectPath, { screenFormatIds, focus, ...options })
  if (!isStillLive(sessionId)) return null
  // One that went on air meanwhile has a newer delivery of its own.
  if (getState().ovcLiveSlide?.file.id !== deck.file.id || !getState().ovBroadcasting)
    noteDelivery(deck.file.id, { raw, snapshot })
  await registerPreloadDecks([{ itemId, name, snapshot }])
  return failures.length
}

async function prepareDeck(sessionId: string, deck: ServiceDeck): Promise<void> {
  let bytesDone = 0
  const mark = (change: Partial<PreparedDeck>) => {
    const { ovPrepare } = getState()
    const decks = ovPrepare?.decks.map((one) => (one.itemId === deck.itemId ? { ...one, ...change } : one))
    if (decks && isStillLive(sessionId)) setState({ ovPrepare: { ...ovPrepare!, decks } })
  }
  mark({ state: 'preparing', filesDone: 0, filesTotal: 0, bytesDone })
  try {
    const failed = await sendAhead(sessionId, deck, {
      awaitVideo: true,
      onProgress: (filesDone, filesTotal) => mark({ filesDone, filesTotal }),
      onFileState: ({ state, bytes = 0 }) => state === 'done' && mark({ bytesDone: (bytesDone += bytes) }),
    })
    if (failed === null)
      return mark({ state: 'failed', detail: 'Could not open this presentation — it loads when it goes live' })
    mark({
      state: 'ready',
      ...(failed > 0 && { detail: `${counted(failed, 'file')} could not be sent — shown as authored` }),
    })
  } catch (error) {
    console.warn('[ov] prepare: deck failed (it resolves when it goes live):', deck.itemId, error)
    mark({ state: 'failed', detail: 'Could not be prepared — it loads when it goes live' })
  }
}

/** For a session on hold: every deck with its clips, one after the other. */
export async function prepareSessionDecks(sessionId: string): Promise<void> {
  const decks = listServiceDecks()
  setState({
    ovPrepare: {
      sessionId,
      phase: 'preparing',
      decks: decks.map(({ itemId, name }) => ({ itemId, name, state: 'waiting' })),
    },
  })
  for (const deck of decks) if (isStillLive(sessionId)) await prepareDeck(sessionId, deck)
  const { ovPrepare } = getState()
  if (isStillLive(sessionId) && ovPrepare?.phase === 'preparing')
    setState({ ovPrepare: { ...ovPrepare, phase: 'prepared' } })
}

/** False when a picture could not be sent; null when the session ended meanwhile. */
async function prewarmPlaylistMedia(sessionId: string, decks: readonly ServiceDeck[]): Promise<boolean | null> {
  let hasFailed = false
  for (const [done, deck] of decks.entries()) {
    while (isStillLive(sessionId) && getState().ovMediaUpload.state === 'uploading')
      await new Promise((resolve) => setTimeout(resolve, LIVE_UPLOAD_POLL_MS))
    if (!isStillLive(sessionId)) return null
    changeMediaUpload({ prewarm: { state: 'running', done, total: decks.length } })
    // Drawing competes with the show: only the next deck's pictures are made ahead.
    const failed = await sendAhead(sessionId, deck, { drawsNothing: done > 0 }).catch(
      logFailure('[ov] playlist prewarm pass failed (non-fatal):'),
    )
    hasFailed ||= failed !== 0
  }
  return !hasFailed
}

let prewarming: string | null = null
/** While live: the pictures of the playlist's other decks, those that come next first. The deck on air always goes before them. */
export async function runPlaylistPrewarm(sessionId: string): Promise<void> {
  const { ovcActiveItemId, ovcLiveSlide, ovPrepare } = getState()
  const all = listServiceDecks()
  const at = all.findIndex(({ itemId }) => itemId === ovcActiveItemId)
  const isTaken = ({ itemId, fileId }: ServiceDeck) =>
    registered.has(itemId) ||
    fileId === ovcLiveSlide?.file.id ||
    ovPrepare?.decks.some((deck) => deck.itemId === itemId)
  const decks = [...all.slice(at + 1), ...all.slice(0, at + 1)].filter((deck) => !isTaken(deck))
  if (!decks.length || prewarming === sessionId || !listServiceRows().length) return
  prewarming = sessionId
  const isComplete = await prewarmPlaylistMedia(sessionId, decks)
  if (isComplete === null) return
  prewarming = null
  if (isStillLive(sessionId))
    changeMediaUpload({ prewarm: { state: isComplete ? 'done' : 'error', done: decks.length, total: decks.length } })
}
