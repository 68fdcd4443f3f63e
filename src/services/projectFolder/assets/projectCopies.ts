import { lastSegment } from '../library/folderPaths.ts'
import { projectPorts } from '../project/projectPorts.ts'
import { folderKey } from '../storage/scopeBackend.ts'
import type { AssetProvenance } from './assetRecords.ts'
import type { AssetService } from './AssetService.ts'
import { getAssetServiceForProjectPath } from './assetServices.ts'
import { getMimeTypeFromFilename } from './mediaTypes.ts'

interface CopySource {
  sourceProjectPath: string
  sourceProjectId?: string
}
export interface ProjectCopy {
  /** In the target project. */
  hash: string
  /** Empty when it has no address. */
  src: string
  filename: string
  /** The target held the same content already. */
  deduped: boolean
}

const withoutEnd = (path: string) => path.replace(/[\\/]+$/, '')

export const isSharedProjectPath = (path: string): boolean => projectPorts.sharedProjectForPath(path) !== null

export function copyProvenance(source: CopySource & { sourcePath: string; now?: number }): AssetProvenance {
  const shared = projectPorts.sharedProjectForPath(source.sourceProjectPath)
  return {
    sourceOrigin: shared ? 'shared' : 'workspace',
    sourceProjectId: source.sourceProjectId || shared?.id || lastSegment(source.sourceProjectPath),
    sourcePath: source.sourcePath,
    copiedAt: source.now ?? Date.now(),
  }
}

function pathInProject(absolutePath: string, projectPath: string): string {
  const folder = `${withoutEnd(projectPath)}/`
  const isInside = folderKey(absolutePath).startsWith(`${folderKey(projectPath)}/`)
  return isInside ? absolutePath.slice(folder.length) : lastSegment(absolutePath)
}

/** That of the open project, where it is the same. */
export const assetServiceForTargetProject = (projectPath: string): AssetService | null =>
  getAssetServiceForProjectPath(withoutEnd(projectPath))

/** Copies one file of a project into another, which remembers where it came from. Null when that is not possible. */
export async function importFileIntoProject(
  copy: CopySource & { absolutePath: string; targetProjectPath: string; sourceRelPath?: string },
): Promise<ProjectCopy | null> {
  const { absolutePath, sourceProjectPath } = copy
  const assets = assetServiceForTargetProject(copy.targetProjectPath)
  const bytes = await globalThis.desktopAPI?.fs?.readFile(absolutePath).catch(() => null)
  if (!assets || !bytes?.length) return null
  const filename = lastSegment(absolutePath) || 'asset'
  const sourcePath = copy.sourceRelPath ?? pathInProject(absolutePath, sourceProjectPath)
  const file = new File([new Uint8Array(bytes)], filename, { type: getMimeTypeFromFilename(filename) })
  try {
    const { hash, isDuplicate } = await assets.importAsset(file, copyProvenance({ ...copy, sourcePath }))
    return { hash, src: (await assets.getAssetUrl(hash)) ?? '', filename, deduped: isDuplicate }
  } catch (error) {
    console.warn('[sharedContent] the copy failed', error)
    return null
  }
}
