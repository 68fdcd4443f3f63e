import type { Swatch } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { PackageProjectData } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'
import { unresolveLayerAssetsForSave } from '../saving/storedMedia.ts'
import { createNewProject } from './folderOperations.ts'
import { folderState, openProject } from './folderState.ts'
import { closeProject, enableAutoSync } from './openProject.ts'
import { filesOfPackage, mapFileLayers } from './packageFiles.ts'

const autoSyncMs = 5000

/**
 * Makes a project of its own of what a package held, and opens it: in the editor alone, nothing would save it. False when
 * the user rather keeps the open project.
 */
export async function openPackageData(data: PackageProjectData): Promise<boolean> {
  const files = filesOfPackage(data)
  if (!files.size) throw new Error('This package holds no slides and no documents')
  if (!(await closeProject())) return false
  if (!(await createNewProject(data.name || 'Untitled Project')))
    throw new Error(folderState.getState().error ?? 'Failed to create project')
  const service = getProjectFileService()
  const storeMedia = (layers: Layer[]) => unresolveLayerAssetsForSave(layers, service.assetResolver!, service)
  for (const [filename, content] of files) {
    await service.writeFile(filename, await mapFileLayers(content, storeMedia), { newIdentity: true })
    service.addFileToManifest(filename, content.type, undefined, content.id)
  }
  await service.saveManifest()
  await openProject.sync!.loadFromProjectFolder()
  for (const swatch of (data.swatches ?? []) as Swatch[]) getEditorStore().getState().addSwatch(swatch)
  enableAutoSync(autoSyncMs)
  return true
}
