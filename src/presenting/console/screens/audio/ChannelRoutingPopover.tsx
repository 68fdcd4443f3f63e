import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useState } from 'react'
import type { ChannelPair } from '../../../../../bridge/audioPlans.ts'
import { defaultPairs } from '../../../../services/audio/audioRoutes.ts'
import { RoutingMatrix } from './RoutingMatrix.tsx'

interface Channels {
  label: string
  channelCount: number
}
interface Props {
  buttonLabel?: string
  disabled?: boolean
  title: string
  source: Channels
  destination: Channels
  pairs: ChannelPair[]
  onSetPairs: (pairs: ChannelPair[]) => void
}

export const channelLabel = (channel: number, count: number): string =>
  (count > 1 && 'LR'[channel]) || String(channel + 1)
const labelsOf = ({ label, channelCount }: Channels) =>
  Array.from({ length: channelCount }, (_, channel) => `${label} ${channelLabel(channel, channelCount)}`)

/** A button, and below it the matrix of one source's channels against those that they can feed. */
export function ChannelRoutingPopover(props: Props) {
  const { buttonLabel = 'Audio routing…', disabled = false, title, source, destination, onSetPairs } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // After the mix was made smaller, what lay beyond it sounds on its last channel.
  const within = ([from, to]: ChannelPair): ChannelPair => [
    Math.min(from, source.channelCount - 1),
    Math.min(to, destination.channelCount - 1),
  ]
  return (
    <>
      <Button
        size="small"
        disabled={disabled}
        aria-haspopup="dialog"
        sx={{ flex: 'none' }}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        {buttonLabel}
      </Button>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': title, sx: { p: 2, pt: 1.25 } } }}
      >
        <Box
          sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 2, mb: 1, fontSize: 13 }}
        >
          <b>{title}</b>
          <Button size="small" onClick={() => onSetPairs(defaultPairs(source.channelCount, destination.channelCount))}>
            Default
          </Button>
        </Box>
        <RoutingMatrix
          rows={labelsOf(source)}
          columns={labelsOf(destination)}
          value={props.pairs.map(within)}
          onChange={onSetPairs}
        />
      </Popover>
    </>
  )
}
