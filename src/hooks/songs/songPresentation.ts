import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { rebindArrangements } from '../../content/songs/rebindArrangements.ts'
import { buildSongBlock, sequenceOf, withSongCredit, type SongFacts } from '../../content/songs/songFacts.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { DEFAULT_CANVAS_SIZE, normalizeFormatId } from '../../services/projectFolder/model/canvasFormats.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { songSlideGenerator } from '../../services/songs/songSlideGenerator.ts'
import { mirrorSlides } from '../editorStore/documentMirror.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { enterVariant } from '../editorStore/workingCopy.ts'
import { patchFile } from '../saving/fileActions.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { filesPlaced } from '../saving/fileTurns.ts'
import { inSlideOrder, leaveOpenSlide } from '../saving/openFileView.ts'
import { loadTemplates, prepareTemplates } from '../themes/applyTheme.ts'
import { currentProjectPath } from '../themes/currentProject.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { inProgramLook, styleSongSlides } from './songTheme.ts'

export interface SongBuildRequest extends SongFacts {
  /** The presentation whose slides are replaced. */
  fileId: string
  chordProSource: string
  title: string
  /** White on black, without the theme. */
  legacyLayout?: boolean
  /** In place of the file's own; null for the program's look. */
  themeId?: string | null
  linesPerSlide?: number | undefined
  sequence?: readonly string[] | null | undefined
  arrangementName?: string | null | undefined
}

const { getState: get, setState: set } = useEditorStore
const fileOf = (fileId: string) => get().files.find(({ id }) => id === fileId)

async function generateSlides({ fileId, chordProSource, linesPerSlide = 2, legacyLayout, themeId }: SongBuildRequest) {
  const place = { languageCode: get().activeLanguageCode || 'en', formatId: normalizeFormatId(get().activeFormatId) }
  const { slides } = await songSlideGenerator({
    chordProSource,
    canvasSize: DEFAULT_CANVAS_SIZE,
    linesPerSlide,
    ...place,
  })
  const theme = get().getThemeById(themeId === undefined ? (fileOf(fileId)?.themeId ?? get().activeThemeId) : themeId)
  if (legacyLayout) return slides
  if (!theme?.projectPath) return inProgramLook(slides)
  try {
    return styleSongSlides(slides, await prepareTemplates(get, theme, await loadTemplates(theme)), theme)
  } catch (error) {
    console.warn('[song] no theme resolved for this import; pouring plain', error)
    return slides
  }
}

function replaceSlides(fileId: string, slides: StoreSlide[]): void {
  const old = slidesOfFile(get(), fileId)
  set((state) => ({ slides: [...state.slides.filter((slide) => !old.includes(slide)), ...slides], isDirty: true }))
  mirrorSlides(
    get,
    [...old, ...slides].map(({ id }) => id),
    old,
  )
  if (get().activeFileId !== fileId) return
  const { id: slideId, primaryLanguage: languageCode, primaryFormatId: formatId } = slides[0]!
  enterVariant(set, get, { slideId, languageCode, formatId, snapshotId: 'main' }, { setAddress: true })
}

async function build(request: SongBuildRequest): Promise<void> {
  const { fileId } = request
  const { metadata } = parseChordProSong(request.chordProSource)
  const sequence = request.sequence?.length ? request.sequence : sequenceOf(metadata)
  const song = buildSongBlock(request, metadata, sequence)
  const generated = withSongCredit(await generateSlides(request), request.title, song)
  if (!generated.length) throw new Error('The song has no words to make slides of.')
  const file = fileOf(fileId)
  if (!file) throw new Error('The song was closed before its slides were made.')
  if (!song.key)
    console.warn(
      '[buildSongPresentationInMemory] No key resolved — saving as plain presentation, not a song-presentation',
    )
  const slides = generated.map((slide): StoreSlide => ({ ...slide, fileId, fileType: 'presentation' }))
  leaveOpenSlide(get)
  const old = { arrangements: file.arrangements ?? [], slides: inSlideOrder(slidesOfFile(get(), fileId)) }
  const arrangements = rebindArrangements(old, slides, { sequence, name: request.arrangementName })
  withFileMutation(get, fileId, 'Make song slides', () => {
    replaceSlides(fileId, slides)
    patchFile({ set, get }, fileId, { song: song.key ? song : undefined, arrangements })
  })
  get().triggerAutoSave()
}

/** Gives a presentation of the editor the slides, facts and arrangements of a chart, in its theme. One step for undo. */
export const buildSongPresentationInMemory = (request: SongBuildRequest): Promise<void> =>
  withKeyLock(`build the song ${request.fileId}`, () => build(request))

/** A new song of the open project, saved and shown as a chart. Answers its id. */
export async function addSongFile(song: Omit<SongBuildRequest, 'fileId'>, themeId: string | null): Promise<string> {
  const fileId = get().addFile(song.title, 'presentation', DEFAULT_CANVAS_SIZE, { targetMode: get().editorMode })
  if (themeId) get().setFileThemeId(fileId, themeId)
  await buildSongPresentationInMemory({ ...song, fileId, themeId }).catch((error: unknown) => {
    get().deleteFile(fileId)
    throw error
  })
  get().clearFileHistory(fileId)
  get().setEditorMode('document')
  await filesPlaced()
  await get().flushAutoSaveNow()
  const folder = currentProjectPath(get())
  // Searches find it at once, not when the folder is next looked at.
  if (folder)
    void getLibraryService()
      .indexProjectFolder(folder)
      .catch(() => {})
  return fileId
}
