import { errorText } from '../../services/app/errorText.ts'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { toastService } from '../../services/app/toastService.ts'

export const PanelSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <Box
    component="section"
    aria-label={title}
    sx={{
      display: 'grid',
      gridTemplateColumns: '100%',
      gap: 0.75,
      p: 1.5,
      borderBottom: '1px solid var(--border-subtle)',
    }}
  >
    <Typography variant="subtitle2" component="h3">
      {title}
    </Typography>
    {children}
  </Box>
)
export const FieldRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box sx={{ display: 'grid', gridTemplateColumns: '88px minmax(0, 1fr)', alignItems: 'center' }}>
    <Typography variant="body2" sx={{ color: 'text.secondary' }}>
      {label}
    </Typography>
    {children}
  </Box>
)

interface ActionProps {
  icon: ReactNode
  label: string
  loadingLabel?: string
  disabled?: boolean
  isPrimary?: boolean
  run: () => unknown
}
/** Busy for as long as its work takes; a failure is told. */
export function ExportActionButton({
  icon,
  label,
  loadingLabel = 'Exporting...',
  disabled,
  isPrimary,
  run,
}: ActionProps) {
  const [isLoading, setLoading] = useState(false)
  const start = async () => {
    setLoading(true)
    try {
      await run()
    } catch (error) {
      console.error(`[documents] ${label}:`, error)
      toastService.error(`${label} failed: ${errorText(error)}`)
    }
    setLoading(false)
  }
  return (
    <Button
      fullWidth
      size="small"
      variant={isPrimary ? 'contained' : 'outlined'}
      color={isPrimary ? 'primary' : 'inherit'}
      disabled={disabled || isLoading}
      startIcon={isLoading ? <CircularProgress size={14} color="inherit" /> : icon}
      onClick={start}
      sx={isPrimary ? {} : { borderColor: 'divider' }}
    >
      {isLoading ? loadingLabel : label}
    </Button>
  )
}
