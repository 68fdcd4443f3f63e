import Cancel from '@mui/icons-material/CancelOutlined'
import CheckCircle from '@mui/icons-material/CheckCircleOutlined'
import Close from '@mui/icons-material/Close'
import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import LinearProgress from '@mui/material/LinearProgress'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import type { BackgroundTask } from '../../../hooks/editorStore/backgroundTasksSlice.ts'

const looks = {
  running: { color: 'primary', Icon: null, name: 'Running' },
  completed: { color: 'success', Icon: CheckCircle, name: 'Completed' },
  failed: { color: 'error', Icon: ErrorOutline, name: 'Failed' },
  cancelled: { color: 'warning', Icon: Cancel, name: 'Cancelled' },
} as const

interface Props {
  task: BackgroundTask
  onCancel: () => void
  onDismiss: () => void
}
export function BackgroundTaskRow({ task, onCancel, onDismiss }: Props) {
  const { color, Icon, name } = looks[task.status]
  const isRunning = task.status === 'running'
  const isKnown = task.progress !== undefined
  return (
    <Box sx={{ px: 2, py: 1, borderTop: '1px solid var(--border-subtle)' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        {Icon ? <Icon color={color} titleAccess={name} sx={{ fontSize: 16 }} /> : <CircularProgress size={14} />}
        <Typography variant="subtitle2" noWrap title={task.label} sx={{ flex: 1 }}>
          {task.label}
        </Typography>
        <Tooltip title={isRunning ? 'Cancel' : 'Dismiss'}>
          <IconButton
            size="small"
            aria-label={isRunning ? 'Cancel task' : 'Dismiss task'}
            onClick={isRunning ? onCancel : onDismiss}
          >
            <Close sx={{ fontSize: 14 }} />
          </IconButton>
        </Tooltip>
      </Box>
      {task.detail && (
        <Typography variant="caption" component="p" noWrap sx={{ fontFamily: 'monospace', color: 'text.secondary' }}>
          {task.detail}
        </Typography>
      )}
      {task.status === 'failed' && task.error && (
        <Typography variant="caption" component="p" color="error">
          {task.error}
        </Typography>
      )}
      {(isRunning || isKnown) && (
        <LinearProgress
          color={color}
          aria-label={task.label}
          sx={{ mt: 0.75, height: 3, borderRadius: 2 }}
          variant={isKnown ? 'determinate' : 'indeterminate'}
          {...(isKnown && { value: Math.round(task.progress! * 100) })}
        />
      )}
    </Box>
  )
}
