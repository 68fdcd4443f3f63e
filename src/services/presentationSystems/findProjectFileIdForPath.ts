import { storeFileFilename } from '../projectFolder/fileNames.ts'
import type { StoreFile } from '../projectFolder/model/records.ts'
import { getProjectFileService } from '../projectFolder/project/ProjectFileService.ts'

/** The file of the open project that lies at this path, if it is one of its files. */
export function findProjectFileIdForPath(
  filePath: string,
  files: readonly Pick<StoreFile, 'id' | 'name' | 'filename'>[],
): string | null {
  const folder = getProjectFileService().projectPath?.replaceAll('\\', '/').replace(/\/?$/, '/')
  const path = filePath.replaceAll('\\', '/')
  if (!folder || !path.startsWith(folder)) return null
  const filename = path.split('/').at(-1)
  return files.find((file) => storeFileFilename(file) === filename)?.id ?? null
}
