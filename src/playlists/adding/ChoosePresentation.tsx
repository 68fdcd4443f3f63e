import { newPresentationItem } from '../../services/playlists/items.ts'
import { attachChosen } from '../../services/playlists/plans/planRows.ts'
import type { Playlist, PlaylistItem, PlaylistRef } from '../../services/playlists/records.ts'
import { itemEditsOf } from '../rows/itemEdits.ts'
import { AddPresentationDialog } from './AddPresentationDialog.tsx'

interface Props {
  playlist: Playlist
  /** The row that takes it; without one it goes to the end. */
  item?: PlaylistItem
  initialSearch?: string
  onClose: () => void
}

export function ChoosePresentation({ playlist, item, initialSearch, onClose }: Props) {
  const pick = (ref: PlaylistRef, name: string) => {
    const edits = itemEditsOf(playlist.id)
    onClose()
    void (item
      ? edits.update(item.id, (row) => attachChosen(row, ref, name))
      : edits.add(null, newPresentationItem(ref, name)))
  }
  return (
    <AddPresentationDialog
      playlistType={playlist.playlistType}
      title={item && (item.kind === 'item' ? 'Replace Presentation' : 'Attach Presentation')}
      initialSearch={initialSearch}
      onPick={pick}
      onCancel={onClose}
    />
  )
}
