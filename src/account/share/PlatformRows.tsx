import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { saveBeforeLeaving } from '../../hooks/saving/leaveProject.ts'
import { getBearerToken } from '../../services/account/index.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import { toBytes } from '../../services/projectFolder/storage/storageBackend.ts'
import { canConnect, startConnect } from '../../services/sharing/connectPlatform.ts'
import {
  cachedConnections,
  disconnectPlatform,
  fetchConnections,
  postToPlatform,
  type Connection,
  type Platform,
} from '../../services/sharing/shareService.ts'

export interface ShareResult {
  severity: 'success' | 'info' | 'error'
  message: string
  postUrl?: string | undefined
}
export interface ShareActions {
  picture: Blob | undefined
  caption: string
  /** Shows what the action answers, or why it failed. */
  run: (action: () => Promise<ShareResult | null>, failure: string) => void
}
const labels: Record<Platform, string> = { instagram: 'Instagram', facebook: 'Facebook', slack: 'Slack' }

async function connect(platform: Platform): Promise<ShareResult | null> {
  if (hasHost() && !getBearerToken()) throw new Error(`Sign in to Vantry to connect ${labels[platform]}.`)
  if (!hasHost() && !(await saveBeforeLeaving())) return null
  await startConnect(platform)
  return { severity: 'info', message: `Finish connecting ${labels[platform]} in your browser, then come back here.` }
}

interface RowProps extends ShareActions {
  platform: Platform
  connection: Connection
  refresh: () => void
}
function ConnectedActions({ platform, connection: { channels = [] }, picture, caption, run, refresh }: RowProps) {
  const [channel, setChannel] = useState('')
  const label = labels[platform]
  const post = async (): Promise<ShareResult> => {
    const postUrl = await postToPlatform(platform, {
      image: toDataUrl(await toBytes(picture!), 'image/png'),
      caption,
      channel,
    })
    return { severity: 'success', message: `Successfully posted to ${label}!`, postUrl }
  }
  const disconnect = async () => {
    const isDone = await disconnectPlatform(platform)
    refresh()
    if (!isDone) throw new Error(`${label} could not be disconnected. Try again when you're back online.`)
    return null
  }
  return (
    <>
      {platform === 'slack' && (
        <TextField
          select
          label="Channel"
          value={channel}
          onChange={(event) => setChannel(event.target.value)}
          sx={{ width: 130 }}
        >
          {channels.map(({ id, name }) => (
            <MenuItem key={id} value={id}>{`#${name}`}</MenuItem>
          ))}
        </TextField>
      )}
      <Button
        color="inherit"
        aria-label={`Disconnect ${label}`}
        onClick={() => run(disconnect, 'Failed to disconnect')}
      >
        Disconnect
      </Button>
      <Button
        variant="contained"
        aria-label={`Post to ${label}`}
        disabled={!picture}
        onClick={() => run(post, `Failed to post to ${label}`)}
      >
        Post
      </Button>
    </>
  )
}

function PlatformRow(props: RowProps) {
  const { platform, connection, run } = props
  if (!connection.connected && !canConnect(platform)) return null
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 52, borderTop: 1, borderColor: 'divider' }}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography variant="subtitle1">{labels[platform]}</Typography>
        <Typography variant="body2" noWrap sx={{ color: 'text.secondary' }}>
          {connection.connected ? connection.name : 'Not connected'}
        </Typography>
      </Box>
      {connection.connected ? (
        <ConnectedActions {...props} />
      ) : (
        <Button
          variant="outlined"
          aria-label={`Connect ${labels[platform]}`}
          onClick={() =>
            run(
              () => connect(platform),
              platform === 'slack' ? 'Failed to initiate Slack connection' : 'Failed to initiate connection',
            )
          }
        >
          Connect
        </Button>
      )}
    </Box>
  )
}

/** Only the platforms that this edition can connect. They are asked for again when the person comes back from the browser. */
export function PlatformRows(actions: ShareActions) {
  const [connections, setConnections] = useState(cachedConnections)
  useEffect(() => {
    const read = () => void fetchConnections().then(setConnections)
    read()
    window.addEventListener('focus', read)
    return () => window.removeEventListener('focus', read)
  }, [])
  const refresh = () => setConnections(cachedConnections())
  return (
    <div>
      {(Object.keys(labels) as Platform[]).map((platform) => (
        <PlatformRow
          key={platform}
          {...actions}
          platform={platform}
          connection={connections[platform] ?? {}}
          refresh={refresh}
        />
      ))}
    </div>
  )
}
