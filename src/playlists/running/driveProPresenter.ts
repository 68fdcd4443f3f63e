import type { EditorState } from '../../hooks/editorStore/state.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { proPresenterAt } from '../../services/proPresenter/network/proPresenterSystem.ts'

/** The presentation that a row plays in ProPresenter, when its playlist drives that. */
export function drivenUuidOf(state: EditorState, item: PlaylistItem | undefined): string | null {
  const isDriving = runningPlaylist(state)?.playlistType === 'propresenter'
  return isDriving && item?.kind === 'item' && item.ref?.source === 'pp' ? item.ref.uuid : null
}

let turn: Promise<unknown> = Promise.resolve()
/** In the order of the presses: two quick ones must not arrive the other way round. */
export function triggerInProPresenter(uuid: string, slide: number | 'next'): void {
  const { ppHost: host, ppPort: port, ppStatus } = useEditorStore.getState()
  if (ppStatus !== 'connected') return toastService.warning('ProPresenter is not connected: it shows nothing of this.')
  const proPresenter = proPresenterAt({ host, port })
  turn = turn
    .then(() => (slide === 'next' ? proPresenter.triggerNext() : proPresenter.triggerSlide(uuid, slide)))
    .catch((error: unknown) => toastService.error(`ProPresenter did not take the slide: ${errorText(error)}`))
}

/** ProPresenter shows the slide that went on air here. */
export function followLiveSlide(state: EditorState, before: EditorState): void {
  const { ovcLiveSlide: live } = state
  const active = runningPlaylist(state)?.items.find(({ id }) => id === state.ovcActiveItemId)
  const uuid = drivenUuidOf(state, active)
  if (uuid && live?.file.id === `pp:${uuid}` && live.pressedAt !== before.ovcLiveSlide?.pressedAt)
    triggerInProPresenter(uuid, live.stepIndex)
}
