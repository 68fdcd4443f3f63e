import CloudDoneOutlined from '@mui/icons-material/CloudDoneOutlined'
import CloudOffOutlined from '@mui/icons-material/CloudOffOutlined'
import LinkOff from '@mui/icons-material/LinkOff'
import LockOutlined from '@mui/icons-material/LockOutlined'
import Refresh from '@mui/icons-material/Refresh'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import { useDocLinks } from './useDocLinks.ts'

const looks = new Map([
  ['ok', { label: 'Linked', Icon: CloudDoneOutlined, color: 'success' }],
  ['offline', { label: 'Offline', Icon: CloudOffOutlined, color: 'warning' }],
  ['disconnected', { label: 'Disconnected', Icon: LinkOff, color: 'warning' }],
  ['missing', { label: 'Not found', Icon: LinkOff, color: 'error' }],
  ['forbidden', { label: 'No access', Icon: LockOutlined, color: 'error' }],
] as const)

interface Props {
  linkId: string
  transientOffline?: boolean | undefined
  onRetry?: () => void
}
export function DocLinkStatusChip({ linkId, transientOffline, onRetry }: Props) {
  const stored = useDocLinks().find(({ id }) => id === linkId)?.status ?? 'ok'
  const status = transientOffline ? 'offline' : stored
  const { label, Icon, color } = looks.get(status as 'ok') ?? looks.get('offline')!
  return (
    <Box onClick={(click) => click.stopPropagation()} sx={{ flex: 'none', display: 'flex', alignItems: 'center' }}>
      <Chip size="small" variant="outlined" color={color} icon={<Icon />} label={label} />
      {status !== 'ok' && onRetry && (
        <IconButton size="small" title="Retry" aria-label="Retry" data-testid="doc-link-retry" onClick={onRetry}>
          <Refresh sx={{ fontSize: 16 }} />
        </IconButton>
      )}
    </Box>
  )
}
