import type { ContentPick, ContentSend } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { changeDestination, listDestinations } from '../../presenting/console/forAudience/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { assignContentToDevice, publishPresentation, statusOf } from '../../services/orvane/client/index.ts'
import { withoutLocalAddresses } from '../../services/orvane/delivery/localAddresses.ts'
import { DEFAULT_SCREEN_FORMAT_ID } from '../../services/orvane/snapshot/records.ts'
import { locateLibraryFile, type FilePointer } from '../../services/playlists/libraryFiles.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { readHostRecord } from '../../services/projectFolder/project/workspaceFolders.ts'
import { ovEnsureToken, serviceAccess } from '../session/access.ts'
import { buildDeckSnapshot, readDeck, type Deck } from '../session/decks.ts'
import { resolveMedia } from '../session/media.ts'
import { findPublishedId, rememberPublishedId } from './publishedContentStore.ts'
import { deviceIdOf } from './screenSet.ts'

const { getState, setState } = useEditorStore
export const NOT_CONNECTED = 'Not connected to Orvane — sign in and try again.'
const MISSING = "the file it points at couldn't be found"

type Report = (change: Partial<ContentSend>) => void
interface Planned extends FilePointer {
  name?: string | undefined
  themes?: Deck['themes']
}
/** What of a playlist a screen can play on its own. */
export function planPlaylistSend({ items, theme }: Pick<Playlist, 'items' | 'theme'>): {
  refs: Planned[]
  skipped: ContentSend['skipped']
} {
  const plan: ReturnType<typeof planPlaylistSend> = { refs: [], skipped: [] }
  for (const item of items) {
    if (item.kind !== 'item' || !item.ref) continue
    const { ref, titleCache: name } = item
    const themes = {
      playlistThemeId: theme?.projectId,
      playlistItemThemeId: item.themeOverride?.projectId,
      arrangement: ref.arrangement,
    }
    if (ref.source !== 'hesk')
      plan.skipped.push({
        name: name || 'ProPresenter item',
        reason: 'ProPresenter items play from ProPresenter, not from a screen',
      })
    else if (ref.fileId) plan.refs.push({ fileId: ref.fileId, projectId: ref.projectId, name, themes })
    else plan.skipped.push({ name: name || 'Untitled item', reason: MISSING })
  }
  return plan
}

export async function planSend(pick: ContentPick): Promise<ReturnType<typeof planPlaylistSend>> {
  if (pick.kind === 'presentation') return { refs: [pick], skipped: [] }
  await ensureLibraryReady()
  const path = locateLibraryFile(pick)?.entry.filePath
  const playlist = path ? await readHostRecord<Playlist>(path) : null
  if (!Array.isArray(playlist?.items)) throw new Error("Couldn't find that playlist in the library.")
  return planPlaylistSend(playlist)
}

const failWith = (sentence: string) => (cause: unknown) => {
  console.warn('[ov] content send failed:', cause)
  throw new Error(sentence, { cause })
}

async function publishHeskFile(ref: FilePointer, deck: Deck, report: Report) {
  const name = deck.file.name || 'Untitled'
  const screenFormatIds = [DEFAULT_SCREEN_FORMAT_ID]
  report({ step: 'building', message: `Preparing “${name}”…` })
  const raw = await buildDeckSnapshot(deck, { runtimeScreenFormatIds: screenFormatIds }).catch(
    failWith(`Couldn't prepare “${name}” to send.`),
  )
  const { snapshot, failures, fontFailures } = await resolveMedia(raw, deck.projectPath, {
    screenFormatIds,
    awaitVideo: true,
    onProgress: (mediaUploaded, mediaTotal) =>
      mediaTotal &&
      report({
        step: 'uploading',
        done: mediaUploaded,
        total: mediaTotal,
        message: `Uploading media ${mediaUploaded} of ${mediaTotal}…`,
      }),
  })
  const items = snapshot.slides.map((slide) => ({
    kind: 'slide',
    slideId: slide.id,
    ...(slide.name && { name: slide.name }),
  }))
  const body = {
    manifest: { ...withoutLocalAddresses(snapshot), version: 1, type: deck.file.type, name, items },
    name,
    kind: 'playlist' as const,
  }
  const id = (await findPublishedId(ref)) ?? undefined
  report({ step: 'publishing', message: `${id ? 'Updating' : 'Publishing'} “${name}”…` })
  const { presentation } = await publishPresentation(serviceAccess(), { ...body, id })
    // The service no longer knows it, or it is another account's.
    .catch((error: unknown) =>
      id && [403, 404].includes(statusOf(error))
        ? publishPresentation(serviceAccess(), body)
        : Promise.reject(error as Error),
    )
    .catch(failWith(`Couldn't publish “${name}”.`))
  await rememberPublishedId(ref, presentation.id, name)
  return { id: presentation.id, name, failures: failures.filter((one) => !fontFailures.includes(one)) }
}

export function noteAssignedContent(
  deviceId: string,
  assigned: { presentationIds: string[]; names: string[]; notified: boolean },
): void {
  for (const { id } of listDestinations().filter((one) => one.kind === 'ov-device' && deviceIdOf(one) === deviceId))
    changeDestination(id, (screen) => ({
      ...screen,
      opts: { ...screen.opts, assignedContent: { ...assigned, assignedAt: Date.now() } },
    }))
}

interface Send {
  deviceId: string
  pick: ContentPick
  /** Asked once all is uploaded, which can take minutes. */
  isWanted?: () => boolean
}
async function sendContentToScreen({ deviceId, pick, isWanted }: Send, report: Report): Promise<void> {
  if (!(await ovEnsureToken())) throw new Error(NOT_CONNECTED)
  const { refs, skipped } = await planSend(pick)
  report({ skipped })
  if (!refs.length)
    throw new Error(
      skipped.length
        ? 'Nothing in that playlist can play on a screen on its own.'
        : 'That file has nothing a screen can show.',
    )
  const published: Awaited<ReturnType<typeof publishHeskFile>>[] = []
  for (const ref of refs) {
    const deck = await readDeck(ref, ref.themes)
    if (!deck) skipped.push({ name: ref.name ?? ref.fileId, reason: MISSING })
    else if (deck.file.slides.some(({ tier }) => tier !== 'overlay'))
      published.push(await publishHeskFile(ref, deck, report))
  }
  if (!published.length)
    throw new Error(
      skipped.some(({ reason }) => reason === MISSING)
        ? "Couldn't read any of that content off disk."
        : 'Nothing to send — that file has no slides to show.',
    )
  if (isWanted?.() === false) return report({ state: 'idle' })
  const assignedPresentationIds = published.map(({ id }) => id)
  report({
    step: 'assigning',
    message: published.length === 1 ? 'Sending to the screen…' : `Sending ${published.length} items to the screen…`,
  })
  const answer = await assignContentToDevice(serviceAccess(), deviceId, assignedPresentationIds).catch(
    failWith('Published, but the screen could not be given it.'),
  )
  const notified = answer?.notified !== false
  const names = published.map(({ name }) => name)
  noteAssignedContent(deviceId, { presentationIds: assignedPresentationIds, names, notified })
  const message = notified ? 'Sent — the screen has it now.' : 'Sent — the screen will pick it up when it wakes.'
  report({
    state: 'done',
    step: null,
    message,
    skipped: [...skipped],
    mediaFailures: published.flatMap(({ failures }) => failures),
  })
}

let newestSend = 0
/** Gives a paired screen a presentation or a playlist to play on its own. It never fails: the store says how it went. */
export async function ovcSendContentToScreen(send: Send): Promise<void> {
  const own = ++newestSend
  const report: Report = (change) =>
    own === newestSend && setState({ ovcContentSend: { ...getState().ovcContentSend, ...change } })
  report({
    state: 'running',
    deviceId: send.deviceId,
    step: 'building',
    message: 'Getting things ready…',
    mediaFailures: [],
    skipped: [],
  })
  await sendContentToScreen(send, report).catch((error: unknown) =>
    report({ state: 'error', message: errorText(error) }),
  )
}
export const ovcDismissContentSend = (): void =>
  setState({ ovcContentSend: { state: 'idle', mediaFailures: [], skipped: [] } })
