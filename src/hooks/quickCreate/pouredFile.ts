import type { QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { getCanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import { withPresentationFormats } from '../../services/projectFolder/model/formatLists.ts'
import { mirrorFileLists } from '../editorStore/fileLists.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { filesPlaced } from '../saving/fileTurns.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { addToOpenFile, pourSubmission } from './submissionSlides.ts'

const { getState: get, setState: set } = useEditorStore
/** What is read from slide to slide goes into playlists; a single announcement is a design. */
const presentedRoles = ['scripture', 'call-and-response']

/** A new file of the open project with the submission's slides, saved and shown. Answers its id. */
export async function addPouredFile(name: string, submission: QuickCreateSubmission): Promise<string> {
  const formatIds = submission.formatIds.toSorted((a, b) => Number(b === 'hd') - Number(a === 'hd'))
  const formats = formatIds.flatMap((id) => getCanvasFormat(id) ?? [])
  // First: a pour that fails leaves no empty file behind.
  const poured = await pourSubmission({ ...submission, formatIds })
  if (!poured.slides.length) throw new Error('Nothing could be created from those details.')
  const fileId = get().addFile(name, presentedRoles.includes(submission.role) ? 'presentation' : 'design', formats[0]!)
  const empty = slidesOfFile(get(), fileId).map(({ id }) => id)
  if (submission.themeId) get().setFileThemeId(fileId, submission.themeId)
  set(({ availableFormats }) => ({ availableFormats: withPresentationFormats(availableFormats, formats) }))
  mirrorFileLists(get)
  if ((await addToOpenFile(Promise.resolve(poured))).length) get().deleteSlides(empty)
  get().clearFileHistory(fileId)
  await filesPlaced()
  await get().flushAutoSaveNow()
  return fileId
}
