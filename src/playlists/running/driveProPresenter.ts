import type { LiveSlide } from '../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { findPlaylistItem, runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { backendAt, ctrlClearLayer, ctrlStep, ctrlTriggerSlide } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaylistItem, ProPresenterRef } from '../../services/playlists/records.ts'
import { presentationSystemApi } from '../../services/presentationSystems/presentationSystemApi.ts'

const type = 'propresenter'
const isDriving = (state: EditorState) => runningPlaylist(state)?.playlistType === type

/** The presentation that a row plays in ProPresenter, when its playlist drives that. */
export const drivenRefOf = (state: EditorState, item: PlaylistItem | undefined): ProPresenterRef | null =>
  isDriving(state) && item?.kind === 'item' && item.ref?.source === 'pp' ? item.ref : null

function isConnected(): boolean {
  const isThere = useEditorStore.getState().ppStatus === 'connected'
  if (!isThere) toastService.warning('ProPresenter is not connected: it shows nothing of this.')
  return isThere
}

/** Goes live there at the first slide of the row's arrangement. */
export function triggerPPPresentation({ uuid, arrangement }: ProPresenterRef): void {
  if (!isConnected()) return
  const [, host, port] = backendAt(type)
  const start = import('../../services/proPresenter/libraryFiles.ts').then((files) =>
    files.resolveArrangementStartIndex(host, port, uuid, arrangement),
  )
  void ctrlTriggerSlide(uuid, start, type)
}
export function stepInProPresenter(direction: 1 | -1): void {
  if (isConnected()) void ctrlStep(direction, type)
}
export function clearInProPresenter(layer: string): void {
  const state = useEditorStore.getState()
  if (isDriving(state) && state.ppStatus === 'connected') void ctrlClearLayer(layer, type)
}

/** By slide of the decks that were read from ProPresenter's files. */
export const placesInGroups = new Map<string, { group: string; offset: number }>()

/** ProPresenter counts its slides in the arrangement that is chosen there, which need not be the row's. */
async function indexInProPresenter(uuid: string, { slideId, stepIndex }: LiveSlide): Promise<number> {
  const place = placesInGroups.get(slideId)
  const detail =
    place && (await presentationSystemApi.getPresentationDetail(...backendAt(type), uuid).catch(() => null))
  if (!detail) return stepIndex
  const found = detail.groups
    .filter(({ name, slideCount }) => name === place.group && place.offset < slideCount)
    .map(({ startIndex }) => startIndex + place.offset)
  return found.includes(stepIndex) ? stepIndex : (found[0] ?? stepIndex)
}

/** ProPresenter shows the slide that went on air here. */
export function followLiveSlide(state: EditorState, before: EditorState): void {
  const { ovcLiveSlide: live } = state
  const active = findPlaylistItem(state, state.ovcActiveItemId)
  const uuid = drivenRefOf(state, active)?.uuid
  if (uuid && live?.file.id === `pp:${uuid}` && live.pressedAt !== before.ovcLiveSlide?.pressedAt && isConnected())
    void ctrlTriggerSlide(uuid, indexInProPresenter(uuid, live), type)
}
