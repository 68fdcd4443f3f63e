import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import { useState } from 'react'
import { OptionsMenu, type MenuOption } from '../../ui/menus/OptionsMenu.tsx'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

/** The name of the presentation that the slides are in, and what else can be done with it. */
export function PresentationHeader({ fileId, entries }: { fileId: string; entries: MenuOption[] }) {
  const name = useEditorStore((state) => state.files.find(({ id }) => id === fileId)?.name ?? '')
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const rename = (typed: string) => typed.trim() && useEditorStore.getState().renameFile(fileId, typed.trim())
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) auto', alignItems: 'center', gap: 0.5 }}>
      <CommitTextField label="Name of the presentation" showsLabel={false} value={name} onChange={rename} />
      <IconButton
        size="small"
        aria-label="More for the presentation"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <MoreVert sx={{ fontSize: 18 }} />
      </IconButton>
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
    </Box>
  )
}
