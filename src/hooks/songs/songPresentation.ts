import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { playOrderOf, rebindArrangements } from '../../content/songs/rebindArrangements.ts'
import { buildSongBlock, sequenceOf, withSongCredit, type SongFacts } from '../../content/songs/songFacts.ts'
import { isSongPresentation, toSongLineSlides } from '../../content/songs/songSlides.ts'
import { buildChordProFromSlides } from '../../content/songs/writeChordPro.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { DEFAULT_CANVAS_SIZE, normalizeFormatId } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { songSlideGenerator } from '../../services/songs/songSlideGenerator.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { formatSize } from '../editorStore/canvasSize.ts'
import { mirrorSlides } from '../editorStore/documentMirror.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { enterVariant } from '../editorStore/workingCopy.ts'
import { patchFile } from '../saving/fileActions.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { filesPlaced } from '../saving/fileTurns.ts'
import { inSlideOrder, leaveOpenSlide } from '../saving/openFileView.ts'
import { versionedPathOf } from '../saving/restoreVersion.ts'
import { saveState } from '../saving/saveState.ts'
import { loadTemplates, prepareTemplates } from '../themes/applyTheme.ts'
import { resolveCurrentProjectPath } from '../themes/currentProject.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { carryThemeAssetsIntoProject, inProgramLook, resolveSongProjection, styleSongSlides } from './songTheme.ts'

export interface SongBuildRequest extends SongFacts {
  /** The presentation whose slides are replaced. */
  fileId: string
  chordProSource: string
  title: string
  /** White on black, without the theme. */
  legacyLayout?: boolean
  /** In place of the file's own; null for the program's look. */
  themeId?: string | null
  streamId?: string | undefined
  linesPerSlide?: number | undefined
  sequence?: readonly string[] | null | undefined
  arrangementName?: string | null | undefined
}

const { getState: get, setState: set } = useEditorStore
const fileOf = (fileId: string) => get().files.find(({ id }) => id === fileId)

/** Sections without words are not poured, but a song keeps one look. */
async function styleWordless(slides: StoreSlide[], theme: Theme | null): Promise<StoreSlide[]> {
  const plain = slides.filter(({ contentSource }) => !contentSource)
  if (!plain.length) return slides
  const templates = theme && (await loadTemplates(theme).catch(() => []))
  const styled = templates
    ? styleSongSlides(plain, await prepareTemplates(get, theme, templates), theme)
    : await inProgramLook(plain)
  return slides.map((slide) => styled[plain.indexOf(slide)] ?? slide)
}

async function generateSlides({
  fileId,
  chordProSource,
  linesPerSlide = 2,
  legacyLayout,
  themeId,
  streamId,
}: SongBuildRequest) {
  const place = { languageCode: get().activeLanguageCode || 'en', formatId: normalizeFormatId(get().activeFormatId) }
  const request = { chordProSource, canvasSize: formatSize(get(), place.formatId), linesPerSlide, ...place }
  if (legacyLayout) return (await songSlideGenerator(request)).slides
  const chosen = get().getThemeById(themeId === undefined ? (fileOf(fileId)?.themeId ?? get().activeThemeId) : themeId)
  const theme = chosen?.projectPath && !chosen.missing ? chosen : null
  const variantKey = getVariantKey(place.languageCode, place.formatId, 'main')
  const projection = await resolveSongProjection({ fileId, variantKey, getState: get, theme, streamId })
  const canvasSize = projection.template?.canvasSize ?? request.canvasSize
  const { slides } = await songSlideGenerator({ ...request, canvasSize, projection })
  return styleWordless(await carryThemeAssetsIntoProject(get, slides, projection.template?.themeProjectPath), theme)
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

/** Writes what is unsaved, a song that was just made included. Saving itself tells of a failure, and tries again. */
export async function flushPresentationToDisk(): Promise<void> {
  await filesPlaced()
  await get().flushAutoSaveNow()
}

/**
 * Makes a song's slides anew from their own words. What was designed on single slides goes, so the file is kept as a
 * version first, and left alone when that fails. False when the file is no song.
 */
export async function regenerateSongSlides({
  fileId,
  linesPerSlide,
  key,
}: {
  fileId: string
  linesPerSlide?: number
  key?: string
}): Promise<boolean> {
  leaveOpenSlide(get)
  const [file, slides] = [fileOf(fileId), inSlideOrder(slidesOfFile(get(), fileId))]
  const refuse = (reason: string) => {
    console.info(reason, { fileId })
    return false
  }
  if (file?.fileType !== 'presentation') return refuse('[regenerateSongSlides] target file is not a presentation')
  if (!slides.length) return refuse('[regenerateSongSlides] no slides to source from')
  if (!isSongPresentation(slides)) return refuse('[regenerateSongSlides] file is not a song-presentation')
  await flushPresentationToDisk()
  const path = versionedPathOf(fileId)
  if (!path) throw new Error('Save the song first: its slides are made anew, and the old ones are kept as a version.')
  const isKept = !saveState.isDirty(fileId) && (await fileVersions.snapshot(path).catch(() => false))
  if (!isKept) throw new Error('The slides were left as they are: no version of them could be kept.')
  const song = { source: { kind: 'chordpro' as const }, ...file.song, ...(key && { key }), title: file.name }
  const chordProSource = buildChordProFromSlides({ ...song, slides: toSongLineSlides(slides) })
  const sequence = file.arrangements?.[0] && playOrderOf(file.arrangements[0], slides)
  const streamId = slides.find(({ contentSource }) => contentSource?.streamId)?.contentSource!.streamId
  const worn = get().getThemeById(slides.find(({ themeRef }) => themeRef)?.themeRef!.themeId ?? null)
  await buildSongPresentationInMemory({
    ...song,
    fileId,
    chordProSource,
    sequence,
    streamId,
    linesPerSlide,
    ...(worn && { themeId: worn.id }),
  })
  return true
}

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
  await flushPresentationToDisk()
  const folder = resolveCurrentProjectPath(get())
  // Searches find it at once, not when the folder is next looked at.
  if (folder)
    void getLibraryService()
      .indexProjectFolder(folder)
      .catch(() => {})
  return fileId
}
