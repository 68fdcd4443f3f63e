import Box from '@mui/material/Box'
import { useEffect, useState } from 'react'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { formatTotal } from '../../services/playlists/times.ts'
import { figures } from './columns.ts'

function useElapsedMs(startedAt: number | null): number | undefined {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (startedAt === null) return undefined
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [startedAt])
  return startedAt === null ? undefined : Math.max(0, now - startedAt)
}

/** How long a row is on air, or was. */
export function ItemTimer({ itemId }: { itemId: string }) {
  const startedAt = useEditorStore((state) =>
    state.ovcPresentationTimerLiveItemId === itemId ? state.ovcPresentationTimerStartedAt : null,
  )
  const frozenMs = useEditorStore((state) => state.ovcPresentationTimerFrozen[itemId])
  const elapsedMs = useElapsedMs(startedAt) ?? frozenMs
  if (elapsedMs === undefined) return null
  return (
    <Box
      component="span"
      role="timer"
      aria-label="Presentation timer"
      title="Time in this presentation"
      sx={{
        ...figures,
        ml: 'auto',
        fontSize: 'var(--font-size-sm)',
        ...(startedAt !== null && { color: livePalette.textPrimary, fontWeight: 700 }),
      }}
    >
      {formatTotal(elapsedMs / 1000)}
    </Box>
  )
}
