import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { usePlanningCenterConnection } from '../../services/planningCenter/usePlanningCenterConnection.ts'

/** Only while the connection is known to be off. */
export function PlanningCenterImportHeader({ hint }: { hint: string }) {
  const { connected, connect } = usePlanningCenterConnection()
  if (connected !== false) return null
  return (
    <Box
      role="group"
      aria-label="Import from Planning Center"
      sx={{ display: 'flex', alignItems: 'center', gap: 1.5, mt: -1 }}
    >
      <Typography variant="caption" sx={{ flex: 1, color: 'text.secondary' }}>
        <Box component="b" sx={{ display: 'block' }}>
          Import from Planning Center
        </Box>
        {hint}
      </Typography>
      <Button size="small" variant="outlined" onClick={() => void connect()}>
        Connect
      </Button>
    </Box>
  )
}
