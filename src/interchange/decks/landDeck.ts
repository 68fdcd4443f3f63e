import { errorText } from '../../services/app/errorText.ts'
import { ensureSafeImportProject } from '../../hooks/projectFolder/importTarget.ts'
import { keepDraft, refuseUnsaved } from '../../hooks/saving/fileActions.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import {
  mediaInMemory,
  resolveImportedSlideMedia,
} from '../../services/proPresenter/reading/resolveImportedSlideMedia.ts'
import { prepareImportProject } from './prepareImportProject.ts'
import { lossesShownMs, withImportProgress, type ReportProgress } from './importProgress.ts'
import { describeLosses, songOf, type SlideImportResult } from './slideImport.ts'

const { getState: get, setState: set } = useEditorStore

type DeckSource = 'PowerPoint' | 'ProPresenter' | 'Google Slides' | 'ChordPro'

/** Answers what could not be shown. */
async function landInProject(result: SlideImportResult, source: DeckSource, name: string, report: ReportProgress) {
  report('Setting up project…', 15)
  await prepareImportProject(name)
  const project = (await ensureSafeImportProject(projectFolder())) && getCurrentProjectService()
  if (!project) throw new Error('Project file service not ready — cannot persist slides')
  if (getProjectFileService().isReadOnly()) throw new Error('This project can only be read. Open another one first.')
  let unshown = 0
  const resolve = async (content: Blob, partName: string) => {
    // Only ProPresenter keeps the names that a person gave.
    const fileName = source === 'ProPresenter' ? partName : `${name} ${partName}`
    const file = new File([content], fileName, { type: content.type || getMimeTypeFromFilename(partName) })
    const media = await importDroppedMediaFile(file, project.assetService)
    if (!media) unshown++
    return media && { url: media.src, assetHash: media.assetHash }
  }
  const { updatedSlides, unresolvedRefs } = await resolveImportedSlideMedia({
    ...(source === 'ProPresenter' && mediaInMemory),
    slides: result.slides,
    assets: result.assets,
    resolve,
    onProgress: (_step, share) => report('Saving assets…', 25 + 50 * share),
  })
  if (unresolvedRefs.length) console.warn(`[${source} import] unresolved media references:`, unresolvedRefs)
  report('Building deck…', 80)
  get().loadImportedPresentation(updatedSlides, source, { fileName: name, song: songOf(result.context) })
  report('Saving project…', 92)
  const fileId = get().activeFileId!
  await keepDraft({ get, set }, fileId, name)
  get().setEditorMode('design')
  refuseUnsaved({ get, set }, fileId)
  const missing = unresolvedRefs.length
  return [
    ...(unshown ? [`${counted(unshown, 'picture')} of a kind that can't be shown`] : []),
    ...(missing ? [`${counted(missing, 'media reference')} could not be found and will show as missing`] : []),
  ]
}

/** As a new presentation of the open project, or of the library. One message tells how it went, and what differs. */
export const landDeck = (
  source: DeckSource,
  name: string,
  read: (report: ReportProgress) => SlideImportResult | Promise<SlideImportResult>,
): Promise<void> =>
  withImportProgress(async (report) => {
    try {
      const result = await read(report)
      const { slides, warnings, losses } = result
      if (!slides.length)
        return toastService.error(
          `${source} ${source === 'Google Slides' ? 'presentation' : 'file'} contained no slides`,
        )
      const ofMedia = await landInProject(result, source, name.trim() || 'Imported Presentation', report)
      if (warnings?.length) console.warn(`[${source} import]`, warnings)
      const outcome = `Imported ${source} presentation (${counted(slides.length, 'slide')})`
      const differences = [...describeLosses(losses), ...ofMedia]
      if (!differences.length) return toastService.success(outcome)
      toastService.warning(`${outcome}. Check before presenting: ${differences.join('; ')}.`, lossesShownMs)
    } catch (error) {
      const reason = errorText(error).replace('NOT_CONNECTED', 'Not connected to Google Drive')
      toastService.error(`${source} import failed: ${reason}`)
    }
  })
