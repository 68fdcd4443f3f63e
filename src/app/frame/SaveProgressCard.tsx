import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { saveProgress, useSaveProgress } from '../../projects/files/saveProgress.ts'

export function SaveProgressCard() {
  const { isVisible, isError, message, percent } = useSaveProgress()
  if (!isVisible) return null
  return (
    <Box
      role={isError ? 'alert' : 'status'}
      sx={{
        position: 'fixed',
        top: 56,
        left: '50%',
        transform: 'translateX(-50%)',
        zIndex: 'snackbar',
        width: 320,
        p: 1.5,
        bgcolor: 'var(--bg-paper)',
        border: `1px solid ${isError ? 'var(--semantic-error)' : 'var(--border-default)'}`,
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1 }}>
        <Typography variant="body2" sx={{ flex: 1, overflowWrap: 'anywhere' }}>
          {message}
        </Typography>
        {isError && (
          <IconButton size="small" aria-label="Close" onClick={saveProgress.hide}>
            <Close sx={{ fontSize: 16 }} />
          </IconButton>
        )}
      </Box>
      <LinearProgress
        variant="determinate"
        value={percent}
        aria-label={message}
        color={isError ? 'error' : percent === 100 ? 'success' : 'primary'}
      />
    </Box>
  )
}
