import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'

export const ProjectListEmptyState = ({ onNewProject }: { onNewProject?: () => void }) => (
  <Box sx={{ py: onNewProject ? 8 : 4, display: 'grid', justifyItems: 'center', gap: 1 }}>
    <Typography variant="h2">No projects yet</Typography>
    <Typography color="textSecondary">Create your first project to get started</Typography>
    {onNewProject && (
      <Button variant="contained" startIcon={<Add />} onClick={onNewProject} sx={{ mt: 1 }}>
        New Project
      </Button>
    )}
  </Box>
)
