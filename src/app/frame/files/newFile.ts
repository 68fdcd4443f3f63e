import {
  applyNewFileTheme,
  executeFileCreation,
  libraryPathOrEmpty,
} from '../../../hooks/projectFolder/createHeskFile.ts'
import { creationDeps } from '../../../hooks/projectFolder/useCreateHeskFile.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Size } from '../../../layers/mask.ts'
import { getLibraryPath } from '../../../services/app/config.ts'
import {
  CANVAS_FORMAT_PRESETS,
  DEFAULT_CANVAS_SIZE,
  type CanvasFormat,
} from '../../../services/projectFolder/model/canvasFormats.ts'
import type { FileKind } from '../../../services/projectFolder/model/records.ts'
import { projectFolder } from '../../projectFolder.ts'

export type NewFileKind = Extract<FileKind, 'presentation' | 'design' | 'document' | 'print' | 'video'>

/** The sizes that a kind is made in; a document has none. */
export function sizesFor(kind: NewFileKind): CanvasFormat[] {
  if (kind === 'document') return []
  return CANVAS_FORMAT_PRESETS.filter(({ intent }) => (intent === 'print') === (kind === 'print'))
}

/** Into the open project; without one, into the library or a project of its own. */
export async function createFile(name: string, fileType: FileKind, size: Size): Promise<string | undefined> {
  const libraryPath = libraryPathOrEmpty(await getLibraryPath())
  const folder = projectFolder()
  const { project } = folder
  const { fileId } = await executeFileCreation(
    name,
    libraryPath,
    { fileType, size },
    creationDeps(folder, libraryPath),
    project ? { target: { kind: 'project', projectId: project.id } } : {},
  )
  await applyNewFileTheme(null, 'newFile')
  return fileId
}

/** A design laid out as a page of the website. */
export async function createPage(): Promise<void> {
  const fileId = await createFile('Page', 'design', DEFAULT_CANVAS_SIZE)
  const page = { route: '/', sections: [], assembledHeight: undefined, assembledKey: undefined }
  if (fileId) useEditorStore.getState().setFilePageBag(fileId, page)
}
