import Box from '@mui/material/Box'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { sourcePeakDbfs } from '../../../../services/audio/pageSound.ts'
import { dbText, meterFraction } from '../../../../ui/meters/levelMeter.ts'
import { usePolled } from '../usePolled.ts'

export const meterRefreshMs = 100

interface Props {
  sourceId?: string
  gain?: number
  /** In the place of the source's own level. */
  readSinkPeakDbfs?: (() => number) | undefined
  name: string
}
export function AudioLevelMeter({ sourceId = '', gain = 1, readSinkPeakDbfs, name }: Props) {
  const db = usePolled(() => readSinkPeakDbfs?.() ?? sourcePeakDbfs(sourceId) + 20 * Math.log10(gain), meterRefreshMs)
  const showsNumber = useEditorStore((state) => state.showDeveloperInfo)
  const percent = Math.round(meterFraction(db) * 100)
  return (
    <Box sx={{ flex: 'none', display: 'flex', alignItems: 'center', gap: 0.5 }}>
      <Box
        role="meter"
        aria-label={name}
        aria-valuenow={percent}
        sx={{ width: 52, height: 4, borderRadius: 2, bgcolor: 'var(--border-strong)' }}
      >
        <Box
          style={{ width: `${percent}%` }}
          sx={{ height: '100%', borderRadius: 2, bgcolor: 'primary.main', transition: 'width 90ms linear' }}
        />
      </Box>
      {showsNumber && (
        <Box sx={{ minWidth: 42, fontFamily: 'monospace', fontSize: 10, textAlign: 'right' }}>{dbText(db)}</Box>
      )}
    </Box>
  )
}
