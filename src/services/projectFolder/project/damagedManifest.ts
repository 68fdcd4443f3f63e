import { toastService } from '../../app/toastService.ts'
import { fileVersions } from '../fileVersions.ts'
import { lastSegment } from '../library/folderPaths.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { buildProjectManifest } from './projectLayout.ts'
import { projectPorts } from './projectPorts.ts'

const toastMs = 12_000

async function newestSoundVersion(path: string): Promise<ProjectManifest | null> {
  for (const version of await fileVersions.list(path)) {
    const manifest = parseRecord<ProjectManifest>(await globalThis.desktopAPI!.fs.readFile(version.path), path)
    if (manifest) return manifest
  }
  return null
}

async function mend(folder: string): Promise<ProjectManifest | null> {
  const { fs, project } = globalThis.desktopAPI!
  const [path, folderName] = [`${folder}/project.hesk`, lastSegment(folder)]
  // A file that is only out of reach gives no bytes, and may be whole.
  const bytes = await fs.readFile(path).catch(() => null)
  if (!bytes || parseRecord(bytes)) return parseRecord<ProjectManifest>(bytes, path)
  await projectPorts.loadSharedProjects()
  if (projectPorts.sharedProjectForPath(folder)?.readOnly) throw new Error('the project can only be read')
  const earlier = await newestSoundVersion(path)
  // The files that neither names are found in the folder when the project opens.
  const manifest = earlier ?? buildProjectManifest(folderName, { folderName })
  await fs.writeFile(`${path}.damaged`, bytes)
  await project.writeManifest(folder, manifest)
  const how = earlier ? 'restored from its last sound version' : 'rebuilt from the project’s files'
  toastService.warning(
    `The project file of "${folderName}" was damaged, and was ${how}. The damaged one is kept as project.hesk.damaged.`,
    toastMs,
  )
  return manifest
}

/**
 * The manifest of a folder on the host's disk that is about to be opened; one that is cut off or empty is mended first.
 * Null when the folder holds no project. Fails with a sentence for the user when it can't be mended.
 */
export async function readOrMendManifest(folder: string): Promise<ProjectManifest | null> {
  const found = await globalThis.desktopAPI!.project.readManifest(folder).catch(() => null)
  if (found && typeof found === 'object' && !Array.isArray(found)) return found
  return mend(folder).catch((error: unknown) => {
    throw new Error(`The project file of "${lastSegment(folder)}" is damaged and can't be mended here.`, {
      cause: error,
    })
  })
}
