import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import LocalLibraryOutlined from '@mui/icons-material/LocalLibraryOutlined'
import { getRecentFileStamps, readRecentFileStamps } from '../../hooks/saving/recentFiles.ts'
import { pathBelow } from '../../services/projectFolder/library/folderPaths.ts'
import type {
  LibraryFileEntry,
  LibraryProjectEntry,
  PlaceFields,
} from '../../services/projectFolder/library/libraryEntries.ts'
import { ensureLibraryReady, isLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { fileThumbnailName, splitFilePath } from '../../services/projectFolder/project/projectLayout.ts'
import type {
  NamedPresentation,
  PaletteAction,
  PaletteContext,
  PaletteProvider,
  PaletteResult,
} from '../../ui/palette/types.ts'
import { playlistActionLook } from './sharedActions.ts'

const providerId = 'library'
const recentFiles = 8

const placeOf = ({ origin, sharedLabel, available }: PlaceFields) => ({
  origin,
  ...(sharedLabel && { sharedLabel }),
  ...(available === false && { available }),
})

/** The picture that saving the file left for lists. */
export function libraryFileThumbnailUrl(file: LibraryFileEntry): string | undefined {
  const folder = getLibraryService().getProjectByOrigin(file.origin, file.projectId)?.folderPath
  const below = folder && pathBelow(`${folder}/files`, file.filePath)
  if (!below) return undefined
  const { stem, folder: subfolder } = splitFilePath(file.filePath.slice(-below.length))
  const url = globalThis.desktopAPI?.asset?.toProtocolUrl?.(
    `${folder}/previews/files/${fileThumbnailName(stem, subfolder)}`,
  )
  // The same file holds another picture after the next save.
  return url ? `${url}?v=${file.modifiedAt}` : undefined
}

const describe = ({ type, song, isSong }: LibraryFileEntry): Pick<PaletteResult, 'kind' | 'subtitle'> => {
  if (song) return { kind: 'song', subtitle: `Song · key ${song.key}` }
  if (isSong) return { kind: 'song', subtitle: 'Song' }
  return type === 'document'
    ? { kind: 'document', subtitle: 'Document' }
    : { kind: 'presentation', subtitle: 'Presentation' }
}

export function addToPlaylist(presentation: NamedPresentation, context: PaletteContext): PaletteAction[] {
  const { addToCurrentPlaylist: add } = context
  return add ? [{ ...playlistActionLook(context), run: () => add(presentation) }] : []
}

function fileResult(file: LibraryFileEntry): PaletteResult {
  const { id, projectId, name, origin } = file
  const { kind, subtitle } = describe(file)
  const isDocument = kind === 'document'
  const thumbnailUrl = isDocument ? undefined : libraryFileThumbnailUrl(file)
  const presentation = { ref: { source: 'hesk', projectId, fileId: id }, name }
  const open = (context: PaletteContext) => context.openInEditor(file)
  return {
    id: `file:${origin}:${id}`,
    providerId,
    title: name,
    subtitle: subtitle!,
    kind,
    ...placeOf(file),
    ...(thumbnailUrl && { thumbnailUrl }),
    ...(!isDocument && { presentation }),
    actions: (context) =>
      isDocument
        ? [{ id: 'open-document', label: 'Open document', Icon: ArticleOutlined, run: open }]
        : [
            ...addToPlaylist(presentation, context),
            { id: 'open-in-editor', label: 'Open in editor', Icon: BrushOutlined, run: open },
          ],
  }
}
const projectResult = (project: LibraryProjectEntry): PaletteResult => ({
  id: `project:${project.origin}:${project.id}`,
  providerId,
  title: project.name,
  subtitle: 'Project',
  kind: 'project',
  ...placeOf(project),
  actions: () => [
    {
      id: 'open-project',
      label: 'Open project',
      Icon: FolderOpenOutlined,
      run: (context) => context.openProject(project),
    },
  ],
})

function listFiles(): LibraryFileEntry[] {
  const library = getLibraryService()
  const all = [...library.listPresentations(), ...library.listSongs(), ...library.listDocuments()]
  // A song is a presentation too: the later record takes the place of the first.
  const byId = new Map(all.map((file) => [`${file.origin}:${file.id}`, file]))
  return [...byId.values()].filter(({ isTemplate }) => !isTemplate)
}

function newestFirst(files: readonly LibraryFileEntry[]): LibraryFileEntry[] {
  const opened = getRecentFileStamps()
  const lastUse = ({ id, modifiedAt }: LibraryFileEntry) => Math.max(modifiedAt, opened[id] ?? 0)
  return files.toSorted((a, b) => lastUse(b) - lastUse(a))
}

/** Everything that can be opened, from the index in memory. */
export const libraryProvider: PaletteProvider = {
  id: providerId,
  label: 'Library',
  Icon: LocalLibraryOutlined,
  keywords: ['library', 'presentation', 'song', 'document', 'project', 'sermon', 'notes'],
  isReady: isLibraryReady,
  ensureReady: () => Promise.all([ensureLibraryReady(), readRecentFileStamps()]),
  searchNow: (query) => {
    const files = query.trim() ? listFiles() : newestFirst(listFiles()).slice(0, recentFiles)
    return [...files.map(fileResult), ...getLibraryService().listProjects().map(projectResult)]
  },
}
