import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { signInToSubmitText } from '../services/packs/submission/submitPack.ts'

export const WorkProgress = ({ text, percent }: { text: string; percent?: number | undefined }) => (
  <Box sx={{ flex: 1, minWidth: 0 }}>
    <Box sx={{ display: 'flex', gap: 2, mb: 0.5, color: 'text.secondary' }}>
      <Typography variant="body2" noWrap sx={{ flex: 1 }}>
        {text}
      </Typography>
      {percent !== undefined && <Typography variant="body2">{`${Math.round(percent)}%`}</Typography>}
    </Box>
    <LinearProgress
      aria-label={text}
      variant={percent === undefined ? 'indeterminate' : 'determinate'}
      value={percent ?? 0}
    />
  </Box>
)

/** Before the work, not after it. */
export function SignInToSubmit() {
  const signIn = (
    <Button color="inherit" size="small" onClick={() => useEditorStore.getState().requestOpenAccountMenu()}>
      Sign in
    </Button>
  )
  return (
    <Alert severity="info" action={signIn}>
      {signInToSubmitText}
    </Alert>
  )
}
