import { createProjectIn, openNamedProject } from '../../projects/files/workspaceProjects.ts'
import { openLibraryProject } from '../../projects/files/openProject.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { songOfSubmission, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { classifyImportSource } from '../../hooks/projectFolder/importTarget.ts'
import { addPouredFile } from '../../hooks/quickCreate/pouredFile.ts'
import { addSongFile } from '../../hooks/songs/songPresentation.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

export type QuickCreateLocation = { kind: 'library' | 'project' } | { kind: 'newProject'; name: string }

/** Used again and again, in any service. */
export const isLibraryFirstContent = (role: string): boolean => role === 'lyrics' || role === 'scripture'

/** The open project, when it is one that new files belong in: neither a theme nor a pack nor the library itself. */
export function openSaveProject(): { name: string } | null {
  const { manifest, projectPath: folderPath } = getProjectFileService()
  const isOrdinary =
    manifest?.role !== 'library' && !classifyImportSource({ id: manifest?.id, role: manifest?.role, folderPath })
  return isOrdinary ? openNamedProject() : null
}

/** Makes the file and leaves it open in the editor. Fails with a sentence for the user. */
export async function createFromQuickCreate(
  submission: QuickCreateSubmission,
  name: string,
  location: QuickCreateLocation,
): Promise<string> {
  await projectStarted()
  if (location.kind === 'newProject') await createProjectIn(location.name)
  if (location.kind === 'library') await openLibraryProject()
  if (submission.role !== 'lyrics') return addPouredFile(name, submission)
  return addSongFile({ ...songOfSubmission(submission), title: name }, submission.themeId)
}
