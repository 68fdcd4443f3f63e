import { errorText } from '../../services/app/errorText.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { ensureSafeImportProject } from '../../hooks/projectFolder/importTarget.ts'
import { addSlideFile, keepDraft, newStoreFile, refuseUnsaved } from '../../hooks/saving/fileActions.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { buildFileManifest } from '../../model/fileBuilders.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { buildSlidesFromManifest, describeDifferences, persistPsdImport } from './psdSlides.ts'
import { importPsdFile, psdBaseName, type OnProgress } from './readPsd.ts'
import { lossesShownMs, withImportProgress } from '../decks/importProgress.ts'
import { prepareImportProject } from '../decks/prepareImportProject.ts'

const { getState: get, setState: set } = useEditorStore
type Imported = ReturnType<typeof buildSlidesFromManifest> & { differences: string }

interface Target {
  assets: AssetService
  session: unknown
}
/** The open project, or the library. */
async function openTarget(name: string): Promise<Target> {
  await prepareImportProject(name)
  const project = (await ensureSafeImportProject(projectFolder())) && getCurrentProjectService()
  if (!project || getProjectFileService().isReadOnly()) throw new Error('No project is open that can be written to')
  return { assets: project.assetService, session: getProjectFileService().session }
}

/** The open one at once. Else a project is made when the first file was read: a damaged one leaves none behind. */
async function targetFor(name: string): Promise<() => Promise<Target>> {
  let target = getCurrentProjectService() ? await openTarget(name) : null
  return async () => (target ??= await openTarget(name))
}

async function importPsdAsDesignSlide(
  file: File,
  findTarget: () => Promise<Target>,
  onProgress: OnProgress,
): Promise<Imported> {
  onProgress(`Reading ${file.name}...`, 5)
  const manifest = await importPsdFile(file, { onProgress })
  const { assets } = await findTarget()
  onProgress('Saving assets...', 85)
  const imported = buildSlidesFromManifest(manifest, await persistPsdImport(manifest.pictures, assets, onProgress))
  const differences = describeDifferences(manifest)
  return { ...imported, differences: differences && `"${manifest.document.name}" — ${differences}.` }
}

/** Opens the new design and answers the name of its file. */
async function addDesignFile(name: string, imported: readonly Imported[], session: unknown): Promise<string> {
  // The pictures lie in the project in which the import began.
  if (getProjectFileService().session !== session) throw new Error('The project was closed meanwhile')
  const slides = imported.flatMap((one) => one.slides).map((slide, order) => ({ ...slide, order }))
  const formats = [...get().availableFormats, ...imported.flatMap((one) => one.formats)]
  const availableFormats = formats.filter(({ id }, at) => formats.findIndex((format) => format.id === id) === at)
  const defaultSize = Object.values(slides[0]!.variants)[0]!.canvasSize
  const file = { ...newStoreFile(name, 'design', defaultSize), filename: '', isDraft: true }
  const content = buildFileManifest({
    id: file.id,
    name,
    type: 'design',
    slides,
    languages: ['en'],
    formats: availableFormats.map(({ id }) => id),
    availableFormats,
    defaultSize,
    stripRuntime: false,
  })
  addSlideFile({ set, get }, file, content, 'design')
  await keepDraft({ set, get }, file.id, name)
  get().triggerAutoSave()
  refuseUnsaved({ set, get }, file.id)
  return storeFileFilename(get().files.find(({ id }) => id === file.id) ?? file)
}

/** As a new design of the project. Tells the person how it went. */
async function importOne(file: File, onProgress: OnProgress): Promise<void> {
  const psdName = psdBaseName(file.name)
  try {
    onProgress('Setting up project...', 2)
    const findTarget = await targetFor(psdName)
    const imported = await importPsdAsDesignSlide(file, findTarget, onProgress)
    onProgress('Saving project...', 97)
    await addDesignFile(psdName, [imported], (await findTarget()).session)
    if (imported.differences) toastService.warning(`Imported ${imported.differences}`, lossesShownMs)
    else toastService.success(`Imported "${psdName}" as slide`)
  } catch (error) {
    console.error('[HeskHome] PSD import failed:', error)
    toastService.error(`PSD import failed: ${errorText(error)}`)
  }
}

async function importPsdBatchIntoFile(
  files: readonly File[],
  findTarget: () => Promise<Target>,
  onProgress: OnProgress,
) {
  const imported: Imported[] = []
  const failedNames: string[] = []
  for (const [at, file] of files.entries()) {
    const report: OnProgress = (_step, percentage) =>
      onProgress(
        `Importing ${file.name} (${at + 1}/${files.length})`,
        10 + ((at + percentage / 100) / files.length) * 75,
      )
    try {
      imported.push(await importPsdAsDesignSlide(file, findTarget, report))
    } catch (error) {
      console.error(`[HeskHome] PSD import failed: ${file.name}`, error)
      failedNames.push(file.name)
    }
  }
  return { imported, failed: failedNames.join(', ') }
}

/** As the slides of one new design. A file that can't be read doesn't stop the others. */
async function importAll(files: readonly File[], logicalName: string, onProgress: OnProgress): Promise<void> {
  try {
    onProgress(`Starting import of ${files.length} PSDs...`, 2)
    const findTarget = await targetFor(logicalName)
    const { imported, failed } = await importPsdBatchIntoFile(files, findTarget, onProgress)
    if (!imported.length) throw new Error(`Could not read ${failed}`)
    onProgress('Saving project...', 88)
    const heskFilename = await addDesignFile(logicalName, imported, (await findTarget()).session)
    const outcome = failed
      ? `Imported ${imported.length} of ${files.length}. Failed: ${failed}`
      : `Imported ${files.length} PSDs into ${heskFilename}`
    const differences = imported.flatMap((one) => one.differences || [])
    if (failed || differences.length) toastService.warning([outcome, ...differences].join('. '), lossesShownMs)
    else toastService.success(outcome)
  } catch (error) {
    console.error('[HeskHome] PSD batch import failed:', error)
    toastService.error(`PSD batch import failed: ${errorText(error)}`)
  }
}

export const handleImportPSD = (file: File): Promise<void> => withImportProgress((report) => importOne(file, report))
export const handleImportPSDBatch = (files: readonly File[], name: string): Promise<void> =>
  withImportProgress((report) => importAll(files, name, report))
