import { messageOf, projectFolder, projectStarted } from '../../app/index.ts'
import { ensureSafeImportProject } from '../../hooks/projectFolder/importTarget.ts'
import { keepDraft } from '../../hooks/saving/fileActions.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { resolveImportedSlideMedia } from '../../services/proPresenter/reading/resolveImportedSlideMedia.ts'
import type { SlideImportResult } from './parsePptx.ts'

const { getState: get, setState: set } = useEditorStore

/** Answers how many pictures are of a kind that nothing here can show. */
async function landInProject({ slides, assets }: SlideImportResult, name: string): Promise<number> {
  await projectStarted()
  const project = (await ensureSafeImportProject(projectFolder())) && getCurrentProjectService()
  if (!project || getProjectFileService().isReadOnly())
    throw new Error('Project file service not ready — cannot persist slides')
  const resolve = async (content: Blob, partName: string) => {
    const file = new File([content], `${name} ${partName}`, { type: content.type })
    const media = await importDroppedMediaFile(file, project.assetService)
    return media && { url: media.src, assetHash: media.assetHash }
  }
  const { updatedSlides, assetsResolved } = await resolveImportedSlideMedia({ slides, assets, resolve })
  get().loadImportedPresentation(updatedSlides, 'powerpoint', { fileName: name })
  await keepDraft({ get, set }, get().activeFileId!, name)
  return assets.size - assetsResolved
}

/** As a new presentation of the open project, or of the library. Tells the person how it went. */
export async function handleImportPowerPoint(result: SlideImportResult, fileName: string): Promise<void> {
  const { slides, warnings = [] } = result
  try {
    const unshown = await landInProject(result, fileName.replace(/\.pptx$/i, '').trim() || 'Imported Presentation')
    toastService.success(`Imported PowerPoint presentation (${counted(slides.length, 'slide')})`)
    if (warnings.length) console.warn('[PPTX import]', warnings)
    const missing = warnings.length + unshown
    if (missing)
      toastService.warning(`${counted(missing, 'element')} could not be imported. Check the slides before presenting.`)
  } catch (error) {
    toastService.error(`PowerPoint import failed: ${messageOf(error)}`)
  }
}
