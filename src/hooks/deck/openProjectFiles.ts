import { isOneFolder } from '../../services/projectFolder/library/realFolders.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'

/** Without a folder a presentation can only be of what the editor has open. */
export function isOpenProject(projectPath: string | null | undefined): boolean {
  const open = getProjectFileService().projectPath
  return !projectPath || (open !== null && isOneFolder(open, projectPath))
}

/** Below its folder `files`, which can have folders of its own. Null for a file of another project. */
export function nameInOpenProject(filePath: string): string | null {
  const [{ projectPath: open }, path] = [getProjectFileService(), folderKey(filePath)]
  const isOwn = ({ index }: RegExpExecArray) => open !== null && isOneFolder(open, path.slice(0, index))
  const found = [...path.matchAll(/\/files(?=\/)/g)].find(isOwn)
  return found ? path.slice(found.index + '/files/'.length) : null
}

/**
 * Ids don't tell: a copied project has those of the original. A window without a folder of its own has at most the files
 * of a project that another window shares, and knows them by their ids alone.
 */
export const isInOpenProject = (filePath: string | null | undefined): boolean =>
  !filePath || getProjectFileService().projectPath === null || nameInOpenProject(filePath) !== null
