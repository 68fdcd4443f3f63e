import Add from '@mui/icons-material/Add'
import TimerOutlined from '@mui/icons-material/TimerOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  ctrlTimerOperation,
  IconAction,
  isBackendConnected,
  useShowTools,
} from '../../presenting/console/screens/index.ts'
import { primaryTimer, timerColors, timerDisplay, timerState } from '../../services/timers/localTimer.ts'
import { useTimerNow } from '../../services/timers/useTimerNow.ts'
import { TimersPopover } from '../../ui/timers/TimersPopover.tsx'

export const stripButton = {
  size: 'small',
  color: 'inherit',
  'aria-haspopup': 'dialog',
  sx: { flex: 'none', height: 26, fontSize: 12 },
} as const

const WithRemoteTimers = ({ onClose }: { onClose: () => void }) => (
  <TimersPopover onClose={onClose} remote={{ timers: useShowTools()?.timers ?? [], operate: ctrlTimerOperation }} />
)

/** Shows the timer that the stage sees, and opens all of them. */
export function TimersButton() {
  const timers = useEditorStore((state) => state.localTimers)
  const hasRemote = useEditorStore(isBackendConnected)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const button = useRef<HTMLButtonElement>(null)
  const primary = primaryTimer(timers)
  const now = useTimerNow(primary ? [primary] : [])
  const add = () => {
    useEditorStore.getState().ltAddTimer()
    setAnchor(button.current)
  }
  const close = () => setAnchor(null)
  return (
    <>
      <Button
        {...stripButton}
        ref={button}
        aria-label="Timers"
        startIcon={<TimerOutlined />}
        onClick={() => setAnchor(button.current)}
      >
        Timers
        {primary && (
          <Box
            component="span"
            sx={{ ml: 1, fontVariantNumeric: 'tabular-nums', color: timerColors[timerState(primary, now)] }}
          >
            {timerDisplay(primary, now)}
          </Box>
        )}
      </Button>
      <IconAction label="Add timer" Icon={Add} onClick={add} />
      {anchor && (
        <Popover
          open
          anchorEl={anchor}
          onClose={close}
          anchorOrigin={{ vertical: 'top', horizontal: 'right' }}
          transformOrigin={{ vertical: 'bottom', horizontal: 'right' }}
          slotProps={{ paper: { role: 'dialog', 'aria-label': 'Timers' } }}
        >
          {hasRemote ? <WithRemoteTimers onClose={close} /> : <TimersPopover onClose={close} />}
        </Popover>
      )}
    </>
  )
}
