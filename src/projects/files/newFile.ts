import { applyNewFileTheme, executeFileCreation } from '../../hooks/projectFolder/createHeskFile.ts'
import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import { CANVAS_FORMAT_PRESETS, DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../model/canvasFormats.ts'
import type { FileKind } from '../../model/records.ts'
import { projectFolder } from '../projectFolder.ts'
import { projectStarted } from '../projectStart.ts'
import { creationPlace } from './workspaceProjects.ts'

export type NewFileKind = Extract<FileKind, 'presentation' | 'design' | 'document' | 'print' | 'video'>

/** The sizes that a kind is made in; a document has none. */
export function sizesFor(kind: NewFileKind): CanvasFormat[] {
  if (kind === 'document') return []
  return CANVAS_FORMAT_PRESETS.filter(({ intent }) => (intent === 'print') === (kind === 'print'))
}

/** Into the open project; without one, into the library or a project of its own. */
export async function createFile(name: string, fileType: FileKind, size: Size): Promise<string | undefined> {
  // Asked for in the first second, it would land beside the project that is just being opened.
  await projectStarted()
  const { waitForThemes } = await import('../../hooks/themes/followThemes.ts')
  await waitForThemes()
  const { root, deps } = await creationPlace()
  const { project } = projectFolder()
  const options = project ? { target: { kind: 'project' as const, projectId: project.id } } : {}
  const { fileId } = await executeFileCreation(name, root, { fileType, size }, deps, options)
  await applyNewFileTheme(null, 'newFile')
  return fileId
}

/** A presentation, as only that keeps a timeline. It begins without slides: every clip brings its own. */
export async function createVideo(name: string, size: Size): Promise<string | undefined> {
  const fileId = await createFile(name, 'presentation', size)
  if (!fileId) return undefined
  const { getState } = useEditorStore
  getState().setEditorMode('timeline')
  getState().deleteSlides(slidesOfFile(getState(), fileId).map(({ id }) => id))
  getState().clearFileHistory(fileId)
  return fileId
}

/** What somebody chose to make. Without the timeline, a video is designed like any other file. */
export const createChosenFile = (name: string, kind: NewFileKind, size: Size): Promise<string | undefined> =>
  kind === 'video' && useEditorStore.getState().timelineEditModeEnabled
    ? createVideo(name, size)
    : createFile(name, kind, size)

/** A design laid out as a page of the website. */
export async function handleNewPage(): Promise<void> {
  const fileId = await createFile('Page', 'design', DEFAULT_CANVAS_SIZE)
  const page = { route: '/', sections: [], assembledHeight: undefined, assembledKey: undefined }
  if (fileId) useEditorStore.getState().setFilePageBag(fileId, page)
}
