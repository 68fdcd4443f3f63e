import Box from '@mui/material/Box'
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
  /** Who is signed in there. */
  meta?: ReactNode
  /** Controls at the right. */
  children: ReactNode
}
/** One service outside this computer. */
export const ConnectionCard = ({ icon, name, description, status, meta, children }: Props) => (
  <Card>
    <Row
      icon={<Box sx={{ display: 'flex', ...(status === 'connected' && { color: 'success.main' }) }}>{icon}</Box>}
      title={name}
      text={
        <>
          {description}
          {meta && <div>{meta}</div>}
        </>
      }
    >
      <Typography variant="body2" role="status" sx={{ color: looks[status].color }}>
        {looks[status].label}
      </Typography>
      {children}
    </Row>
  </Card>
)
