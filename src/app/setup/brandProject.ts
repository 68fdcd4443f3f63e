import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { openProjectAtPath } from '../../projects/files/openProject.ts'
import { createProjectIn } from '../../projects/files/workspaceProjects.ts'
import { loadConfig, updateConfig } from '../../services/app/config.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import type { BrandManifest } from '../../services/brands/brandRecords.ts'
import { freeName } from '../../services/projectFolder/fileNames.ts'
import { isSameFolder } from '../../services/projectFolder/library/folderPaths.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import { renameProjectFolder } from '../../services/projectFolder/project/renameProjectFolder.ts'
import { isOnDisk } from '../../services/projectFolder/project/workspaceFolders.ts'
import { listWorkspaceProjects } from '../../services/projectFolder/project/workspaceListings.ts'

export interface Candidate {
  path: string
  name: string
}
const isOpen = (path: string) => isSameFolder(path, useEditorStore.getState().currentProjectPath ?? '')
const listProjects = async () => (await listWorkspaceProjects(await getWorkspaceRoot())).filter(({ pack }) => !pack)

export const readBrandProjectPath = async (): Promise<string | undefined> => (await loadConfig()).defaultProjectPath

/** The open project, else the first. Never the library or a theme, which would take the brand's name. */
export async function findCandidate(): Promise<Candidate | undefined> {
  const projects = await listProjects()
  return projects.find(({ path }) => isOpen(path)) ?? projects[0]
}

async function createBrandProject(): Promise<string> {
  const taken = (await listProjects()).flatMap(({ name, path }) => [name, path.slice(path.lastIndexOf('/') + 1)])
  return (await createProjectIn(freeName('Untitled', taken))).path
}

/** It may have been renamed since, or have moved with the whole workspace. */
async function findBrandProject(path: string): Promise<string> {
  if (await isOnDisk(path)) return path
  return (await listProjects()).find(({ isBrand }) => isBrand)?.path ?? path
}

/** Opens that project, else a new one, and remembers it as the brand's. */
export async function openBrandProject(given?: string): Promise<void> {
  const path = given && (await findBrandProject(given))
  const isThere = path && (isOpen(path) || (await openProjectAtPath(path, { suppressEditorMode: true })))
  await updateConfig({ defaultProjectPath: isThere ? path : await createBrandProject() })
}

/** The project keeps its name where another has the brand's already. */
export async function nameProjectAfterBrand(): Promise<void> {
  const project: BrandManifest | null = folderState.getState().project
  const [name, path] = [project?.brandMeta?.name?.trim(), useEditorStore.getState().currentProjectPath]
  if (!name || !path || name === project!.name) return
  try {
    await updateConfig({ defaultProjectPath: await renameProjectFolder(await getWorkspaceRoot(), path, name) })
    useEditorStore.setState({ currentProjectName: name })
    await getProjectListing().refresh()
  } catch (error) {
    console.warn('[setup] the project keeps its name', error)
  }
}
