import CloseIcon from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { formatDuration } from '../../services/timers/localTimer.ts'
import { useTimerNow } from '../../services/timers/useTimerNow.ts'
import { FieldButton } from '../fields/FieldButton.tsx'
import { Caption, Hint, stackLook, WithButtons } from '../fields/fieldLayout.tsx'
import { TimerRow } from './TimerRow.tsx'

/** A timer of the presentation program that the console is connected to. */
export interface RemoteTimer {
  id: string
  name: string
  /** Seconds. */
  elapsedTime?: number
}

const operations = [
  ['start', 'Start'],
  ['stop', 'Stop'],
  ['reset', 'Reset'],
] as const

interface Props {
  onClose: () => void
  remote?: {
    timers: readonly RemoteTimer[]
    operate: (timerId: string, operation: 'start' | 'stop' | 'reset') => unknown
  }
}

/** Every timer, for the popover of whoever offers them. */
export function TimersPopover({ onClose, remote }: Props) {
  const timers = useEditorStore((state) => state.localTimers)
  const now = useTimerNow(timers)
  return (
    <Box sx={{ display: 'flex', flexDirection: 'column', width: 340, maxHeight: 420, fontSize: 'var(--font-size-sm)' }}>
      <Box
        sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', p: 1, pl: 1.5, fontWeight: 600 }}
      >
        Timers
        <FieldButton name="Close timers" onClick={onClose}>
          <CloseIcon />
        </FieldButton>
      </Box>
      <Box sx={{ ...stackLook, p: 1, pt: 0, overflowY: 'auto' }}>
        {!timers.length && <Hint>No timers yet — use the + beside the Timers button to add one.</Hint>}
        {timers.map((timer) => (
          <TimerRow key={timer.id} timer={timer} now={now} />
        ))}
        {Boolean(remote?.timers.length) && <Caption>PROPRESENTER</Caption>}
        {remote?.timers.map(({ id, name, elapsedTime = 0 }) => (
          <WithButtons key={id}>
            <Typography noWrap variant="inherit">
              {name}
            </Typography>
            <Box sx={{ fontFamily: 'monospace', fontWeight: 700 }}>{formatDuration(elapsedTime * 1000)}</Box>
            {operations.map(([operation, word]) => (
              <Button
                key={operation}
                size="small"
                color="inherit"
                aria-label={`${word} ${name}`}
                onClick={() => remote.operate(id, operation)}
                sx={{ minWidth: 0, px: 0.75 }}
              >
                {word}
              </Button>
            ))}
          </WithButtons>
        ))}
      </Box>
    </Box>
  )
}
