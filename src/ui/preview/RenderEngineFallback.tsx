import Refresh from '@mui/icons-material/Refresh'
import VideocamOffOutlined from '@mui/icons-material/VideocamOffOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'

interface Props {
  onRetry: () => void
  compact?: boolean
  dark?: boolean
}
export const noGraphicsTexts = [
  "This machine can't display the design canvas — graphics acceleration is unavailable.",
  "Restart the app. If you're in a VM or remote session, graphics may be limited.",
] as const

/** Covers a place where slides are drawn while none can be. */
export const RenderEngineFallback = ({ onRetry, compact = false, dark = false }: Props) => (
  <Box
    role="alert"
    sx={{
      position: 'absolute',
      inset: 0,
      display: 'flex',
      flexDirection: 'column',
      alignItems: 'center',
      justifyContent: 'center',
      gap: compact ? 0.75 : 1.5,
      p: 2,
      textAlign: 'center',
      bgcolor: dark ? '#000000' : 'var(--bg-default)',
      color: dark ? 'rgba(255,255,255,0.7)' : 'text.secondary',
    }}
  >
    <VideocamOffOutlined aria-hidden sx={{ fontSize: compact ? 24 : 36 }} />
    {noGraphicsTexts.map((text) => (
      <Typography key={text} variant={compact ? 'caption' : 'body1'}>
        {text}
      </Typography>
    ))}
    <Button size="small" variant="outlined" color="inherit" startIcon={<Refresh />} onClick={onRetry}>
      Retry
    </Button>
  </Box>
)
