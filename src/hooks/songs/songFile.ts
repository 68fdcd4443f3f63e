import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { buildSongPlaceholderSlide } from '../../content/songs/plainSlides.ts'
import { rebindArrangements } from '../../content/songs/rebindArrangements.ts'
import { isEmptyLine } from '../../content/songs/song.ts'
import {
  buildSongBlock,
  sequenceOf,
  songFileName,
  withSongCredit,
  type SongFacts,
} from '../../content/songs/songFacts.ts'
import { isSongPresentation, toSongLineSlides } from '../../content/songs/songSlides.ts'
import { buildChordProFromSlides } from '../../content/songs/writeChordPro.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { buildPresentationManifest } from '../../model/fileBuilders.ts'
import { generateUuid } from '../../model/ids.ts'
import type { HeskFile, StoreSlide } from '../../model/records.ts'
import { songSlideGenerator } from '../../services/songs/songSlideGenerator.ts'
import { crossThemeAssetBoundaryForSlides } from '../../services/themes/themeBoundary.ts'
import { loadThemeSwatches } from '../../services/themes/themeContent.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { stampThemeSwatchLiterals } from '../../services/themes/themeSwatches.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { inSlideOrder, leaveOpenSlide } from '../saving/openFileView.ts'
import { loadTemplates } from '../themes/applyTheme.ts'
import { ensurePourFontsReady } from '../../services/content/textEngine.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { inProgramLook, styleSongSlides } from './songTheme.ts'

export interface SongFileRequest extends SongFacts {
  title: string
  chordProSource: string
  /** Section labels; the chart's own order wins. */
  arrangement?: readonly string[] | null | undefined
  arrangementName?: string | null | undefined
  themeProjectId?: string | null | undefined
  /** The theme's pictures are copied there. */
  targetProjectPath?: string | null | undefined
}

const { getState } = useEditorStore
const tag = 'buildSongHeskFileCore'
const place = { canvasSize: DEFAULT_CANVAS_SIZE, languageCode: 'en', formatId: 'hd' }

/** Any project of the workspace can lend its slides. */
function findTheme(id: string): Theme | null {
  const project = getLibraryService().getProject(id)
  const lent = project && { id, name: project.name, projectPath: project.folderPath, source: 'user' }
  return getState().getThemeById(id) ?? (lent && { ...lent, createdAt: 0, updatedAt: 0 })
}

async function applySongTheme(slides: StoreSlide[], themeId: string, target: string | null | undefined) {
  const theme = findTheme(themeId)
  const templates = theme ? await loadTemplates(theme) : []
  if (!theme || !templates.length) {
    const problem = theme ? 'has no templates' : 'not in library index'
    console.warn(`[${tag}] theme project ${problem} — using the program default theme`)
    return inProgramLook(slides)
  }
  const lent = stampThemeSwatchLiterals(templates, await loadThemeSwatches(theme.projectPath))
  await ensurePourFontsReady(lent)
  return crossThemeAssetBoundaryForSlides(styleSongSlides(slides, lent, theme), theme.projectPath, target, tag)
}

async function themed(slides: StoreSlide[], { themeProjectId, targetProjectPath }: SongFileRequest) {
  try {
    return themeProjectId ? await applySongTheme(slides, themeProjectId, targetProjectPath) : slides
  } catch (error) {
    console.warn(`[${tag}] theme apply failed (non-fatal):`, error)
    return slides
  }
}

/** A whole song presentation, as its file holds it. */
export async function buildSongPresentationFile(request: SongFileRequest): Promise<HeskFile> {
  const { chordProSource, source = { kind: 'chordpro' } } = request
  const name = request.title.trim() || 'Untitled Song'
  const { metadata, sections } = parseChordProSong(chordProSource)
  const sequence = metadata.arrangement ? sequenceOf(metadata) : (request.arrangement ?? [])
  // The chords are written in the chart's key, whatever the caller was told.
  const song = buildSongBlock({ ...request, key: metadata.key || request.key, source }, metadata, sequence)
  const needsLyrics = sections.every(({ lines }) => lines.every(isEmptyLine))
  const plain = needsLyrics
    ? [buildSongPlaceholderSlide(name, song.key, place)]
    : (await songSlideGenerator({ ...place, chordProSource, linesPerSlide: 2 })).slides
  const slides = withSongCredit(toSongLineSlides(await themed(plain, request)), name, song)
  const formats = ['widescreen', 'orvane-fluid']
  const head = { id: generateUuid(), name, languages: ['en'], formats, defaultSize: place.canvasSize }
  return {
    ...buildPresentationManifest({ ...head, slides }),
    arrangements: rebindArrangements({ arrangements: [], slides: [] }, slides, {
      sequence,
      name: request.arrangementName,
    }),
    ...((song.key || needsLyrics) && { song: { ...song, ...(needsLyrics && { needsLyrics }) } }),
  }
}

/** The song that is open, as a presentation or as a document; null when none is. */
export function readActiveSong(): SongFileRequest | null {
  leaveOpenSlide(getState)
  const { files, activeFileId, documents, activeDocumentId } = getState()
  const file = files.find(({ id, fileType }) => id === activeFileId && fileType === 'presentation')
  const slides = file ? inSlideOrder(slidesOfFile(getState(), file.id)) : []
  if (file && isSongPresentation(slides)) {
    const [title, main] = [file.name || 'Untitled Song', file.arrangements?.[0]]
    const chordProSource = buildChordProFromSlides({ ...file.song, title, slides: toSongLineSlides(slides) })
    return { ...file.song, title, chordProSource, arrangement: main?.sections, arrangementName: main?.name }
  }
  const document = documents.find(({ id }) => id === activeDocumentId)
  if (!document?.chordProContent) return null
  const { key, capo, ccliNumber, sequence } = (document.songMetadata ?? {}) as SongFacts & { sequence?: string[] }
  const title = parseChordProSong(document.chordProContent).metadata.title || document.name || 'Untitled Song'
  return { title, chordProSource: document.chordProContent, key, capo, ccliNumber, arrangement: sequence }
}

export interface SongExportFile {
  bytes: Uint8Array
  filename: string
  songTitle: string
}
export async function buildSongHeskFile(): Promise<SongExportFile | null> {
  const request = readActiveSong()
  if (!request) return null
  const file = await buildSongPresentationFile(request)
  const bytes = new TextEncoder().encode(JSON.stringify(file, null, 2))
  return { bytes, filename: songFileName(file.name, file.song?.key, 'hesk'), songTitle: file.name }
}
