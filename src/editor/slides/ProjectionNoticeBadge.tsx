import InfoOutlined from '@mui/icons-material/InfoOutlined'
import LinkOff from '@mui/icons-material/LinkOff'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Tooltip from '@mui/material/Tooltip'
import { mostUrgentNotice, type ProjectionNotice } from '../../content/projection/notices.ts'

const warning = { Icon: WarningAmber, bgcolor: 'warning.main' }
const looks = {
  detached: { Icon: LinkOff, bgcolor: 'grey.700' },
  degraded: { Icon: InfoOutlined, bgcolor: 'info.main' },
  stale: warning,
  eroded: warning,
}

/** On a slide that doesn't follow its words, or does so badly. */
export function ProjectionNoticeBadge({ notices }: { notices: readonly ProjectionNotice[] }) {
  const notice = mostUrgentNotice(notices)
  if (!notice) return null
  const { Icon, bgcolor } = looks[notice.kind]
  return (
    <Tooltip title={notice.note}>
      <Box
        role="img"
        sx={{
          width: 18,
          height: 18,
          display: 'grid',
          placeItems: 'center',
          borderRadius: '50%',
          boxShadow: 1,
          bgcolor,
        }}
      >
        <Icon sx={{ fontSize: 11, color: '#ffffff' }} />
      </Box>
    </Tooltip>
  )
}
