import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../../services/app/workspaceRoot.ts'
import { getProjectListing } from '../../../services/projectFolder/library/projectListing.ts'
import { useLibraryProjects } from '../../../services/projectFolder/library/useLibraryProjects.ts'
import type { ProjectSummary } from '../../../services/projectFolder/project/projectSummary.ts'
import { renameProjectFolder } from '../../../services/projectFolder/project/renameProjectFolder.ts'
import { openProjectAt } from '../files/openProject.ts'
import { messageOf } from '../files/saveProgress.ts'
import { ProjectCard } from './ProjectCard.tsx'

async function open({ name, path, available }: ProjectSummary): Promise<void> {
  if (available === false) return toastService.warning(`"${name}" can't be reached right now.`)
  try {
    await openProjectAt(path)
  } catch (error) {
    toastService.error(`Could not open "${name}": ${messageOf(error)}`)
  }
}
async function rename({ path }: ProjectSummary, name: string): Promise<void> {
  try {
    await renameProjectFolder(await getWorkspaceRoot(), path, name)
  } catch (error) {
    toastService.error(messageOf(error))
  }
  await getProjectListing().refresh()
}
async function remove(project: ProjectSummary): Promise<void> {
  const isSure = await confirmService.confirm({
    title: `Delete "${project.name}"?`,
    body: 'The project with all its files and media is deleted from this computer.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  if (!isSure) return
  try {
    await getProjectListing().deleteProject(project)
  } catch (error) {
    toastService.error(`Could not delete "${project.name}": ${messageOf(error)}`)
  }
}
async function show({ path }: ProjectSummary): Promise<void> {
  try {
    await globalThis.desktopAPI?.showItemInFolder(path)
  } catch {
    toastService.error('This computer has no program that shows folders.')
  }
}

async function removePack({ path, name }: ProjectSummary): Promise<void> {
  const { confirmAndRemovePack } = await import('../../../hooks/packs/packHydration.ts')
  await confirmAndRemovePack(path.slice(path.lastIndexOf('/') + 1), name)
  await getProjectListing().refresh()
}

interface SectionProps {
  title: string
  projects: readonly ProjectSummary[]
  error?: string | null
  onDelete: (project: ProjectSummary) => Promise<void>
}
function ProjectSection({ title, projects, error, onDelete }: SectionProps) {
  const openPath = useEditorStore((state) => state.currentProjectPath)
  const others = projects.filter(({ path }) => path !== openPath)
  if (!others.length && !error) return null
  return (
    <Box component="section" aria-label={title} sx={{ minWidth: 'min(460px, 100%)', maxWidth: 920, mt: 4 }}>
      <Typography variant="h2" sx={{ mb: 1.5 }}>
        {title}
      </Typography>
      {error && <Typography color="error">{error}</Typography>}
      <Box component="ul" sx={{ display: 'flex', flexWrap: 'wrap', gap: 2, m: 0, p: 0 }}>
        {others
          .toSorted((a, b) => b.lastModified - a.lastModified)
          .map((project) => (
            <ProjectCard
              key={project.path}
              project={project}
              onOpen={(one) => void open(one)}
              onShowInFinder={(one) => void show(one)}
              // Its folder belongs to everybody who shares it.
              {...(project.origin !== 'shared' && {
                onRename: (one: ProjectSummary, name: string) => void rename(one, name),
                onDelete: (one: ProjectSummary) => void onDelete(one),
              })}
            />
          ))}
      </Box>
    </Box>
  )
}

/** All projects that can be opened from here, the newest first. */
export function WorkspaceProjects() {
  const { projects, libraryProjects, error } = useLibraryProjects()
  return (
    <>
      <ProjectSection title="Projects" projects={projects} error={error} onDelete={remove} />
      <ProjectSection title="Downloaded packs" projects={libraryProjects} onDelete={removePack} />
    </>
  )
}
