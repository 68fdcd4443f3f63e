import ArrowBack from '@mui/icons-material/ArrowBack'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState, type ReactNode } from 'react'
import { Grid } from '../parts.tsx'
import { cardWidth } from './Card.tsx'
import { pathInProject, type ContentItem } from './contentItems.ts'
import { FolderCard } from './placeCards.tsx'

/** Below `assets` or `exports`; empty for what lies there itself. */
const folderOf = (item: ContentItem) => pathInProject(item).split('/').slice(1, -1).join(' / ')

interface Props {
  items: readonly ContentItem[]
  /** What a search has found is shown wherever it lies. */
  isFlat: boolean
  card: (item: ContentItem) => ReactNode
}
/** Exports come by the hundred, in a folder for each format. */
export function ItemFolders({ items, isFlat, card }: Props) {
  const [opened, open] = useState('')
  const byFolder = new Map<string, ContentItem[]>()
  for (const item of items) {
    const name = isFlat ? '' : folderOf(item)
    byFolder.set(name, [...(byFolder.get(name) ?? []), item])
  }
  const shown = byFolder.has(opened) ? opened : ''
  const folders = shown ? [] : [...byFolder].filter(([name]) => name)
  return (
    <>
      {shown && (
        <Button
          autoFocus
          size="small"
          color="inherit"
          startIcon={<ArrowBack />}
          onClick={() => open('')}
          sx={{ mb: 1 }}
        >
          {shown}
        </Button>
      )}
      <Box sx={{ mb: folders.length ? 1.5 : 0 }}>
        <Grid items={folders} leastWidth={cardWidth}>
          {([name, inside]) => <FolderCard key={name} name={name} count={inside.length} onClick={() => open(name)} />}
        </Grid>
      </Box>
      <Grid items={byFolder.get(shown) ?? []} leastWidth={cardWidth}>
        {card}
      </Grid>
    </>
  )
}
