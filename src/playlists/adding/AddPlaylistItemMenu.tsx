import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { OptionsMenu } from '../../app/index.ts'
import { newSectionHeader, newTimedItem } from '../../services/playlists/items.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { IconAction } from '../parts.tsx'
import { itemEditsOf } from '../rows/itemEdits.ts'
import { ChoosePresentation } from './ChoosePresentation.tsx'

export function AddPlaylistItemMenu({ playlist, isIconOnly = false }: { playlist: Playlist; isIconOnly?: boolean }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isChoosing, setChoosing] = useState(false)
  const { add } = itemEditsOf(playlist.id)
  const entries = [
    { label: 'Presentation…', act: () => setChoosing(true) },
    { label: 'Add item (no presentation yet)', act: () => add(null, newTimedItem()) },
    { label: 'Add header', act: () => add(null, newSectionHeader()) },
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
