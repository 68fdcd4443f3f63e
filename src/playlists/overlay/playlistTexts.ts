import { counted } from '../../services/app/amountTexts.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { formatTotal, timetableOf } from '../../services/playlists/times.ts'

export const typeLabelOf = ({ playlistType }: Playlist): string =>
  playlistType === 'propresenter' ? 'ProPresenter' : 'Hesk'

/** "7 items · 42:00" */
export function describeSize(playlist: Playlist): string {
  const { totalSec } = timetableOf(playlist)
  return counted(playlist.items.length, 'item') + (totalSec ? ` · ${formatTotal(totalSec)}` : '')
}
