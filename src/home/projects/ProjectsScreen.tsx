import Add from '@mui/icons-material/Add'
import ArrowBack from '@mui/icons-material/ArrowBack'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { Suspense } from 'react'
import { findCommand, runCommand } from '../../ui/commands/registry.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ProjectContentsView } from '../../media/index.ts'
import { useLibraryProjects } from '../../services/projectFolder/library/useLibraryProjects.ts'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'
import { focusLook } from '../widgets/widgetParts.tsx'
import * as actions from './projectActions.ts'
import { ProjectCard } from './ProjectCard.tsx'
import { ProjectListEmptyState } from './ProjectListEmptyState.tsx'
import { useEmptyProjectInvitation } from './useEmptyProjectInvitation.ts'

const newProject = () => void runCommand('new-project')
const newCardLook = {
  width: '100%',
  minHeight: 160,
  flexDirection: 'column',
  gap: 1,
  font: 'inherit',
  color: 'text.secondary',
  border: '1px dashed var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { color: 'text.primary', bgcolor: 'var(--bg-paper)' },
  ...focusLook,
}

interface GridProps {
  projects: readonly ProjectSummary[]
  onNewProject?: () => void
  /** Without it the projects can neither be renamed nor deleted. */
  onDeleteProject?: (project: ProjectSummary) => Promise<void>
}
function ProjectCardGrid({ projects, onNewProject, onDeleteProject }: GridProps) {
  const openPath = useEditorStore((state) => state.currentProjectPath)
  return (
    <Box
      component="ul"
      sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(200px, 1fr))', gap: 2, m: 0, p: 0 }}
    >
      {onNewProject && (
        <Box component="li" sx={{ display: 'flex' }}>
          <ButtonBase onClick={onNewProject} sx={newCardLook}>
            <Add fontSize="large" />
            New Project
          </ButtonBase>
        </Box>
      )}
      {actions.newestFirst(projects).map((project) => (
        <ProjectCard
          key={project.path}
          project={project}
          isCurrent={project.path === openPath}
          onOpenProject={actions.showProject}
          onShowInFinder={actions.showInFolder}
          onUseAsTheme={actions.makeTheme}
          // Its folder belongs to everybody who shares it.
          {...(onDeleteProject &&
            project.origin !== 'shared' && {
              onRenameProject: actions.renameProject,
              onDeleteProject,
            })}
        />
      ))}
    </Box>
  )
}

const otherWays = [
  ['open-folder', 'Open a folder'],
  ['import-project', 'Import a project'],
] as const

function ProjectList() {
  const { projects, library, libraryProjects, error, isLoading } = useLibraryProjects()
  return (
    <Box component="main" sx={{ height: '100%', overflowY: 'auto', px: 3, py: 2 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 2 }}>
        <Typography variant="h1" sx={{ flex: 1 }}>
          Projects
        </Typography>
        {otherWays
          .filter(([id]) => findCommand(id))
          .map(([id, label]) => (
            <Button key={id} color="inherit" onClick={() => void runCommand(id)}>
              {label}
            </Button>
          ))}
      </Box>
      {error && (
        <Alert severity="error" sx={{ mb: 2 }}>
          {error}
        </Alert>
      )}
      {projects.length > 0 && (
        <ProjectCardGrid projects={projects} onNewProject={newProject} onDeleteProject={actions.deleteProject} />
      )}
      {!projects.length &&
        (isLoading ? (
          <CircularProgress aria-label="Loading" size={28} />
        ) : (
          !error && <ProjectListEmptyState onNewProject={newProject} />
        ))}
      {library && (
        <>
          <Typography variant="h2" sx={{ mt: 4, mb: 1.5 }}>
            Songs and passages
          </Typography>
          <ProjectCardGrid projects={[library]} />
        </>
      )}
      {libraryProjects.length > 0 && (
        <>
          <Typography variant="h2" sx={{ mt: 4, mb: 1.5 }}>
            Downloaded packs
          </Typography>
          <ProjectCardGrid projects={libraryProjects} onDeleteProject={actions.removePack} />
        </>
      )}
    </Box>
  )
}

function ViewedProject() {
  const invitation = useEmptyProjectInvitation()
  const hasFiles = useEditorStore((state) => state.files.length > 0)
  return (
    <Box component="main" sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, px: 2, pt: 1.5 }}>
        <Button
          color="inherit"
          startIcon={<ArrowBack />}
          onClick={() => useEditorStore.getState().setViewingProject(null)}
        >
          All projects
        </Button>
        {invitation && (
          <Typography noWrap color="textSecondary">
            {invitation}
          </Typography>
        )}
        {hasFiles && (
          <Button variant="contained" startIcon={<Add />} onClick={() => runCommand('new-file')} sx={{ ml: 'auto' }}>
            New file
          </Button>
        )}
      </Box>
      <Box sx={{ flex: 1, minHeight: 0 }}>
        <Suspense>
          <ProjectContentsView />
        </Suspense>
      </Box>
    </Box>
  )
}

/** All projects, or what one of them holds. Only the open project can be looked into. */
export function ProjectsScreen() {
  const isViewing = useEditorStore((state) => state.viewingProject !== null && Boolean(state.currentProjectName))
  return isViewing ? <ViewedProject /> : <ProjectList />
}
