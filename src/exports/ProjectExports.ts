import type { ProjectManager } from '../hooks/projectFolder/folderPorts.ts'
import { slidesOfFile } from '../hooks/saving/fileContent.ts'
import { resolveSlideMedia } from '../hooks/saving/openFile.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { slideBearingKinds } from '../model/fileBuilders.ts'
import type { HeskFile, StoreFile, StoreSlide } from '../model/records.ts'
import { loadFileSlides } from '../model/slideConversion.ts'
import { listSlideBearingFiles } from '../services/projectFolder/previews/exportCacheReaper.ts'
import { recordsOfStoreSlide } from '../services/projectFolder/previews/slideRecords.ts'
import { SlideService } from '../services/projectFolder/previews/SlideService.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import type { ProjectService } from '../services/projectFolder/project/ProjectService.ts'
import { storeFileFilename } from '../services/projectFolder/fileNames.ts'
import { ExportManager, type ExportResult, type OnExportProgress } from './ExportManager.ts'
import { createRenderFunction } from './exportRender.ts'
import { parseVariantKey } from '../model/variantKeys.ts'
import { counted } from '../services/app/amountTexts.ts'
import { holdBusy } from '../services/app/busyGate.ts'

const { getState } = useEditorStore

/** From the editor where the file was opened, else from disk. */
export async function readSlides(file: StoreFile): Promise<StoreSlide[]> {
  const open = slidesOfFile(getState(), file.id)
  if (open.length) return open
  const service = getProjectFileService()
  const stored = await service.readFile<HeskFile>(storeFileFilename(file))
  if (!stored) throw new Error(`"${file.name}" can't be read right now`)
  return resolveSlideMedia(loadFileSlides(stored, file.id).slides, service)
}

/** The exports of the open project. Slides are counted within their file, as their pictures' names are. */
export class ProjectExports implements ProjectManager {
  readonly manager: ExportManager
  private readonly project: ProjectService
  /** The project forgets its own whenever its settings are saved, also in the middle of an export. */
  private readonly slides: SlideService
  /** The background of each list of layers as it was last saved. */
  private readonly followed = new WeakMap<object, unknown>()

  constructor(projectPath: string, project: ProjectService) {
    const readOnly = getProjectFileService().isReadOnly()
    this.project = project
    this.slides = new SlideService(projectPath, project.getStorage())
    this.manager = new ExportManager(projectPath, project.getStorage(), project, {
      readOnly,
      slides: this.slides,
      openFileOf: this.openFileOf,
    })
    this.manager.setRenderFunction(createRenderFunction())
  }
  subscribe: NonNullable<ProjectManager['subscribe']> = (listener) => this.manager.addStatusListener(listener)
  destroy = (): void => this.manager.destroy()

  /** Makes the file's slides those that the manager exports. */
  async openFile(file: StoreFile): Promise<void> {
    const slides = (await readSlides(file)).toSorted((a, b) => a.order - b.order)
    await this.slides.saveAllSlidesBulk(slides.map((slide, position) => recordsOfStoreSlide(slide, position).record))
    this.manager.filename = storeFileFilename(file)
  }

  /** Keeps the pictures that were exported true to the file. Nobody waits for those that never were. */
  followSavedFile = async (fileId: string): Promise<void> => {
    const file = getState().files.find(({ id }) => id === fileId)
    if (!file || !(await this.project.getScopedBackend().fileExists('export-cache.json'))) return
    await this.manager.inTurn(() => this.scheduleChanged(file))
  }
  private async scheduleChanged(file: StoreFile): Promise<void> {
    await this.openFile(file)
    for (const slide of slidesOfFile(getState(), file.id))
      for (const [key, { layers, backgroundColor }] of Object.entries(slide.variants)) {
        const isSame = this.followed.has(layers) && this.followed.get(layers) === backgroundColor
        this.followed.set(layers, backgroundColor)
        if (isSame || parseVariantKey(key)?.snapshotId !== 'main' || !(await this.manager.isExported(slide.id, key)))
          continue
        const variant = await this.slides.getVariant(slide.id, key)
        if (variant) this.manager.scheduleExport(slide.id, key, variant)
      }
  }

  generateAll = (onProgress?: OnExportProgress): Promise<ExportResult[]> =>
    this.generateEachFile(onProgress).finally(holdBusy('export'))
  private async generateEachFile(onProgress?: OnExportProgress): Promise<ExportResult[]> {
    getState().saveCurrentLayersToVariant()
    const listings = await listSlideBearingFiles(this.project.getScopedBackend())
    const total = listings?.reduce((sum, { slides }) => sum + slides.length, 0) ?? 0
    const results: ExportResult[] = []
    let before = 0
    for (const file of getState().files.filter(({ fileType }) => slideBearingKinds.has(fileType))) {
      // Its files can only be read while it is open.
      if (this.manager.isDestroyed) break
      try {
        await this.openFile(file)
      } catch (error) {
        if (this.manager.isDestroyed) break
        console.error('[ExportManager] failed to read file entry', file.name, error)
        results.push({ slideId: '', formatKey: '', variant: 'title', success: false, error: String(error) })
        continue
      }
      let count = 0
      const report: OnExportProgress = (done, ofFile) => {
        count = ofFile
        onProgress?.(before + done, Math.max(total, before + ofFile))
      }
      results.push(...(await this.manager.generateAll({ onProgress: report })))
      before += count
    }
    const made = results.filter(({ success }) => success).length
    if (this.manager.isDestroyed)
      throw new Error(`the project was closed after ${counted(made, 'export')}. Open it again for the others.`)
    return results
  }

  private readonly openFileOf = async (slideId: string): Promise<void> => {
    const { files, slides } = getState()
    const file = files.find(({ id }) => id === slides.find((slide) => slide.id === slideId)?.fileId)
    if (file) await this.openFile(file)
  }
  checkExportsReady = async (slideId: string) => {
    getState().saveCurrentLayersToVariant()
    await this.openFileOf(slideId)
    return this.manager.checkExportsReady(slideId)
  }
  generateForVariant = async (slideId: string, variantKey: string): Promise<ExportResult[]> => {
    getState().saveCurrentLayersToVariant()
    await this.openFileOf(slideId)
    const variant = await this.slides.getVariant(slideId, variantKey)
    return variant ? this.manager.generateForVariant(slideId, variantKey, variant) : []
  }
}
