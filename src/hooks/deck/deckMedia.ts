import type { ResolverContext } from '../../fills/resolveValue.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import { followMediaSwatches } from '../saving/layerAssets.ts'
import { resolveSlideMedia } from '../saving/openFile.ts'
import { useEditorStore } from '../useEditorStore.ts'
import type { AssetRefSource } from '../../services/projectFolder/assets/assetRefs.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { ProjectAssetResolver } from '../../services/projectFolder/assets/projectAssetResolver.ts'
import type { HeskFile } from '../../model/records.ts'
import { toStoredSlides, loadFileSlides } from '../../model/slideConversion.ts'
import { mapSlideLayers } from '../../model/variantLayers.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { SwatchesFile } from '../../services/projectFolder/project/swatchesFile.ts'
import { folderKey, scopeStorageBackend } from '../../services/projectFolder/storage/scopeBackend.ts'
import { isOpenProject } from './openProjectFiles.ts'

const valuesByFolder = new Map<string, ResolverContext>()
/** What the words and colours of a project's slides follow, also while the editor has another one open. */
export function valuesOfProject(projectPath: string | null | undefined): ResolverContext {
  const now = buildResolverContext(useEditorStore.getState())
  if (!projectPath) return now
  if (isOpenProject(projectPath)) valuesByFolder.set(folderKey(projectPath), now)
  const own = valuesByFolder.get(folderKey(projectPath))
  return own ? { ...own, themeSwatches: { ...own.themeSwatches, ...now.themeSwatches } } : now
}

/** Its presentation may be on air while nobody can read the project. */
export const moveProjectValues = (from: string, to: string): void =>
  void valuesByFolder.set(folderKey(to), valuesOfProject(from))

async function reachProject(projectPath: string): Promise<AssetRefSource> {
  const assets = getAssetServiceForProjectPath(projectPath)!
  const folder = scopeStorageBackend(assets.getStorageBackend(), assets.getProjectPath())
  const readSettings = (fileName: string) => folder.readJSON(`settings/${fileName}`).catch(() => null)
  const { swatches = {} } = ((await readSettings('swatches.json')) as SwatchesFile | null) ?? {}
  const known = valuesByFolder.get(folderKey(projectPath))
  valuesByFolder.set(folderKey(projectPath), { ...known, projectSwatches: swatches })
  return { projectPath, assetResolver: new ProjectAssetResolver(assets), readSettings }
}

/** A stored file as outputs draw it: old shapes healed, media with addresses that load. */
export async function materializePresentationAssets(stored: HeskFile, projectPath?: string | null): Promise<HeskFile> {
  let { slides } = loadFileSlides(structuredClone(stored), stored.id)
  try {
    const project = isOpenProject(projectPath) ? getProjectFileService() : await reachProject(projectPath!)
    const values = valuesOfProject(projectPath)
    slides = slides.map((slide) => mapSlideLayers(slide, (layer) => followMediaSwatches(layer, values)))
    if (project.projectPath) slides = await resolveSlideMedia(slides, project)
  } catch (error) {
    console.error('[resolveControlPresentationMedia] resolution failed', error)
  }
  return { ...stored, slides: toStoredSlides(slides, { stripRuntime: false }) }
}
