import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { fileDialogs } from '../projects/files/fileDialogs.ts'
import { useLibraryProjects } from '../services/projectFolder/library/useLibraryProjects.ts'
import type { ProjectSummary } from '../services/projectFolder/project/projectSummary.ts'
import { QuietButton } from '../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { deleteProject, newestFirst, openProject } from './projects/projectActions.ts'
import { ProjectCard } from './projects/ProjectCard.tsx'
import { ProjectListEmptyState } from './projects/ProjectListEmptyState.tsx'

/** The workspace's projects over whatever screen is shown: a click opens one. */
export function OpenProjectDialog({ onClose }: { onClose: () => void }) {
  const { projects, error, isLoading } = useLibraryProjects()
  const openPath = useEditorStore((state) => state.currentProjectPath)
  const open = (project: ProjectSummary) => {
    onClose()
    return openProject(project)
  }
  return (
    <DialogFrame
      title="Open Project"
      maxWidth="md"
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Cancel</QuietButton>}
    >
      {error && (
        <Alert severity="error" sx={{ mb: 2 }}>
          {error}
        </Alert>
      )}
      {!projects.length && !isLoading && !error && <ProjectListEmptyState />}
      <Button fullWidth variant="outlined" onClick={() => fileDialogs.open({ kind: 'new-project' })}>
        New Project
      </Button>
      {!projects.length && isLoading && (
        <CircularProgress aria-label="Loading" size={28} sx={{ display: 'block', mx: 'auto', mt: 2 }} />
      )}
      <Box
        component="ul"
        sx={{
          display: 'grid',
          gridTemplateColumns: 'repeat(auto-fill, minmax(200px, 1fr))',
          gap: 2,
          m: 0,
          mt: 2,
          p: 0,
        }}
      >
        {newestFirst(projects).map((project) => (
          <ProjectCard
            key={project.path}
            project={project}
            isCurrent={project.path === openPath}
            onOpenProject={open}
            onDeleteProject={deleteProject}
          />
        ))}
      </Box>
    </DialogFrame>
  )
}
