import { loadedPlaylistItem, runningPlaylist } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { prefetchAdjacentStills } from '../../../previews/prefetchAdjacentStills.ts'
import { deckStills } from './deckStills.ts'

const { getState } = useEditorStore
/** The row that was just chosen comes first. */
const delayMs = 750
let timer: ReturnType<typeof setTimeout> | undefined

export function schedulePrefetchAdjacentStills(): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    const focused = () => loadedPlaylistItem(getState())?.id
    const [items, focusedItemId] = [runningPlaylist(getState())?.items ?? [], focused()]
    const request = { items, focusedItemId, formatId: getState().ovcActiveFormatId, stills: deckStills }
    prefetchAdjacentStills({ ...request, stillWanted: () => focused() === focusedItemId }).catch(() => {})
  }, delayMs)
}
