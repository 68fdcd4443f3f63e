import { ensureSlidePreviews } from '../../previews/ensureSlidePreviews.ts'
import { fileNameForName, freeName } from '../../services/projectFolder/fileNames.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import type { HeskFile } from '../../model/records.ts'
import { enqueueKeyedWrite, fileWriteKey } from '../../services/projectFolder/project/fileWriteChain.ts'
import { getDefaultSaveTargetProject } from '../projectFolder/importTarget.ts'
import { buildSongPresentationFile, type SongFileRequest } from './songFile.ts'

export type AutoGenSongInput = Omit<SongFileRequest, 'chordProSource' | 'targetProjectPath'> & {
  chordProSource?: string | null | undefined
}
type FileWriter = (file: HeskFile, projectPath: string) => Promise<unknown>

/** Under a name that is free, also when two songs of one title come at once. */
const writeNewFile: FileWriter = (file, projectPath) =>
  enqueueKeyedWrite(fileWriteKey(`${projectPath}/files`), async () => {
    const { fs, heskfile } = globalThis.desktopAPI!
    const taken = ((await fs.readdir(`${projectPath}/files`)) ?? []).map(({ name }) => name)
    await heskfile.write(`${projectPath}/files/${freeName(fileNameForName(file.name), taken)}`, file)
  })

/** The library knows the file when this ends; its pictures are drawn meanwhile and afterwards. */
export async function warmPresentationPreviews(presentation: HeskFile, projectPath: string): Promise<void> {
  for (const formatId of new Set(presentation.slides.map((slide) => slide.primaryFormatId))) {
    ensureSlidePreviews({ projectPath, presentation, fileId: presentation.id, formatId }).then(
      ({ thumbnails }) => thumbnails.forEach((url) => URL.revokeObjectURL(url)),
      () => {},
    )
  }
  await getLibraryService()
    .indexProjectFolder(projectPath)
    .catch(() => {})
}

/** Makes a song in the library without opening it. */
export async function autoGenSong(
  input: AutoGenSongInput,
  write: FileWriter = writeNewFile,
): Promise<{ projectId: string; fileId: string; needsLyrics: boolean }> {
  const library = await getDefaultSaveTargetProject()
  if (!library)
    throw new Error(
      'autoGenSong: Library project not found in workspace — ensure the workspace has been initialized before calling autoGenSong.',
    )
  const chordProSource = input.chordProSource ?? ''
  const file = await buildSongPresentationFile({ ...input, chordProSource, targetProjectPath: library.folderPath })
  await write(file, library.folderPath)
  await warmPresentationPreviews(file, library.folderPath)
  return { projectId: library.id, fileId: file.id, needsLyrics: file.song?.needsLyrics === true }
}
