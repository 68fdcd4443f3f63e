import Box from '@mui/material/Box'
import { isRealRenderer, type RendererRow } from '../../health/rendererRows.ts'
import { AudioSourcesGroup } from '../audio/AudioSourcesGroup.tsx'
import { AddDestinationControl } from './AddDestinationControl.tsx'
import { BusSwitcher } from './BusSwitcher.tsx'
import { OutputRow } from './OutputRow.tsx'
import { RendererHeading } from './RendererHeading.tsx'
import { useFocusMark } from './useFocusMark.ts'
import { useDestinations, useRenderSourceRows } from './useRenderSourceRows.ts'

function RendererSection({ row, focusedId }: { row: RendererRow; focusedId: string | undefined }) {
  const own = useDestinations().filter(({ id }) => row.destinationIds.includes(id))
  return (
    <Box
      component="section"
      aria-label={row.label}
      ref={useFocusMark(focusedId === row.rendererId)}
      sx={{ border: '1px solid var(--border-default)', borderRadius: 'var(--radius-lg)' }}
    >
      <RendererHeading row={row} />
      <Box component="ul" sx={{ listStyle: 'none', m: 0, p: 0 }}>
        {own.map((destination) => (
          <OutputRow key={destination.id} destination={destination} isFocused={destination.id === focusedId} />
        ))}
      </Box>
      <Box sx={{ p: 0.5, borderTop: '1px solid var(--border-subtle)' }}>
        <AddDestinationControl renderSourceId={row.rendererId} name={row.label} />
      </Box>
    </Box>
  )
}

/** Each renderer with the outputs that show its picture. */
export function RoutingList({ focusedId }: { focusedId: string | undefined }) {
  const rows = useRenderSourceRows().filter(isRealRenderer)
  return (
    <Box
      sx={{
        height: '100%',
        display: 'grid',
        gridTemplateColumns: '100%',
        alignContent: 'start',
        gap: 1.5,
        p: 2,
        overflowY: 'auto',
      }}
    >
      <BusSwitcher />
      <AudioSourcesGroup />
      {rows.map((row) => (
        <RendererSection key={row.rendererId} row={row} focusedId={focusedId} />
      ))}
    </Box>
  )
}
