import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { ConnectionsPanel } from '../settings/ConnectionsPanel.tsx'
import type { StepProps } from './steps.ts'

export const ConnectionsStep = ({ onNext, onBack }: StepProps) => (
  <>
    <Typography variant="h3" component="h3" sx={{ mb: 2 }}>
      Connect your accounts
    </Typography>
    <ConnectionsPanel />
    <Box sx={{ display: 'flex', gap: 1, mt: 2.5 }}>
      <Button color="inherit" onClick={onBack}>
        Back
      </Button>
      <Button variant="contained" onClick={onNext}>
        Continue
      </Button>
    </Box>
  </>
)
