import type { MediaSource } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LibraryAssetRef } from '../../services/projectFolder/assets/assetPorts.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { libraryRefOf, resolveLibraryAssetRef } from '../../services/projectFolder/assets/libraryAssets.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { visitMediaSpots } from '../../model/mediaSpots.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import type { PackageProjectData } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { manifestFromStore, slidesOfFile } from '../saving/fileContent.ts'
import { restoreLayerAssets } from '../saving/layerAssets.ts'
import { isFileContentConfirmed } from '../saving/loadedFiles.ts'
import { saveState } from '../saving/saveState.ts'
import { mapDocumentMedia, mapFileLayers, type ProjectFile } from './packageFiles.ts'

/** Another computer may lack the project or pack that a medium comes from. Writes into the layers. */
async function bringLibraryMedia(layers: Layer[]): Promise<Layer[]> {
  const borrowed: [MediaSource, LibraryAssetRef][] = []
  for (const layer of layers)
    visitMediaSpots(layer, (media) => {
      const reference = libraryRefOf(media)
      if (reference) borrowed.push([media, reference])
    })
  for (const [media, reference] of borrowed) {
    const src = await resolveLibraryAssetRef(reference, { reportMissing: false })
    if (!src) continue
    media.src = src
    delete media.assetRef
  }
  return layers
}

async function readWithAddresses(get: EditorGet, file: StoreFile): Promise<ProjectFile> {
  const service = getProjectFileService()
  const content = await service.readFile<ProjectFile>(storeFileFilename(file))
  if (!content) throw new Error(`"${file.name}" can't be read right now`)
  const assets = getAssetService(service.getProjectBackend())
  const withAddresses = async (layers: Layer[]) =>
    bringLibraryMedia(
      await restoreLayerAssets(
        await service.assetResolver!.resolveLayerAssets(layers),
        assets,
        buildResolverContext(get()),
      ),
    )
  const withSlides = await mapFileLayers(content, withAddresses)
  return mapDocumentMedia(withSlides, async ({ src, assetHash }) => ({
    src: (assetHash && (await assets.getAssetUrl(assetHash))) || src,
  }))
}

/** The editor holds only the files that were opened, and of those not every field: the disk has them whole. */
export async function wholePackageData(get: EditorGet): Promise<PackageProjectData> {
  if (getProjectFileService().projectPath === null) return get()._getProjectDataForSave()
  await get().flushAutoSaveNow()
  const storedFiles: Record<string, ProjectFile> = {}
  // What the disk refused is in the editor alone, and is taken from there.
  const isBehind = (file: StoreFile) => saveState.isDirty(file.id) && isFileContentConfirmed(file.id)
  for (const file of get().files) {
    if (!file.isDraft && !isBehind(file)) storedFiles[file.id] = await readWithAddresses(get, file)
    // Its slides alone would come without arrangements, song and timeline. Documents travel whole.
    else if (slidesOfFile(get(), file.id).length)
      storedFiles[file.id] = { ...manifestFromStore(get(), file), type: file.fileType } as HeskFile
  }
  const swatches = Object.values(get().swatches).filter((swatch) => swatch.kind !== 'media')
  const { handoffFileIdByDocumentId, availableLanguages, activeThemeId, slideOverrides, guidesByFormat } = get()
  const own = { handoffFileIdByDocumentId, availableLanguages, activeThemeId, slideOverrides, guidesByFormat }
  return { ...get()._getProjectDataForSave(), ...own, storedFiles, swatches }
}
