import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { fillsOfLayer } from '../../layers/fillLists.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import type { StoreSlide } from '../../model/records.ts'
import { projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { subscribeRenditionProgress } from '../../services/transcode/renditionProgress.ts'
import { onScreenRenditionWanted } from '../../services/transcode/screenRendition.ts'
import { startVideoRenditions } from '../../services/transcode/startVideoRenditions.ts'
import { startVideoInputWatcher } from '../liveInputs/videoInputWatcher.ts'
import { savingPorts } from '../saving/savingPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState } = useEditorStore

async function refreshPosters(): Promise<void> {
  void Promise.resolve(savingPorts.media.refreshLivePosters()).catch((error: unknown) => {
    console.warn('[posterBaker] save-time poster refresh failed', error)
  })
  const fills = getState().layers.flatMap(fillsOfLayer)
  const isWanted = fills.some(({ video }) => video?.source?.kind === 'generative')
  if (!isWanted || getProjectFileService().isReadOnly()) return
  try {
    await (await import('./posterClipOnSave.ts')).refreshGenerativePostersOnSave()
  } catch (error) {
    console.warn('[generative] save-time poster refresh failed', error)
  }
}

async function keepPreviewsUp(): Promise<void> {
  // They are made in idle time, which only a window has.
  if (!('requestIdleCallback' in globalThis)) return
  const { enqueueActiveFilePreviews, scheduleLivePreviewSweep } = await import('./previewUpkeep.ts')
  enqueueActiveFilePreviews(getState())
  scheduleLivePreviewSweep()
}
async function healOpenedSlides(slides: StoreSlide[]): Promise<void> {
  await keepPreviewsUp()
  await (await import('./healOpenedSlides.ts')).healOpenedSlides(slides)
}
useEditorStore.subscribe(({ activeFormatId, activeFileId }, before) => {
  if (activeFileId && activeFormatId !== before.activeFormatId) void keepPreviewsUp()
})

Object.assign(savingPorts.media, {
  refreshPosters,
  healOpenedSlides,
} satisfies Partial<typeof savingPorts.media>)
startVideoInputWatcher()

// Until it is ready such a clip may show nothing, and whoever dropped it must know why.
subscribeRenditionProgress(({ assetHash, name, percent, isRemux }, end) => {
  if (isRemux) return
  const tasks = getState()
  const [id, progress] = [`rendition-${assetHash}`, percent / 100]
  if (end?.problem) {
    tasks.failTask(id, end.problem)
    toastService.warning(`"${name}" could not be prepared for screens and may not play. ${end.problem}`)
  } else if (end) tasks.completeTask(id)
  else if (tasks.activeTasks[id]?.status === 'running') tasks.updateTask(id, { progress })
  else tasks.registerTask({ id, kind: 'sync', label: name, detail: 'Preparing for screens…', progress })
})

if (hasHost() && !readPageSettings(globalThis.location?.search).isSecondEditor)
  onScreenRenditionWanted(({ projectPath, assetHash }) => {
    const assets = getAssetServiceForProjectPath(projectPath)
    if (assets && !projectPorts.sharedProjectForPath(projectPath)?.readOnly)
      void startVideoRenditions(assets, assetHash, { transcode: true })
  })
