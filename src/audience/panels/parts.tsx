import ContentCopy from '@mui/icons-material/ContentCopy'
import Box from '@mui/material/Box'
import Tooltip from '@mui/material/Tooltip'
import { useEffect, useState, type ReactNode } from 'react'
import { caption, IconAction, oneLine } from '../../presenting/console/forAudience/index.ts'
import { copyTextToClipboard } from '../../services/app/copyText.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'

export const inRow = { display: 'flex', alignItems: 'center', gap: 0.75, minWidth: 0 } as const
export const stacked = {
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 1fr)',
  gap: 1,
  alignContent: 'start',
} as const
export const bareList = { ...stacked, gap: 0.75, listStyle: 'none', m: 0, p: 0 } as const
export const codeFace = { fontFamily: 'monospace', fontWeight: 700, letterSpacing: '0.08em' } as const

export const timeOfDay = (ms: number): string =>
  new Date(ms).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })
export const playerName = ({ displayName, playerId }: { displayName?: string; playerId: string }): string =>
  displayName || `Player ${playerId.slice(0, 4)}`

export const Quiet = ({ children }: { children: ReactNode }) => <Box sx={caption}>{children}</Box>
export const Problem = ({ children }: { children: ReactNode }) =>
  children ? (
    <Box role="alert" sx={{ ...caption, color: 'error.light', overflowWrap: 'anywhere' }}>
      {children}
    </Box>
  ) : null

export function Tag({
  children,
  tone = 'text.secondary',
  tip = '',
}: {
  children: ReactNode
  tone?: string
  tip?: string
}) {
  const look = {
    px: 0.75,
    fontSize: 11,
    lineHeight: '18px',
    color: tone,
    border: '1px solid',
    borderRadius: '10px',
    maxWidth: '100%',
    flex: 'none',
  }
  return (
    <Tooltip title={tip && <Box sx={{ whiteSpace: 'pre-line' }}>{tip}</Box>} describeChild disableInteractive>
      <Box component="span" role={tone === 'warning.main' ? 'status' : undefined} sx={{ ...oneLine, ...look }}>
        {children}
      </Box>
    </Tooltip>
  )
}

export function CopyLine({ text, label, children }: { text: string; label: string; children?: ReactNode }) {
  const copy = async () => (await copyTextToClipboard(text)) && toastService.success('Link copied')
  return (
    <Box sx={inRow}>
      <Box sx={{ ...oneLine, flex: 1, fontSize: 13, userSelect: 'all' }}>{text}</Box>
      <IconAction label={label} Icon={ContentCopy} onClick={() => void copy()} />
      {children}
    </Box>
  )
}

/** Draws its component anew at this pace; null stops that. */
export function useTick(everyMs: number | null): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = everyMs === null ? undefined : setInterval(() => setNow(Date.now()), everyMs)
    return () => clearInterval(timer)
  }, [everyMs])
  return now
}

/** For a button whose call can fail. `run` answers whether it worked. */
export function useCall(otherwise = 'Action failed') {
  const [{ isBusy, error }, setCall] = useState({ isBusy: false, error: '' })
  const run = async (call: () => Promise<unknown>): Promise<boolean> => {
    setCall({ isBusy: true, error: '' })
    const failure = await call().then(
      () => '',
      (cause: unknown) => errorText(cause, otherwise),
    )
    setCall({ isBusy: false, error: failure })
    return !failure
  }
  return { isBusy, error, run }
}

/** What was read when the component came; `read` must stay the same function. */
export function useReading<Value>(read: () => Promise<Value>): { value?: Value; error?: string } {
  const [reading, setReading] = useState<{ value?: Value; error?: string }>({})
  useEffect(() => {
    let isWanted = true
    read().then(
      (value) => isWanted && setReading({ value }),
      (error: unknown) => isWanted && setReading({ error: errorText(error) }),
    )
    return () => void (isWanted = false)
  }, [read])
  return reading
}
