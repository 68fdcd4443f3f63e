import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { Card, Row } from './parts.tsx'

export type ConnectionStatus = 'connected' | 'connecting' | 'disconnected' | 'error'
const looks: Record<ConnectionStatus, { label: string; color: string }> = {
  connected: { label: 'Connected', color: 'var(--semantic-success)' },
  connecting: { label: 'Connecting…', color: 'var(--semantic-warning)' },
  disconnected: { label: 'Not connected', color: 'var(--text-disabled)' },
  error: { label: 'Failed', color: 'var(--semantic-error)' },
}

interface Props {
  icon: ReactNode
  name: string
  description: string
  status: ConnectionStatus
  /** In place of the status's own words. */
  statusLabel?: string | null
  badge?: string
  /** What opens under the card's first row. */
  body?: { content: ReactNode; isOpen: boolean; onToggleExpand: () => void }
  /** Who is signed in there. */
  meta?: ReactNode
  /** Controls at the right. */
  children: ReactNode
}
/** One service outside this computer. */
export const ConnectionCard = ({
  icon,
  name,
  description,
  status,
  statusLabel,
  badge,
  body,
  meta,
  children,
}: Props) => (
  <Card>
    <Row
      icon={<Box sx={{ display: 'flex', ...(status === 'connected' && { color: 'success.main' }) }}>{icon}</Box>}
      title={
        <>
          {name}
          {badge && <Chip size="small" label={badge} sx={{ ml: 1, height: 18, fontSize: 11 }} />}
        </>
      }
      text={
        <>
          {description}
          {meta && <div>{meta}</div>}
        </>
      }
    >
      <Typography variant="body2" role="status" sx={{ color: looks[status].color }}>
        {statusLabel || looks[status].label}
      </Typography>
      {children}
      {body && (
        <IconButton
          size="small"
          aria-label={`${name} settings`}
          aria-expanded={body.isOpen}
          onClick={body.onToggleExpand}
        >
          <ExpandMore fontSize="small" sx={{ rotate: body.isOpen ? '180deg' : '0deg' }} />
        </IconButton>
      )}
    </Row>
    {body?.isOpen && <Box sx={{ mt: 1.5, pt: 1.5, borderTop: 1, borderColor: 'divider' }}>{body.content}</Box>}
  </Card>
)
