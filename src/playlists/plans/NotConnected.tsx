import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { openSettings } from '../../ui/requests/panelRequests.ts'

export const NotConnected = () => (
  <Box sx={{ py: 2, textAlign: 'center' }}>
    <Typography>Connect to Planning Center first.</Typography>
    <Typography variant="body2" color="textSecondary" sx={{ mt: 0.5, mb: 1.5 }}>
      Open Settings → Planning Center to authenticate.
    </Typography>
    <Button variant="outlined" onClick={() => openSettings('connections')}>
      Open Settings
    </Button>
  </Box>
)
