import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Collapse from '@mui/material/Collapse'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { errorLogger } from '../../services/app/errorLogger.ts'

interface Props {
  error: Error
  componentStack?: string
  componentName?: string
  onRetry: () => void
}
const copiedMs = 2000

const Detail = ({ title, text, height }: { title: string; text?: string; height: number }) =>
  text ? (
    <Box sx={{ mt: 1 }}>
      <Typography variant="subtitle2">{title}</Typography>
      <Box
        component="pre"
        tabIndex={0}
        sx={{
          m: 0,
          p: 1,
          maxHeight: height,
          overflow: 'auto',
          whiteSpace: 'pre-wrap',
          fontSize: 'var(--font-size-xs)',
          bgcolor: 'var(--bg-default)',
          borderRadius: 'var(--radius-sm)',
        }}
      >
        {text}
      </Box>
    </Box>
  ) : null

function CopyLogs() {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), copiedMs)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = async () => {
    if (await errorLogger.copyLogsToClipboard()) setCopied(true)
  }
  return (
    <Button size="small" color={copied ? 'success' : 'inherit'} onClick={() => void copy()}>
      {copied ? 'Copied!' : `Copy Logs (${errorLogger.getLogCount()})`}
    </Button>
  )
}

/** Stands in the place of a panel that failed. */
export function ErrorBox({ error, componentStack, componentName, onRetry }: Props) {
  const [showDetails, setShowDetails] = useState(false)
  const [, setClearings] = useState(0)
  const state = errorLogger.getLatestLog()?.editorState
  const clear = () => {
    errorLogger.clearLogs()
    setClearings((count) => count + 1)
  }
  return (
    <Box
      role="alert"
      sx={{
        m: 2,
        p: 2,
        maxWidth: 600,
        border: '1px solid rgba(244,67,54,0.5)',
        borderRadius: 'var(--radius-lg)',
        bgcolor: 'rgba(244,67,54,0.08)',
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        <ErrorOutline color="error" fontSize="small" />
        <Typography variant="h6">{componentName ? `Error in ${componentName}` : 'Something went wrong'}</Typography>
      </Box>
      <Typography sx={{ my: 1, overflowWrap: 'anywhere' }}>
        {error.message || 'An unexpected error occurred'}
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        <Button size="small" variant="outlined" onClick={onRetry}>
          Try Again
        </Button>
        <CopyLogs />
        <Button size="small" color="inherit" aria-expanded={showDetails} onClick={() => setShowDetails(!showDetails)}>
          {showDetails ? 'Hide Details' : 'Show Details'}
        </Button>
      </Box>
      <Collapse in={showDetails} unmountOnExit>
        <Detail title="Editor State at Crash:" text={state && JSON.stringify(state, null, 2)} height={100} />
        <Detail title="Stack Trace:" text={error.stack} height={150} />
        <Detail title="Component Stack:" text={componentStack} height={150} />
        <Button size="small" color="error" sx={{ mt: 1 }} onClick={clear}>
          Clear All Logs
        </Button>
      </Collapse>
      <Typography variant="caption" component="p" sx={{ mt: 1, color: 'text.secondary' }}>
        If this keeps happening, copy the logs and report the issue.
      </Typography>
    </Box>
  )
}
