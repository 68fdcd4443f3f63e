import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'
import { audioEngine } from '../../services/audio/AudioEngine.ts'
import { meterConstants, meterFraction } from '../../ui/meters/levelMeter.ts'
import { startMeterLoop, zoneColors, zoneStarts } from '../../ui/meters/meterLoop.ts'

const whole = { position: 'absolute', inset: 0 } as const
/** What is quieter lies below the bar's lower edge. */
const lowestDb = -48
const scaleLook = { position: 'absolute', inset: '0 0 auto', height: `${(100 * meterConstants.floorDb) / lowestDb}%` }
const placeOf = (db: number) => `${meterFraction(db) * 100}%`
const { safe, loud, hot } = zoneColors
const gradient = `linear-gradient(to top, ${safe} ${placeOf(zoneStarts.loud)}, ${loud} 0 ${placeOf(zoneStarts.hot)}, ${hot} 0)`

export function EditAudioMeters({ top }: { top: number }) {
  const bars = useRef<HTMLDivElement>(null)
  useEffect(
    () =>
      startMeterLoop(
        audioEngine,
        Array.from(bars.current!.children, (bar) => ({ bar: bar as HTMLElement })),
        () => {},
      ),
    [],
  )
  return (
    <Box
      role="group"
      aria-label="Edit player audio meters"
      data-testid="edit-audio-meters"
      sx={{ display: 'flex', gap: 0.5, px: 1, pb: 1, pt: `${top}px`, borderLeft: 1, borderColor: 'divider' }}
    >
      <Box
        sx={{
          display: 'grid',
          alignContent: 'space-between',
          textAlign: 'right',
          fontSize: 9,
          color: 'text.secondary',
        }}
      >
        <span>0</span>
        <span>{`−${-lowestDb}`}</span>
      </Box>
      <Box ref={bars} sx={{ display: 'flex', gap: '2px' }}>
        {[0, 1].map((channel) => (
          <Box
            key={channel}
            data-testid={`edit-audio-meter-channel-${channel}`}
            sx={{
              position: 'relative',
              width: 7,
              overflow: 'hidden',
              borderTop: '3px solid var(--border-strong)',
              '&[data-clipped=true]': { borderTopColor: hot },
            }}
          >
            <Box sx={{ ...scaleLook, background: gradient }}>
              <Box
                data-testid={`edit-audio-meter-fill-${channel}`}
                sx={{ ...whole, bgcolor: '#000000', transform: 'translateY(calc(var(--level, 100%) - 100%))' }}
              />
              <Box
                data-testid={`edit-audio-meter-peak-${channel}`}
                sx={{ ...whole, borderTop: '2px solid var(--peak-color)', transform: 'translateY(var(--peak, 100%))' }}
              />
            </Box>
          </Box>
        ))}
      </Box>
    </Box>
  )
}
