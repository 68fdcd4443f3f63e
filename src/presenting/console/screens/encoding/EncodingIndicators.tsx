import Close from '@mui/icons-material/Close'
import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Popover from '@mui/material/Popover'
import { useState } from 'react'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { confirmService } from '../../../../services/app/confirmService.ts'
import { streamPlatformName } from '../../../../services/orvane/streamPlatforms.ts'
import { ovcDisarmDestination } from '../../outputs/destinations.ts'
import { caption, focusRing, IconAction, oneLine } from '../controls.tsx'
import { useDestinations } from '../outputs/useRenderSourceRows.ts'
import { Elapsed, RedDot } from './RecordingBadge.tsx'

interface Props {
  destinations: OutputDestination[]
}
const pill = {
  ...focusRing,
  flex: 'none',
  gap: 0.75,
  height: 26,
  px: 1,
  fontSize: 12,
  fontWeight: 600,
  borderRadius: '13px',
  whiteSpace: 'nowrap',
}
const whenWide = { '@media (max-width: 1599px)': { display: 'none' } }
const earliestStart = (destinations: OutputDestination[]) =>
  Math.min(...destinations.map((one) => one.encoderStartedAtMs!))

function EncodingRow({
  destination: { id, kind, label, status, encoderStartedAtMs },
}: {
  destination: OutputDestination
}) {
  const isEnding = status === 'disarming'
  return (
    <Box component="li" sx={{ display: 'flex', alignItems: 'center', gap: 1.25, py: 0.5 }}>
      <RedDot />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ ...oneLine, fontSize: 14 }}>{label}</Box>
        <Box sx={caption}>
          {kind === 'rtmp' ? 'Live stream' : 'Record to file'} ·{' '}
          {isEnding ? 'Finishing…' : <Elapsed sinceMs={encoderStartedAtMs!} />}
        </Box>
      </Box>
      <Button
        size="small"
        variant="outlined"
        color="error"
        disabled={isEnding}
        onClick={() => void ovcDisarmDestination(id)}
      >
        Stop
      </Button>
    </Box>
  )
}

function RecordingPanel({ destinations }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const { length } = destinations
  const tip = length === 1 ? `Recording — ${destinations[0]!.label}` : `${length} destinations recording`
  return (
    <>
      <ButtonBase
        title={tip}
        aria-label={tip}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ ...pill, border: 1, borderColor: 'error.main' }}
      >
        <RedDot />
        <span>
          REC {length > 1 && `${length} · `}
          <Elapsed sinceMs={earliestStart(destinations)} />
        </span>
      </ButtonBase>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'Recording', sx: { width: 320, mt: 1, py: 1, px: 2 } } }}
      >
        <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', mr: -1, fontWeight: 600 }}>
          Recording
          <IconAction label="Close recording panel" Icon={Close} onClick={() => setAnchor(null)} />
        </Box>
        <Box component="ul" sx={{ listStyle: 'none', m: 0, p: 0 }}>
          {destinations.map((destination) => (
            <EncodingRow key={destination.id} destination={destination} />
          ))}
        </Box>
      </Popover>
    </>
  )
}

function OnAirIndicator({ destinations }: Props) {
  const names = [...new Set(destinations.map(({ opts }) => streamPlatformName(String(opts['url'])) ?? 'RTMP stream'))]
  const short = names.length > 1 ? `${names[0]} +${names.length - 1}` : names[0]
  async function stop(): Promise<void> {
    const question = { title: `Stop streaming to ${names.join(', ')}?`, body: 'Viewers will see the stream end.' }
    if (await confirmService.confirm({ ...question, confirmLabel: 'Stop stream', confirmColor: 'error' }))
      await Promise.all(destinations.map(({ id }) => ovcDisarmDestination(id)))
  }
  return (
    <ButtonBase
      title={`Streaming publicly to ${names.join(', ')} — click to stop`}
      aria-label={`On air: ${short} — stop stream`}
      onClick={() => void stop()}
      sx={{ ...pill, color: '#ffffff', bgcolor: '#c62828' }}
    >
      ON AIR
      <Box component="span" sx={{ display: 'flex', gap: 0.75, fontWeight: 400, ...whenWide }}>
        {short}
        <Elapsed sinceMs={earliestStart(destinations)} />
      </Box>
      <Stop sx={{ fontSize: 16 }} />
    </ButtonBase>
  )
}

/** In the editor's bar. A file that is still being finished stays listed: the computer must not be turned off yet. */
export function EncodingIndicators() {
  const encoding = useDestinations().filter(
    (one) => one.encoderStartedAtMs && (one.status === 'armed' || one.status === 'disarming'),
  )
  const streams = encoding.filter(({ kind, status }) => kind === 'rtmp' && status === 'armed')
  return (
    <>
      {streams.length > 0 && <OnAirIndicator destinations={streams} />}
      {encoding.length > 0 && <RecordingPanel destinations={encoding} />}
    </>
  )
}
