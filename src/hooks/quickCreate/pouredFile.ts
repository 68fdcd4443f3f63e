import type { PourFields } from '../../content/pour/pourItems.ts'
import type { QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { DEFAULT_CANVAS_SIZE, getCanvasFormat } from '../../model/canvasFormats.ts'
import { withPresentationFormats } from '../../model/formatLists.ts'
import type { StoreVariant } from '../../model/records.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'
import type { MediaFields } from '../../services/content/pourMedia.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { resolveEditorThemeId } from '../editorStore/editorTheme.ts'
import { mirrorFileLists } from '../editorStore/fileLists.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { filesPlaced } from '../saving/fileTurns.ts'
import { resolveCurrentProjectPath } from '../themes/currentProject.ts'
import { pourRoleSlides } from '../themes/roleSlides.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { addToOpenFile, pourSubmission } from './submissionSlides.ts'

const { getState: get, setState: set } = useEditorStore
/** What is read from slide to slide goes into playlists; a single announcement is a design. */
const presentedRoles = ['scripture', 'call-and-response', 'question', 'poll', 'trivia']

/** A new file of the open project with the submission's slides, saved and shown. Answers its id. */
export async function addPouredFile(name: string, submission: QuickCreateSubmission): Promise<string> {
  const formatIds = submission.formatIds.toSorted((a, b) => Number(b === 'hd') - Number(a === 'hd'))
  const formats = formatIds.flatMap((id) => getCanvasFormat(id) ?? [])
  // First: a pour that fails leaves no empty file behind.
  const poured = await pourSubmission({ ...submission, formatIds })
  const entered = submission.request ? 'questions' : 'details'
  if (!poured.slides.length) throw new Error(`Nothing could be created from those ${entered}.`)
  const fileId = get().addFile(name, presentedRoles.includes(submission.role) ? 'presentation' : 'design', formats[0]!)
  const empty = slidesOfFile(get(), fileId).map(({ id }) => id)
  if (poured.presentationSettings) get().updatePresentationSettings(fileId, poured.presentationSettings)
  if (submission.themeId) get().setFileThemeId(fileId, submission.themeId)
  set(({ availableFormats }) => ({ availableFormats: withPresentationFormats(availableFormats, formats) }))
  mirrorFileLists(get)
  if ((await addToOpenFile(Promise.resolve(poured))).length) get().deleteSlides(empty)
  get().clearFileHistory(fileId)
  await filesPlaced()
  await get().flushAutoSaveNow()
  return fileId
}

/** Words and media that are on no slide yet. */
export interface PreviewItem extends Pick<MediaFields, 'mediaFields' | 'mediaFits'> {
  role: string
  text: string
  /** Poured as the reference. */
  secondary?: string
  fields?: PourFields
  addedFields?: readonly string[]
}
type Lender = Pick<Theme, 'id' | 'projectPath'>

/** By the pour that makes the slide itself, so that the two can't differ. Null when the theme has no template for it. */
export async function buildPouredPreview(
  theme: Lender,
  item: PreviewItem,
  { formatId = 'hd' } = {},
): Promise<StoreVariant | null> {
  const { text, secondary, fields: given = {}, addedFields, ...media } = item
  if (!theme.projectPath) return null
  const fields = {
    ...(!Object.values(given).includes(text) && { text }),
    ...(secondary && { reference: secondary }),
    ...given,
  }
  const target = { canvasSize: getCanvasFormat(formatId) ?? DEFAULT_CANVAS_SIZE, primaryFormatId: formatId }
  const { slides, templateSource } = await pourRoleSlides({ ...media, fields, theme, target }, addedFields)
  return templateSource === 'theme' ? Object.values(slides[0]!.variants)[0]! : null
}

export async function renderPouredPreview(
  theme: Lender,
  item: PreviewItem,
  options: { formatId?: string; timeoutMs?: number } = {},
): Promise<string | null> {
  const words = [item.text, item.secondary, ...Object.values(item.fields ?? {})].join('')
  if (!words.trim() && !Object.keys(item.mediaFields ?? {}).length) return null
  const variant = await buildPouredPreview(theme, item, options).catch(() => null)
  return variant && renderPreviewWithTimeout(variant, { ...options, sizePx: 480, lender: theme.projectPath })
}

/** What the person is working on. */
export function currentEditorContext() {
  const state = useEditorStore.getState()
  return {
    projectPath: resolveCurrentProjectPath(state),
    fileId: state.activeFileId,
    slideId: state.activeSlideId,
    formatId: state.activeFormatId || null,
    themeId: resolveEditorThemeId(state),
    brandId: state.activeBrandId,
    playlistId: state.activePlaylistId,
  }
}
