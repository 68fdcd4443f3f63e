import type { Swatch } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { isInMemorySource } from '../../services/projectFolder/assets/assetSources.ts'
import { getExtensionFromMimeType } from '../../services/projectFolder/assets/mediaTypes.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { PackageProjectData } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'
import type { EditorState } from '../editorStore/state.ts'
import { saveState } from '../saving/saveState.ts'
import { unresolveLayerAssetsForSave } from '../saving/storedMedia.ts'
import { createNewProject } from './folderOperations.ts'
import { folderState, openProject } from './folderState.ts'
import { closeProject, enableAutoSync } from './openProject.ts'
import {
  filesOfPackage,
  handoffsOfPackage,
  newIdsOf,
  mapDocumentMedia,
  mapFileLayers,
  type DocumentMedium,
} from './packageFiles.ts'

const autoSyncMs = 5000

/** Among the project's media: a film's address ends with this window. */
async function storeDocumentMedium({ src, alt, title }: DocumentMedium, assets: AssetService) {
  if (!isInMemorySource(src)) return {}
  const blob = await (await fetch(src)).blob()
  const name = toSafeName((alt || title || '').replace(/\.\w+$/, ''), 'media')
  const { hash } = await assets.importBlob(blob, `${name}.${getExtensionFromMimeType(blob.type)}`)
  return { assetHash: hash, src: (await assets.getAssetUrl(hash)) ?? src }
}

/** What belongs to the project, and to none of its files. Older packages don't hold all of it. */
function ownStateOf(data: PackageProjectData, themes: EditorState['themes']): Partial<EditorState> {
  const { availableLanguages, defaultLanguageCode, slideOverrides, guidesByFormat, activeThemeId } =
    data as Partial<EditorState> & { defaultLanguageCode?: string }
  return {
    ...(availableLanguages?.length && { availableLanguages }),
    ...(defaultLanguageCode && { defaultLanguageCode }),
    ...(slideOverrides && { slideOverrides }),
    ...(guidesByFormat && { guidesByFormat }),
    ...(themes.some(({ id }) => id === activeThemeId) && { activeThemeId }),
  }
}

/**
 * Makes a project of its own of what a package held, and opens it: in the editor alone, nothing would save it. False when
 * the user rather keeps the open project.
 */
export async function openPackageData(data: PackageProjectData): Promise<boolean> {
  const ids = newIdsOf(data)
  const files = filesOfPackage(data, ids)
  if (!files.size) throw new Error('This package holds no slides and no documents')
  if (!(await closeProject())) return false
  if (!(await createNewProject(data.name || 'Untitled Project')))
    throw new Error(folderState.getState().error ?? 'Failed to create project')
  const folder = getProjectFileService().requireProject()
  try {
    await fillProject(data, files, ids)
  } catch (error) {
    await dropProject(folder).catch((left: unknown) => console.warn('[openPackageData] half a project stays:', left))
    throw error
  }
  enableAutoSync(autoSyncMs)
  return true
}

/** Half of a project would pass for the whole. */
async function dropProject(path: string): Promise<void> {
  if (getProjectFileService().projectPath === path) await closeProject({ mayLoseChanges: true })
  await getProjectListing().deleteProject({ path, origin: 'workspace' })
}

async function fillProject(
  data: PackageProjectData,
  files: ReturnType<typeof filesOfPackage>,
  ids: ReturnType<typeof newIdsOf>,
): Promise<void> {
  const service = getProjectFileService()
  const storeMedia = (layers: Layer[]) => unresolveLayerAssetsForSave(layers, service.assetResolver!, service)
  const assets = getAssetService(service.getProjectBackend())
  for (const [filename, packed] of files) {
    const withSlides = await mapFileLayers(packed, storeMedia)
    const content = await mapDocumentMedia(withSlides, (medium) => storeDocumentMedium(medium, assets))
    await service.writeFile(filename, content, { newIdentity: true })
    service.addFileToManifest(filename, content.type, undefined, content.id)
  }
  await service.saveManifest()
  const { getState, setState } = getEditorStore()
  const own = { ...ownStateOf(data, getState().themes), handoffFileIdByDocumentId: handoffsOfPackage(data, ids) }
  saveState.withoutMarks(() => setState(own))
  // Loading takes it from there.
  await openProject.sync!.syncProjectSettings()
  await openProject.sync!.loadFromProjectFolder()
  for (const swatch of (data.swatches ?? []) as Swatch[]) getState().addSwatch(swatch)
}
