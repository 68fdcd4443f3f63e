import ArrowForward from '@mui/icons-material/ArrowForward'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState, type ReactNode } from 'react'
import { describeContents, describeTime } from '../../projects/cards/projectTexts.ts'
import { runCommand } from '../../ui/commands/registry.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useLibraryProjects } from '../../services/projectFolder/library/useLibraryProjects.ts'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'
import { newestFirst, openProject, showProject } from '../projects/projectActions.ts'
import { limitOf, WidgetBody, WidgetNote, WidgetRow, type WidgetProps } from './widgetParts.tsx'

const thumbSize = { width: 52, height: 34 }
/** The rest are one click further, among the project's contents. */
const mostFiles = 3

const Thumb = ({ children }: { children: ReactNode }) => (
  <Box
    component="span"
    sx={{
      ...thumbSize,
      flexShrink: 0,
      display: 'grid',
      placeItems: 'center',
      overflow: 'hidden',
      borderRadius: 1,
      bgcolor: 'var(--bg-default)',
    }}
  >
    {children}
  </Box>
)

function RecentProjectThumb({ project }: { project: ProjectSummary }) {
  const [failures, setFailures] = useState(0)
  const { path, available, hasThumbnail, designThumbnailPaths, lastModified } = project
  const candidates =
    available === false ? [] : [...(hasThumbnail ? [`${path}/thumbnail.webp`] : []), ...designThumbnailPaths]
  const candidate = candidates[failures]
  const url = candidate && globalThis.desktopAPI?.asset?.toProtocolUrl?.(candidate)
  return (
    <Thumb>
      {url ? (
        <img
          src={`${url}?v=${lastModified}`}
          alt=""
          {...thumbSize}
          style={{ objectFit: 'cover' }}
          onError={() => setFailures(failures + 1)}
        />
      ) : (
        <FolderOutlined fontSize="small" color="disabled" />
      )}
    </Thumb>
  )
}

async function goOnWith(fileId: string): Promise<void> {
  const state = useEditorStore.getState()
  const isDocument = state.files.find(({ id }) => id === fileId)?.fileType === 'document'
  if (fileId === state.activeFileId) state.setEditorMode(isDocument ? 'document' : 'design')
  else await state.setActiveFile(fileId)
}

/** The way back to the files of the open project, the one being edited first. */
function OpenFiles() {
  const files = useEditorStore((state) => state.files)
  const activeFileId = useEditorStore((state) => state.activeFileId)
  const projectName = useEditorStore((state) => state.currentProjectName)
  return files
    .toSorted((a, b) => Number(b.id === activeFileId) - Number(a.id === activeFileId))
    .slice(0, mostFiles)
    .map(({ id, name }) => {
      const Icon = id === activeFileId ? ArrowForward : SlideshowOutlined
      const title = `Go on with ${name || 'Untitled'}`
      return (
        <WidgetRow
          key={id}
          picture={
            <Thumb>
              <Icon fontSize="small" color="primary" />
            </Thumb>
          }
          title={title}
          label={title}
          text={id === activeFileId ? 'The file that is open' : `Also in ${projectName || 'this project'}`}
          onClick={() => void goOnWith(id)}
        />
      )
    })
}

export function RecentProjectsWidget({ config }: WidgetProps) {
  const { projects, error, isLoading, refresh } = useLibraryProjects()
  const openPath = useEditorStore((state) => state.currentProjectPath)
  const isUnlisted = !isLoading && openPath && !projects.length
  // The first project of a workspace is made before its folder can be watched.
  useEffect(() => void (isUnlisted && refresh()), [isUnlisted, refresh])
  const all = (
    <Button size="small" onClick={() => void runCommand('open-project-browser')}>
      All projects
    </Button>
  )
  return (
    <WidgetBody title="Recent Projects" tools={all}>
      <OpenFiles />
      {newestFirst(projects)
        .slice(0, limitOf(config))
        .map((project) => (
          <WidgetRow
            key={project.path}
            picture={<RecentProjectThumb key={project.lastModified} project={project} />}
            title={project.name}
            label={`Open ${project.name}`}
            text={[project.path === openPath && 'Current', describeContents(project), describeTime(project)]
              .filter(Boolean)
              .join(' · ')}
            onClick={() => void (project.path === openPath ? showProject(project) : openProject(project))}
          />
        ))}
      {!isLoading && !projects.length && <WidgetNote>{error ?? 'No projects yet'}</WidgetNote>}
    </WidgetBody>
  )
}
