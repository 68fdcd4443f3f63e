import { resolveFontBytes } from '../../services/fonts/fontBytes.ts'
import type { ProjectionFont } from '../../services/fonts/sharedFileFonts.ts'
import { createProjectAssetReader, packageStandaloneFileWithFonts } from '../../services/fonts/standaloneShare.ts'
import { unpackWebFont } from '../../services/fonts/webFontFile.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import { buildStandaloneSharePackage } from '../../services/projectFolder/packages/sharePackage.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

async function resolveFont({ family, weight, style }: ProjectionFont): Promise<Uint8Array | null> {
  const font = await resolveFontBytes(family, weight, style)
  return font && unpackWebFont(font.bytes)
}

/** One file with its media and fonts, as it lies on disk; null when it is in no open project. */
export async function packageFile(file: StoreFile): Promise<{ blob: Blob; suggestedFilename: string } | null> {
  const service = getProjectFileService()
  const { projectPath } = service
  const filename = storeFileFilename(file)
  const content = projectPath === null || file.isDraft ? null : await service.readFile<HeskFile>(filename)
  if (!content) return null
  const readAsset = createProjectAssetReader({ projectPath, readSettings: service.readSettings })
  const blob = await packageStandaloneFileWithFonts(
    { file: content, readAsset, resolveFont },
    buildStandaloneSharePackage,
  )
  return { blob, suggestedFilename: filename.split('/').at(-1)! }
}
