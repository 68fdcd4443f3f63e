import type { LooseImportResult } from '../looseFiles/looseHeskImport.ts'
import { fileNameForName } from '../../services/projectFolder/fileNames.ts'
import type { HeskFile } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

/** Puts content of the editor into another project, under a free name, with the media that the open project keeps. */
export async function writeIntoProject(content: HeskFile, folder: string): Promise<LooseImportResult> {
  const { importLooseHeskBytes } = await import('../looseFiles/openLooseHesks.ts')
  const bytes = new TextEncoder().encode(JSON.stringify(content))
  // Media are looked for around the place that the file seems to come from.
  const source = getProjectFileService().projectPath ?? folder
  const [made] = await importLooseHeskBytes(`${source}/files/${fileNameForName(content.name)}`, bytes, folder)
  return made!
}
