import type { EditorState } from '../../hooks/editorStore/state.ts'
import {
  deckIdOf,
  deckIdOfRef,
  findPlaylist,
  itemOfLoadedDeck,
  loadedPlaylistItem,
  runningPlaylist,
} from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  changeWorkspace,
  ovcActivateSlide,
  ovcMarkPresentationLive,
  startWorkspace,
} from '../../presenting/console/index.ts'
import { isSectionHeader } from '../../services/playlists/items.ts'
import { claimPresentationLoad } from '../../services/playlists/loadClaims.ts'
import type { PlaylistRef } from '../../services/playlists/records.ts'
import { deckLoaded, syncConsoleDeck } from './consoleLoader.ts'
import { drivenRefOf, stepInProPresenter, triggerPPPresentation } from './driveProPresenter.ts'
import { loadPlaylistItemPresentation, loadProPresenterRunsheetItem } from './loadPresentation.ts'

const { getState, setState } = useEditorStore

/** Shows a row's slides; nothing goes on air. Null shows the editor's file again. */
export function ovcSetSelectedItemId(itemId: string | null): void {
  const wasLoaded = loadedPlaylistItem(getState())?.id === itemId
  setState({ ovcSelectedItemId: itemId, ...(itemId === null && { ovcActiveItemId: null }) })
  // Its file could not be read the last time, or a schedule has loaded another since.
  const isAway = !itemOfLoadedDeck(getState())
  syncConsoleDeck({ reload: wasLoaded && isAway })
}

const ovcSetActiveItemId = (itemId: string): void => setState({ ovcActiveItemId: itemId })

/** Sections' bars are passed over. False at either end. */
function selectNeighbour(step: 1 | -1): boolean {
  const items = runningPlaylist(getState())?.items ?? []
  const inOrder = step === 1 ? items : items.toReversed()
  const at = inOrder.findIndex(({ id }) => id === loadedPlaylistItem(getState())?.id)
  const next = inOrder.slice(at + 1).find((item) => !isSectionHeader(item))
  if (next) ovcSetSelectedItemId(next.id)
  return next !== undefined
}
export const ovcSelectNext = (): boolean => selectNeighbour(1)
export const ovcSelectPrev = (): boolean => selectNeighbour(-1)

const isWaiting = ({ ovcSelectedItemId, ovcActiveItemId }: EditorState) =>
  ovcSelectedItemId !== null && ovcSelectedItemId !== ovcActiveItemId

/** Of a row whose file is not on this computer: ProPresenter plays it alone. */
const remoteRefOf = (state: EditorState) =>
  itemOfLoadedDeck(state) ? null : drivenRefOf(state, loadedPlaylistItem(state))

/** False unless the row on air is such a one. */
export function stepRemoteRow(direction: 1 | -1): boolean {
  const isRemote = !isWaiting(getState()) && remoteRefOf(getState()) !== null
  if (isRemote) stepInProPresenter(direction)
  return isRemote
}

/** Of the deck that is loaded. False when it has only overlays, or nothing. */
export async function playFirstSlide(options?: Parameters<typeof ovcActivateSlide>[2]): Promise<boolean> {
  const slides = getState().ovcCurrentPresentationSlides
  const position = slides.findIndex(({ tier }) => tier !== 'overlay')
  if (position >= 0) await ovcActivateSlide(slides[position]!.id, position, options)
  return position >= 0
}

async function startSelected(itemId: string): Promise<void> {
  await deckLoaded()
  // A schedule may have loaded another deck since.
  if (getState().ovcActivePresentationFileId && !itemOfLoadedDeck(getState())) syncConsoleDeck({ reload: true })
  await deckLoaded()
  const state = getState()
  if (state.ovcSelectedItemId !== itemId || !isWaiting(state)) return
  const item = loadedPlaylistItem(state)
  const remote = remoteRefOf(state)
  if (remote) triggerPPPresentation(remote)
  // An item without slides, as a prayer, begins with the screens as they are.
  if (remote || !deckIdOf(item)) return ovcSetActiveItemId(itemId)
  if (itemOfLoadedDeck(state)) await playFirstSlide()
}

/** Loads a presentation that no row need name, and begins it. False when it can't be read or has no slide. */
export async function playOutsideRunsheet(ref: PlaylistRef): Promise<boolean> {
  const isLoaded = () => getState().ovcActivePresentationFileId === deckIdOfRef(ref)
  // Read again, it would lose the key and the arrangement of its row.
  if (isLoaded()) claimPresentationLoad()
  else if (!(await (ref.source === 'pp' ? loadProPresenterRunsheetItem(ref) : loadPlaylistItemPresentation(ref))))
    return false
  // The row that played before is over.
  if (isLoaded() && !itemOfLoadedDeck(getState())) ovcMarkPresentationLive(null)
  // A load that was overtaken is no failure.
  return !isLoaded() || playFirstSlide()
}

/** Puts the selected row on air from its first slide. False when it is on air already, and "Next" has to step. */
export function ovcPromoteSelected(): boolean {
  const state = getState()
  const item = loadedPlaylistItem(state)
  if (!item) return false
  if (!isWaiting(state)) return stepRemoteRow(1)
  // It went on air as the editor's file, before its row was selected: it goes on from where it is.
  if (state.ovcActiveItemId === null && state.ovcLiveSlide && state.ovcLiveSlide.file.id === deckIdOf(item)) {
    ovcSetActiveItemId(item.id)
    return false
  }
  startSelected(item.id).catch((error: unknown) => console.error('[playlistLoader] The row did not start:', error))
  return true
}

export function selectFirstItem(): void {
  const items = runningPlaylist(getState())?.items ?? []
  ovcSetSelectedItemId(items.find((item) => !isSectionHeader(item))?.id ?? null)
}

/** Makes it the console's playlist; null runs none. What is on air stays there. */
export async function ovcSelectActivePlaylist(playlistId: string | null): Promise<void> {
  await startWorkspace()
  await getState().setActivePlaylistId('', playlistId)
  const playlist = findPlaylist(getState(), playlistId)
  if (playlist && playlist === runningPlaylist(getState()) && loadedPlaylistItem(getState())) return
  changeWorkspace(() => ({ activePlaylistRef: playlist ? { fileId: playlist.id } : null }))
  setState({
    ovcActiveItemId: null,
    ovcPresentationTimerLiveItemId: null,
    ovcPresentationTimerStartedAt: null,
    ovcPresentationTimerFrozen: {},
    ovcPresentationTimerTriggerOrder: [],
  })
  selectFirstItem()
}
