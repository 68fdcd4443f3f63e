import { repairSlideRenderFileIds } from '../../previews/repairSlideRenderFileIds.ts'
import { healEmbeddedMaskTextures } from '../../services/projectFolder/assets/embeddedMasks.ts'
import { visitMediaSpots } from '../../model/mediaSpots.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { healProxyVideoFillsInSlides } from '../../services/transcode/proxyVideoHeal.ts'
import { resumeRenditions } from '../../services/transcode/videoRenditions.ts'
import { writeSlides } from '../editorStore/slideWrites.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState, setState } = useEditorStore

function clipHashesOf(slides: readonly StoreSlide[]): Set<string> {
  const hashes = new Set<string>()
  for (const { layers } of slides.flatMap(({ variants }) => Object.values(variants)))
    for (const layer of layers)
      visitMediaSpots(layer, ({ assetHash }, { kind }) => kind === 'video' && assetHash && hashes.add(assetHash))
  return hashes
}

function repairSlidePictures(): void {
  const repair = () => repairSlideRenderFileIds(getState().slides, new Set(getState().files.map(({ id }) => id)))
  if (!repair().count) return
  getState().saveCurrentLayersToVariant()
  writeSlides(setState, getState, repair().repaired)
  getState().reloadWorkingCopy()
  getState().triggerAutoSave()
}

/** What the media of a file that was just opened still lack. Each repair goes on whatever becomes of the others. */
export async function healOpenedSlides(slides: StoreSlide[]): Promise<void> {
  const project = getCurrentProjectService()
  if (!project || getProjectFileService().isReadOnly()) return
  repairSlidePictures()
  const isStillOpen = () => getCurrentProjectService() === project
  const heals = {
    async embeddedMaskHeal() {
      const upgrades = await healEmbeddedMaskTextures(slides, project.assetService)
      if (upgrades.length && isStillOpen()) getState().applyMaskTextureUpgrades(upgrades)
    },
    async proxyVideoHeal() {
      const upgrades = await healProxyVideoFillsInSlides(slides)
      if (upgrades.length && isStillOpen()) getState().applyMediaSrcUpgrades(upgrades)
    },
    async transcode() {
      if (globalThis.desktopAPI?.ffmpeg) await resumeRenditions(project.assetService, clipHashesOf(slides))
    },
  }
  await Promise.all(
    Object.entries(heals).map(([name, heal]) =>
      heal().catch((error: unknown) => console.warn(`[${name}] file-open heal failed`, error)),
    ),
  )
}
