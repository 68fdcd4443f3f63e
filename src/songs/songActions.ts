import { openLibraryProject } from '../projects/files/openProject.ts'
import { projectStarted } from '../projects/projectStart.ts'
import { songOfSubmission } from '../content/quickCreate/submission.ts'
import { readPastedSong } from '../content/songs/pastedSong.ts'
import { saveExport } from '../exports/index.ts'
import { refuseUnsaved } from '../hooks/saving/fileActions.ts'
import { buildSongHeskFile } from '../hooks/songs/songFile.ts'
import { addSongFile, type SongBuildRequest } from '../hooks/songs/songPresentation.ts'
import { waitForThemes } from '../hooks/themes/followThemes.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { pickFiles } from '../services/app/pickFiles.ts'
import { readTextFile } from '../services/app/readTextFile.ts'
import { toastService } from '../services/app/toastService.ts'
import { counted } from '../services/app/amountTexts.ts'

const chordProExtensions = ['.cho', '.crd', '.chopro', '.chordpro']
const newSongChart = '{title: New Song}\n{key: C}\n\n{start_of_verse: Verse 1}\n \n{end_of_verse}\n'

/** False when the library can't be opened; the user was told why. */
async function enterLibrary(): Promise<boolean> {
  const { documents, currentProjectPath: former, currentProjectName } = useEditorStore.getState()
  return openLibraryProject().then(
    () => {
      if (documents.length && former !== useEditorStore.getState().currentProjectPath)
        toastService.info(
          `Songs are kept in the Library. "${currentProjectName}" was saved and closed; it is under Projects.`,
        )
      return true
    },
    (error: unknown) => (toastService.error((error as Error).message), false),
  )
}

/** Of the project that is open now: the library can have another. */
async function themeOfNewSongs(): Promise<string | null> {
  await projectStarted()
  await waitForThemes()
  return useEditorStore.getState().activeThemeId
}

export async function createSongInLibrary(song: Omit<SongBuildRequest, 'fileId'>): Promise<void> {
  const themeId = await themeOfNewSongs()
  if (await enterLibrary()) await addSongFile(song, themeId)
}

export async function handleNewSong(): Promise<void> {
  try {
    await createSongInLibrary({ title: 'New Song', chordProSource: newSongChart, source: { kind: 'manual' } })
  } catch (error) {
    console.error('[handleNewSong] Failed:', error)
    toastService.error('Failed to create new song.')
  }
}

/** Each file becomes a song of the library; the last one stays open. */
export async function importChordProFiles(): Promise<void> {
  const files = await pickFiles([...chordProExtensions, '.txt'].join(), { isMultiple: true })
  if (!files.length) return
  const themeId = await themeOfNewSongs()
  if (!(await enterLibrary())) return
  const failures: string[] = []
  for (const file of files) {
    try {
      const chordPro = await readTextFile(file)
      const heading = readPastedSong(chordPro).metadata.title ?? file.name.replace(/\.\w+$/, '')
      const fileId = await addSongFile(songOfSubmission({ content: { heading }, options: { chordPro } }), themeId)
      refuseUnsaved({ get: useEditorStore.getState, set: useEditorStore.setState }, fileId)
    } catch (error) {
      failures.push(`Failed to open "${file.name}": ${(error as Error).message}`)
    }
  }
  const imported = `Imported ${counted(files.length - failures.length, 'song')} into the Library.`
  // One notice: a second would take the first one's place.
  if (failures.length) toastService.error(`${imported} ${failures.join(' ')}`)
  else toastService.success(imported)
}

export async function exportSongFile(): Promise<void> {
  const song = await buildSongHeskFile()
  if (!song) return toastService.info('Open a song first.')
  const directory = (await globalThis.desktopAPI?.getDownloadsDir()) ?? ''
  const target = { directory, filename: song.filename, displayPath: 'Downloads/' }
  await saveExport(target, new Blob([song.bytes as Uint8Array<ArrayBuffer>]))
}
