import Box from '@mui/material/Box'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { counted } from '../../../../services/app/amountTexts.ts'
import { destinationAudioSupport, routeOf } from '../../../../services/audio/audioRoutes.ts'
import { caption, oneLine } from '../controls.tsx'
import { useDestinations } from '../outputs/useRenderSourceRows.ts'
import { AudioLevelMeter } from './AudioLevelMeter.tsx'
import { useAudioSources } from './useAudioLists.ts'

function carriersText(carrying: number, capable: number): string {
  if (!capable) return 'No output here can carry audio yet — add a screen output'
  if (!carrying) return 'Nothing is carrying this — expand an output and tick it under Audio'
  return `Carried by ${carrying} of ${capable} outputs that can carry audio`
}

export function AudioSourcesGroup() {
  const sources = useAudioSources()
  const registry = useEditorStore((state) => state.audioRoutes)
  const capable = useDestinations().filter(({ kind }) => destinationAudioSupport(kind) !== 'unsupported')
  return (
    <Box
      component="section"
      aria-label="Audio sources"
      sx={{ px: 1.5, py: 1, border: '1px solid var(--border-default)', borderRadius: 'var(--radius-lg)' }}
    >
      <Box sx={{ display: 'flex', alignItems: 'baseline', gap: 1, fontSize: 14, fontWeight: 600 }}>
        Audio sources
        <Box sx={{ ...caption, fontWeight: 400 }}>{counted(sources.length, 'source')}</Box>
      </Box>
      {sources.map(({ id, label, detail }) => {
        const carrying = capable.filter((one) => routeOf(registry, one).audioSourceIds.includes(id)).length
        const tip = carriersText(carrying, capable.length)
        return (
          <Box key={id} sx={{ display: 'flex', alignItems: 'center', gap: 1.5, mt: 0.75, fontSize: 13 }}>
            <Box sx={oneLine}>{label}</Box>
            <Box title={detail} sx={{ ...caption, ...oneLine, flex: 1 }}>
              {detail}
            </Box>
            <AudioLevelMeter name={`Level of ${label}`} sourceId={id} />
            <Box
              role="note"
              title={tip}
              aria-label={tip}
              sx={{ ...caption, flex: 'none', ...(carrying > 0 && { color: 'primary.light' }) }}
            >
              {`Sends to ${carrying} of ${capable.length}`}
            </Box>
          </Box>
        )
      })}
    </Box>
  )
}
