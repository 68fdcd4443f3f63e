import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useState } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { commandPalette } from '../../../../ui/palette/paletteState.ts'
import { changeRunningItems } from '../../../../hooks/playlists/runningPlaylist.ts'
import type { QuickCreateBuildResult } from '../../../../hooks/quickCreate/submissionSlides.ts'
import { usePlaylistItemMediaAttach } from '../../../../projects/newPresentation/usePlaylistItemMediaAttach.tsx'
import { attachRef, updateItemById } from '../../../../services/playlists/items.ts'
import type { PlaylistItem } from '../../../../services/playlists/records.ts'

const AddSlideMenu = lazy(async () => ({ default: (await import('./AddSlides.tsx')).OrvaneAddSlideMenu }))

async function fill(itemId: string, name: string, poured: QuickCreateBuildResult): Promise<void> {
  try {
    const { createPresentationFromSlide } = await import('../../deck/createPresentation.ts')
    const made = await createPresentationFromSlide({ ...poured, name })
    await changeRunningItems((items) =>
      updateItemById(items, itemId, (row) => attachRef(row, { source: 'hesk', ...made }, name)),
    )
  } catch (error) {
    console.error('[EmptyPresentationSlot] presentation creation failed:', error)
    throw new Error('Could not create the presentation.', { cause: error })
  }
}

/** For an item of the playlist that has no slides. */
export function EmptyPresentationSlot({ item }: { item: PlaylistItem }) {
  const [isAdding, setAdding] = useState(false)
  const { getMediaDropProps, mediaDropTargetId, namingPrompt } = usePlaylistItemMediaAttach({
    applyItemsChange: changeRunningItems,
  })
  const isDivider = item.kind === 'divider'
  const itemLabel = (isDivider ? item.label : item.titleCache) ?? ''
  return (
    <Box data-testid="ovc-empty-presentation-slot" sx={{ height: '100%', p: 2 }}>
      <Box
        data-testid="ovc-empty-slot-dropzone"
        {...getMediaDropProps(item.id, () => item)}
        sx={{
          height: '100%',
          display: 'grid',
          placeContent: 'center',
          gap: 1,
          p: 2,
          textAlign: 'center',
          border: `2px dashed ${mediaDropTargetId ? livePalette.accent : 'var(--border-default)'}`,
          borderRadius: 'var(--radius-lg)',
        }}
      >
        <Typography variant="h1">{itemLabel || 'This item'}</Typography>
        <Typography color="text.secondary">It has no slides. Drop a picture or a video here, or:</Typography>
        <Box sx={{ display: 'flex', justifyContent: 'center', flexWrap: 'wrap', gap: 1, mt: 1 }}>
          <Button variant="contained" data-testid="ovc-empty-slot-add" onClick={() => setAdding(true)}>
            Make slides
          </Button>
          <Button
            variant="outlined"
            onClick={() => commandPalette.open({ fillTarget: { itemId: item.id, label: itemLabel, isDivider } })}
          >
            Find a presentation
          </Button>
        </Box>
      </Box>
      {namingPrompt}
      <Suspense fallback={null}>
        {isAdding && (
          <AddSlideMenu onSlides={(poured) => fill(item.id, itemLabel, poured)} onClose={() => setAdding(false)} />
        )}
      </Suspense>
    </Box>
  )
}
