import type { EditorState } from '../../hooks/editorStore/state.ts'
import { findPlaylistItem, runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  consolePorts,
  ovcMarkPresentationLive,
  resumeSlideOnAir,
  schedulePrefetchAdjacentStills,
  startWorkspace,
} from '../../presenting/console/index.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { deckLoaded, syncConsoleDeck } from './consoleLoader.ts'
import { clearInProPresenter, followLiveSlide } from './driveProPresenter.ts'
import { drivePcoLive } from './pcoLiveDrive.ts'
import { ovcPromoteSelected, ovcSelectNext, ovcSetSelectedItemId, selectFirstItem, stepRemoteRow } from './runsheet.ts'

const { getState, setState, subscribe } = useEditorStore
/** In the window's own storage: it outlives a crash of the page, and not the program. */
const placeKey = 'hesk-editor-playlist-place'

/** A row that was removed is neither selected nor active; its slide stays on air. */
function dropLostRows(state: EditorState): void {
  const items = runningPlaylist(state)?.items ?? []
  const isLost = (itemId: string | null) => itemId !== null && !items.some(({ id }) => id === itemId)
  if (!isLost(state.ovcSelectedItemId) && !isLost(state.ovcActiveItemId)) return
  setState({
    ...(isLost(state.ovcSelectedItemId) && { ovcSelectedItemId: null }),
    ...(isLost(state.ovcActiveItemId) && { ovcActiveItemId: null }),
  })
}

let advanceTimer: ReturnType<typeof setTimeout> | undefined
function onActiveItem(state: EditorState): void {
  const itemId = state.ovcActiveItemId
  ovcMarkPresentationLive(itemId)
  drivePcoLive(state)
  globalThis.sessionStorage?.setItem(placeKey, itemId ?? '')
  clearTimeout(advanceTimer)
  const item = findPlaylistItem(state, itemId)
  const afterMs = item?.kind === 'item' ? (item.autoAdvance?.afterMs ?? 0) : 0
  if (afterMs <= 0) return
  advanceTimer = setTimeout(() => {
    // Screens that the operator cleared stay clear.
    if (!getState().ovcLiveSlide) return
    ovcSetSelectedItemId(itemId)
    if (ovcSelectNext()) ovcPromoteSelected()
  }, afterMs)
}

function onChange(state: EditorState, before: EditorState): void {
  const isOtherActive = state.ovcActiveItemId !== before.ovcActiveItemId
  const isOtherList = state.playlists !== before.playlists || state.ovcWorkspace !== before.ovcWorkspace
  if (isOtherActive) onActiveItem(state)
  if (state.ovcLiveSlide !== before.ovcLiveSlide) followLiveSlide(state, before)
  if (isOtherList) dropLostRows(state)
  if (isOtherActive || isOtherList || state.ovcSelectedItemId !== before.ovcSelectedItemId) syncConsoleDeck()
  if (state.ovcActivePresentationFileId !== before.ovcActivePresentationFileId) schedulePrefetchAdjacentStills()
}

/** Shown by itself, a file that has a row would go on air without that row's key, arrangement and theme. */
function selectRowOf({ items }: Playlist, fileId: string): void {
  const row = items.find((item) => item.kind === 'item' && item.ref.source === 'hesk' && item.ref.fileId === fileId)
  if (row) ovcSetSelectedItemId(row.id)
}

/** Outputs outlive the editor's page: after a crash the service goes on at the row that is on air. */
async function takeUpPlace(): Promise<void> {
  const state = getState()
  const playlist = runningPlaylist(state)
  if (!playlist || state.ovcSelectedItemId) return
  const item = playlist.items.find(({ id }) => id === globalThis.sessionStorage?.getItem(placeKey))
  if (!item) return state.activeFileId ? selectRowOf(playlist, state.activeFileId) : selectFirstItem()
  ovcSetSelectedItemId(item.id)
  await deckLoaded()
  await resumeSlideOnAir()
}

async function start(): Promise<void> {
  consolePorts.runsheet.promoteSelected = ovcPromoteSelected
  consolePorts.runsheet.stepBack = () => stepRemoteRow(-1)
  consolePorts.runsheet.noteClear = clearInProPresenter
  subscribe(onChange)
  void ensureLibraryReady()
  await Promise.all([startWorkspace(), getState().refreshPlaylists('')])
  await takeUpPlace()
}

let starting: Promise<void> | undefined
/** From now on, and on every screen, the console follows the playlist that it runs. */
export const followRunsheet = (): Promise<void> =>
  (starting ??= start().catch((error: unknown) => console.error('[playlistLoader] No playlists were read:', error)))
