import { ensureSafeImportProject } from '../../hooks/projectFolder/importTarget.ts'
import { withImportProgress } from '../../interchange/decks/index.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { makeSlideShow, type SlideShow } from './slideShow.ts'

interface Outcome {
  /** New in the project. */
  added: PlaceableMedia[]
  /** Named as they were dropped. */
  present: string[]
  failed: string[]
}
function tell(noun: 'image' | 'video', { added, present, failed }: Outcome): void {
  const sentences = [
    added.length &&
      (noun === 'image'
        ? `Added ${counted(added.length, noun)} to project assets`
        : `Imported ${counted(added.length, noun)}`),
    present.length && `${present.join(', ')} already in project`,
    failed.length && `${added.length ? '' : `No ${noun}s were imported. `}Failed to import ${failed.join(', ')}`,
  ]
  const say = failed.length ? toastService.error : added.length ? toastService.success : toastService.info
  say(sentences.filter(Boolean).join('. '))
}

/** Into the media of the open project, or of the library. Slides are made only of pictures that are to be a show. */
const importMedia = (files: readonly File[], noun: 'image' | 'video', show?: SlideShow): Promise<void> =>
  withImportProgress(async (report) => {
    await projectStarted()
    const project = (await ensureSafeImportProject(projectFolder())) && getCurrentProjectService()
    if (!project) return toastService.error(`Open a project first to import ${noun}s`)
    if (getProjectFileService().isReadOnly())
      return toastService.error(`This project can only be read. Open another one to import ${noun}s.`)
    const known = new Set((await project.assetService.getAllAssets()).map(({ hash }) => hash))
    const outcome: Outcome = { added: [], present: [], failed: [] }
    const taken: PlaceableMedia[] = []
    for (const [at, file] of files.entries()) {
      report(`Importing ${file.name}…`, (100 * at) / files.length)
      const media = await importDroppedMediaFile(file, project.assetService)
      if (media?.assetHash) taken.push(media)
      if (!media?.assetHash) outcome.failed.push(file.name)
      else if (known.has(media.assetHash)) outcome.present.push(file.name)
      else outcome.added.push(media)
    }
    if (show && taken.length) await makeSlideShow(taken, show)
    tell(noun, outcome)
  })

export const handleImportImages = (files: readonly File[], show?: SlideShow): Promise<void> =>
  importMedia(files, 'image', show)
export const handleImportVideos = (files: readonly File[]): Promise<void> => importMedia(files, 'video')
