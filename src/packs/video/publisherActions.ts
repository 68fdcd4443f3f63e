import { openProjectFile } from '../../projects/files/openProjectFile.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { loadCatalog } from '../../hooks/packs/catalog.ts'
import { runAsTask } from '../../hooks/runAsTask.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { SubmissionWork } from '../../services/packs/submission/submitPack.ts'
import {
  encodeVideoPack,
  readPackClipManifest,
  resultFromExistingOutputs,
  type VideoPackPlan,
} from '../../services/packs/video/encodeVideoPack.ts'
import { createVideoEntry, withoutExtension, type VideoEntry } from '../../services/packs/video/videoPackLayout.ts'
import { clipsFromPackManifest } from '../../services/packs/video/videoPackRecords.ts'
import { resolveAssetRelPath } from '../../services/projectFolder/assets/assetRecords.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { readProjectManifest } from '../../services/projectFolder/project/libraryFolderService.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { coverPath, readCover, writeCover } from './packCover.ts'
import { usePublisher, type PublisherState, type PublisherStep } from './publisherState.ts'
import { publishVideoPack } from './publishVideoPack.ts'

const { getState, setState } = usePublisher
export const currentPlan = (): VideoPackPlan => {
  const { packName, videos, outputDir } = getState()
  return { packName: packName.trim(), videos, outputDir: outputDir! }
}
export const goToStep = (step: PublisherStep): void => setState({ step, error: null })
/** What was processed is of the pack as it was. */
export const changePack = (part: Partial<PublisherState>): void => setState({ ...part, processResult: null })
/** Work that runs stays, to come back to. */
export const closePublisher = (): void =>
  getState().work ? setState({ isOpen: false }) : setState(usePublisher.getInitialState())

/** One at a time. A failure is shown on the step, which stays usable. */
export async function runStep(text: string, work: () => Promise<Partial<PublisherState> | null | void>): Promise<void> {
  if (getState().work) return
  setState({ work: { text }, error: null })
  try {
    setState({ ...(await work()), work: null })
  } catch (error) {
    setState({ error: errorText(error), work: null })
  }
}

async function runLongStep(
  text: string,
  label: string,
  work: (task: Required<SubmissionWork>) => Promise<Partial<PublisherState>>,
) {
  const taskId = `upload-video-pack-${Date.now()}`
  await runStep(text, () =>
    runAsTask({ id: taskId, kind: 'upload', label, progress: 0 }, ({ signal, onProgress: report }) => {
      const onProgress = (now: string, percent: number) => {
        report(now, percent)
        setState({ work: { text: now, percent, taskId } })
      }
      return work({ signal, onProgress })
    }),
  )
  const { isOpen, error } = getState()
  const show = { label: 'Show', onClick: () => setState({ isOpen: true }) }
  if (!isOpen)
    (error ? toastService.errorWithAction : toastService.successWithAction)(error ?? `${label} has ended.`, show)
}

async function withProbed(
  videos: readonly VideoEntry[],
  sources: readonly { path: string; name?: string }[],
): Promise<VideoEntry[]> {
  const all = [...videos]
  for (const { path, name } of sources) {
    const entry = createVideoEntry(path, await globalThis.desktopAPI!.ffmpeg.probe(path), all)
    all.push(name ? { ...entry, filename: name } : entry)
  }
  return all
}

async function videosOfProject(folder: string): Promise<VideoEntry[]> {
  const assets = getAssetService(new DesktopStorageBackend(folder))
  const renditions = (await assets.listVideoRenditions()).map(({ hash }) => hash)
  const own = (await assets.getAllAssets()).filter(
    ({ mimeType, hash }) => mimeType.startsWith('video/') && !renditions.includes(hash),
  )
  return withProbed(
    [],
    own.map((asset) => ({ path: `${folder}/${resolveAssetRelPath(asset)}`, name: asset.originalName })),
  )
}

/** With the clips of its last run, else with the videos that its project holds. */
export async function openPack(outputDir: string): Promise<Partial<PublisherState>> {
  const [former, manifest] = await Promise.all([readPackClipManifest(outputDir), readProjectManifest(outputDir)])
  const videos = former ? clipsFromPackManifest(former) : await videosOfProject(outputDir).catch(() => [])
  return { outputDir, videos, packName: former?.packName ?? manifest?.name ?? '' }
}

export const chooseVideos = (): Promise<void> =>
  runStep('Importing...', async () => {
    const filters = [{ name: 'Video Files', extensions: ['mp4', 'mov', 'mkv', 'webm', 'avi', 'm4v', 'flv'] }]
    const { filePaths } = await globalThis.desktopAPI!.showOpenDialog({
      title: 'Choose Video Files',
      properties: ['openFile', 'multiSelections'],
      filters,
    })
    if (!filePaths.length) return null
    const { videos: former, packName } = getState()
    const videos = await withProbed(
      former,
      filePaths.map((path) => ({ path })),
    )
    const ofFirst = withoutExtension(videos[former.length]!.filename).replace(/[_-]+/g, ' ').trim()
    return { videos, packName: packName || ofFirst, processResult: null }
  })

export const processVideos = (text: string): Promise<void> =>
  runLongStep(text, `Processing "${getState().packName}"`, async (task) => ({
    processResult: await encodeVideoPack({ ...currentPlan(), encodingSettings: getState().encodingSettings, ...task }),
  }))

export const skipToCover = (): Promise<void> =>
  runStep('Reading existing outputs…', async () => ({
    processResult: await resultFromExistingOutputs(currentPlan()),
    step: 'Cover',
  }))

export const publish = (): Promise<void> =>
  runLongStep('Preparing files...', `Publishing "${getState().packName}"`, async (task) => {
    const { processResult, description, highResPoster } = getState()
    await publishVideoPack(
      { processResult: processResult!, packName: currentPlan().packName, description, highResPoster },
      task,
    )
    void loadCatalog({ force: true })
    return { isPublished: true }
  })

/** The cover is a design like any other: the editor saves it itself. */
export const editCover = (): Promise<void> =>
  runStep('Opening the cover…', async () => {
    const { outputDir } = currentPlan()
    const coverBeforeEditing = await readCover(outputDir)
    if (!(await openProjectFile(outputDir, `${outputDir}/${coverPath}`))) throw new Error("The cover can't be opened.")
    useEditorStore.getState().setEditorMode('design')
    return { coverBeforeEditing }
  })

export async function endCoverEditing({ keepsEdits }: { keepsEdits: boolean }): Promise<void> {
  await runStep('Saving...', async () => {
    await useEditorStore.getState().flushAutoSaveNow()
    await projectFolder().flushSync()
    if (!keepsEdits) await writeCover(currentPlan().outputDir, getState().coverBeforeEditing!)
  })
  setState({ coverBeforeEditing: null, isOpen: true })
}
