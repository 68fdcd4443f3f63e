import { foldName, toProjectFolderName } from '../fileNames.ts'
import { isConflictedCopyName } from '../junkNames.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { forgetProjectSlides } from './folderReaders.ts'
import { getManifestStore, manifestPlace } from './manifestStore.ts'
import { projectPorts } from './projectPorts.ts'
import { UnreadableFileError } from './swatchesFile.ts'
import { getDownloadsPath, hostFs, isOnDisk, listFolder } from './workspaceFolders.ts'

const manifestsOf = (folder: string) => getManifestStore(manifestPlace(new DesktopStorageBackend(folder)))
const split = (path: string) => {
  const clean = path.replaceAll('\\', '/').replace(/\/+$/, '')
  const slash = clean.lastIndexOf('/')
  return { folder: clean, parent: clean.slice(0, slash), name: clean.slice(slash + 1) }
}

/** A disk that ignores case takes the new spelling of the same folder for a taken name. */
async function moveFolder(from: string, to: string): Promise<void> {
  const fs = hostFs()!
  if (foldName(from) !== foldName(to)) return fs.rename(from, to)
  const between = `${to}.renaming`
  await fs.rename(from, between)
  try {
    await fs.rename(between, to)
  } catch (error) {
    await fs.rename(between, from)
    throw error
  }
}

async function renameMarker(folder: string, folderName: string): Promise<void> {
  const isMarker = (name: string) => name.endsWith('.hesk') && name !== 'project.hesk' && !isConflictedCopyName(name)
  const marker = (await listFolder(folder)).find((entry) => !entry.isDirectory && isMarker(entry.name))?.name
  if (marker && marker !== `${folderName}.hesk`) await moveFolder(`${folder}/${marker}`, `${folder}/${folderName}.hesk`)
}

/** The open project saves and lets go first: its next save would make the old folder again. */
async function moveProject(from: string, to: string, rename: (folder: string) => Promise<void>): Promise<void> {
  let renamed: Promise<void> | undefined
  await projectPorts.whileReleased(from, async () => {
    await moveFolder(from, to)
    renamed = rename(to).then(() => renameMarker(to, split(to).name))
    // The folder has moved, whatever becomes of the names in it.
    await renamed.catch(() => {})
    return to
  })
  await renamed
}

/** Gives a project a new name and, unless it is a downloaded pack, its folder the matching one. Answers the folder. */
export async function renameProjectFolder(workspaceRoot: string, path: string, newName: string): Promise<string> {
  if (!hostFs()) throw new Error('Renaming a project folder requires the desktop app')
  const { folder, parent } = split(path)
  if (!(await isOnDisk(folder))) throw new Error(`Cannot rename: project "${path}" does not exist`)
  const hasManifest = await isOnDisk(`${folder}/project.hesk`)
  const rename = async (target: string, marks: object = {}) => {
    if (hasManifest) await manifestsOf(target).change((fresh) => ({ ...fresh, name: newName, ...marks }))
  }
  if (parent === getDownloadsPath(workspaceRoot).replaceAll('\\', '/')) {
    await rename(folder, { packNameOverride: true })
    return path
  }

  const folderName = toProjectFolderName(newName)
  const target = `${parent}/${folderName}`
  const isSameFolder = foldName(folder) === foldName(target)
  if (!isSameFolder && (await isOnDisk(target))) throw new Error(`A project named "${folderName}" already exists`)
  // Before anything has moved.
  if (hasManifest && !(await manifestsOf(folder).read())) throw new UnreadableFileError('project.hesk')
  if (target === folder) await rename(folder)
  else await moveProject(folder, target, rename)
  manifestsOf(folder).forget()
  forgetProjectSlides(folder)
  try {
    await projectPorts.themes.renameThemeDesignation(workspaceRoot, folder, target, newName)
  } catch (error) {
    console.warn('[libraryFolderService] renameThemeDesignation failed', error)
  }
  return target
}
