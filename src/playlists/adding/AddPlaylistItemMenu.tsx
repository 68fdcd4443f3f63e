import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { beginPlaylistHandoff } from '../../hooks/documents/playlistHandoff.ts'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { newSectionHeader, newTimedItem } from '../../services/playlists/items.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { runCommand } from '../../ui/commands/registry.ts'
import { IconAction } from '../parts.tsx'
import { itemEditsOf } from '../rows/itemEdits.ts'
import { ChoosePresentation } from './ChoosePresentation.tsx'

function importDocumentFor({ id }: Playlist): void {
  beginPlaylistHandoff(id)
  void runCommand('import-document')
}

export function AddPlaylistItemMenu({ playlist, isIconOnly = false }: { playlist: Playlist; isIconOnly?: boolean }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isChoosing, setChoosing] = useState(false)
  const { add } = itemEditsOf(playlist.id)
  const onPickPresentation = () => setChoosing(true)
  const onAddItem = () => add(null, newTimedItem())
  const onAddDivider = () => add(null, newSectionHeader())
  const onImportDocument = () => importDocumentFor(playlist)
  const entries = [
    { label: 'Presentation…', act: onPickPresentation },
    { label: 'Add item (no presentation yet)', act: onAddItem },
    { label: 'Add header', act: onAddDivider },
    { label: 'Import document…', act: onImportDocument },
  ]
  return (
    <>
      {isIconOnly ? (
        <IconAction label="Add item" Icon={Add} onClick={({ currentTarget }) => setAnchor(currentTarget)} />
      ) : (
        <Button variant="outlined" startIcon={<Add />} onClick={({ currentTarget }) => setAnchor(currentTarget)}>
          Add Item
        </Button>
      )}
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
      {isChoosing && <ChoosePresentation playlist={playlist} onClose={() => setChoosing(false)} />}
    </>
  )
}
