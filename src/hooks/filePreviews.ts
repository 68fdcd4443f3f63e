import { generateProjectThumbnail } from '../previews/projectThumbnail.ts'
import { whenIdle } from '../previews/whenIdle.ts'
import { storeFileFilename } from '../services/projectFolder/fileNames.ts'
import { isFormatAvailable } from '../model/formatLists.ts'
import type { StoreSlide } from '../model/records.ts'
import { parseVariantKey, type VariantKey } from '../model/variantKeys.ts'
import { scheduleExportCacheSweep } from '../services/projectFolder/previews/exportCacheReaper.ts'
import { fileThumbnailName, splitFilePath } from '../services/projectFolder/project/projectLayout.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { isThumbnailCurrent } from './editorStore/documentSlice.ts'
import { pictureOf } from './projectFolder/generateAllThumbnails.ts'
import { savingPorts, type PreviewOptions } from './saving/savingPorts.ts'
import { useEditorStore } from './useEditorStore.ts'

const { getState } = useEditorStore
const slideNow = (slideId: string) => getState().slides.find(({ id }) => id === slideId)

/** Answers the picture when one was made. */
async function regenerateVariantThumbnail(slideId: string, key: VariantKey): Promise<string | null> {
  const slide = slideNow(slideId)
  const variant = slide?.variants[key]
  if (!slide || !variant?.layers.length || isThumbnailCurrent(variant)) return null
  const picture = await pictureOf(slide, key)
  // Edited meanwhile: the picture would pass for a current one.
  if (!picture || slideNow(slideId)?.variants[key]?.layers !== variant.layers) return null
  getState().setVariantThumbnail(slideId, key, picture)
  return picture
}

/** The picture by which lists of projects and files show this file: a new one, or any where there is none yet. */
async function writeFileThumbnail(fileId: string, made: string | null, slides: readonly StoreSlide[]): Promise<void> {
  const file = getState().files.find(({ id }) => id === fileId)
  if (!file) return
  const service = getProjectFileService()
  const { stem, folder } = splitFilePath(storeFileFilename(file))
  const path = `files/${fileThumbnailName(stem, folder)}`
  const drawn = () =>
    slides.flatMap(({ id }) => Object.values(slideNow(id)?.variants ?? {})).find((one) => one.thumbnail)
  const picture = made ?? ((await service.readThumbnail(path)) ? null : drawn()?.thumbnail)
  if (!picture) return
  await service.writeThumbnail(path, new Uint8Array(await (await fetch(picture)).arrayBuffer()))
  await generateProjectThumbnail()
}

let isRunning = false
/** Pictures that a saved file lacks, drawn while nobody needs the window. One run at a time. */
export async function generatePreviewsForFile(slides: readonly StoreSlide[], options: PreviewOptions): Promise<void> {
  const { projectPath } = getProjectFileService()
  if (isRunning || projectPath === null) return
  isRunning = true
  try {
    const inOrder = slides.toSorted((a, b) => a.order - b.order)
    let cover: string | null = null
    for (const { id, variants } of inOrder) {
      for (const key of Object.keys(variants)) {
        const place = parseVariantKey(key)
        if (place?.snapshotId !== 'main' || !isFormatAvailable(place.formatId, options.availableFormats)) continue
        if (getProjectFileService().projectPath !== projectPath) return
        const picture = await regenerateVariantThumbnail(id, key).catch(() => null)
        if (picture) await whenIdle()
        cover ??= picture
      }
    }
    await writeFileThumbnail(options.fileId, cover, inOrder)
  } finally {
    isRunning = false
  }
}

Object.assign(savingPorts.media, {
  generatePreviews: generatePreviewsForFile,
  sweepExportCaches: scheduleExportCacheSweep,
} satisfies Partial<typeof savingPorts.media>)
