import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import type { GoogleCalendars } from './useGoogleCalendars.ts'

/** What stands between the person and their Google calendars; nothing once those are read. */
export function GoogleConnection({ calendars, isLoading, isConnecting, problem, connect }: GoogleCalendars) {
  const reconnect = (
    <Button size="small" color="inherit" onClick={connect}>
      Reconnect
    </Button>
  )
  if (problem)
    return (
      <Alert severity="warning" icon={false} action={reconnect} sx={{ overflowWrap: 'anywhere' }}>
        {problem}
      </Alert>
    )
  if (isLoading && !isConnecting) return <Typography color="textSecondary">Reading your calendars…</Typography>
  if (calendars)
    return (
      !calendars.length && <Typography color="textSecondary">This Google account has no calendars to show.</Typography>
    )
  return (
    <Button variant="outlined" disabled={isConnecting} onClick={connect}>
      {isConnecting ? 'Connecting…' : 'Connect Google'}
    </Button>
  )
}
