import LinkOff from '@mui/icons-material/LinkOff'
import Refresh from '@mui/icons-material/Refresh'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import type { ReactNode } from 'react'
import { ConnectionCard } from './ConnectionCard.tsx'

interface Props {
  icon: ReactNode
  name: string
  description: string
  isConnected: boolean
  user?: { name: string; email: string } | null
  isLoading: boolean | undefined
  failure: string | undefined
  onConnect: () => unknown
  onRefresh: () => unknown
  /** Missing for a source without an account. */
  onDisconnect?: () => unknown
}

const SignedIn = ({ name, email }: { name: string; email: string }) => (
  <>
    Signed in as <b>{name || email}</b>
    {name && email && name !== email && ` (${email})`}
  </>
)

/** A service that content comes from. */
export function ContentSourceCard(props: Props) {
  const { icon, name, description, isConnected, user, isLoading, failure } = props
  const action = (title: string, Icon: typeof Refresh, run: () => unknown) => (
    <Tooltip title={title} describeChild>
      <span>
        <IconButton size="small" aria-label={`${title} ${name}`} disabled={isLoading} onClick={run}>
          <Icon fontSize="small" />
        </IconButton>
      </span>
    </Tooltip>
  )
  const status = isConnected ? 'connected' : isLoading ? 'connecting' : failure ? 'error' : 'disconnected'
  const meta = failure ?? (isConnected && user && <SignedIn {...user} />)
  return (
    <ConnectionCard {...{ icon, name, description, status, meta }}>
      {isConnected ? (
        <>
          {action('Refresh', Refresh, props.onRefresh)}
          {props.onDisconnect && action('Disconnect', LinkOff, props.onDisconnect)}
        </>
      ) : (
        <Button
          variant="outlined"
          aria-label={`Connect ${name}`}
          disabled={isLoading}
          startIcon={isLoading && <CircularProgress size={14} color="inherit" aria-hidden />}
          onClick={props.onConnect}
        >
          {isLoading ? 'Connecting...' : 'Connect'}
        </Button>
      )}
    </ConnectionCard>
  )
}
