import CastOutlined from '@mui/icons-material/CastOutlined'
import DesktopWindowsOutlined from '@mui/icons-material/DesktopWindowsOutlined'
import LanOutlined from '@mui/icons-material/LanOutlined'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import SportsEsportsOutlined from '@mui/icons-material/SportsEsportsOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Box from '@mui/material/Box'
import type { ReactNode } from 'react'

const icons: Record<string, ReactNode> = {
  webcam: <VideocamOutlined />,
  display: <DesktopWindowsOutlined />,
  ndi: <LanOutlined />,
  guest: <PersonOutlined />,
  game: <SportsEsportsOutlined />,
}
export const iconOfInput = (kind: string): ReactNode => icons[kind] ?? <CastOutlined />

const absences: Record<string, string> = {
  webcam: 'Camera not connected',
  display: 'Screen or window not found',
  ndi: 'Source not on the network',
}
export function inputStatusText(kind: string, status: string): string {
  if (status === 'live') return 'Live'
  if (status === 'connecting') return 'Connecting…'
  if (status === 'offline') return absences[kind] ?? 'No picture'
  return `${kind === 'webcam' ? 'Camera access' : 'Screen recording'} is not allowed`
}

const statusColors: Record<string, string> = {
  live: 'success.main',
  connecting: 'warning.main',
  'permission-denied': 'error.main',
}
export const StatusDot = ({ status = 'offline' }: { status: string | undefined }) => (
  <Box
    role="img"
    aria-label={`status: ${status}`}
    sx={{ flexShrink: 0, width: 6, height: 6, borderRadius: '50%', bgcolor: statusColors[status] ?? 'text.disabled' }}
  />
)
