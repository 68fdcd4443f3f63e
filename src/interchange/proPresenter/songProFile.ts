import { deriveArrangementSections } from '../../content/songs/arrangements.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { isEmptyLine } from '../../content/songs/song.ts'
import { sequenceOf, songFileName } from '../../content/songs/songFacts.ts'
import { expandSectionLabel } from '../../content/songs/sectionNames.ts'
import { isSongPresentation, readSongSlide, songLayerOf, toSongLineSlides } from '../../content/songs/songSlides.ts'
import { resolveColorRef } from '../../fills/resolveValue.ts'
import { computeLayerCanvasBounds } from '../../geometry/canvasPlace.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { inSlideOrder, leaveOpenSlide } from '../../hooks/saving/openFileView.ts'
import type { SongExportFile } from '../../hooks/songs/songFile.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { baseTextColor } from '../../renderer/text/textColors.ts'
import type { EditorDocument, HeskFile, StoreFile, StoreSlide } from '../../model/records.ts'
import { loadFileSlides } from '../../model/slideConversion.ts'
import { rgbOfHex } from '../../services/proPresenter/colors.ts'
import {
  buildSongPresentation,
  type SongChunk,
  type SongPresentationInput,
  type SongTextStyle,
} from '../../services/proPresenter/writing/buildSong.ts'
import { exportedGroupLooks } from '../../services/songs/sectionGroups.ts'

const { getState } = useEditorStore
type SongFile = Pick<StoreFile, 'name' | 'song' | 'arrangements'>

/** The look of the lyrics and the size that it is made for, by preference as a theme laid them out. */
function songTextStyleFromSlides(
  slides: readonly StoreSlide[],
): Pick<SongPresentationInput, 'textStyle' | 'canvasSize'> {
  const variants = slides.flatMap((slide) => Object.values(slide.variants)).filter(({ layers }) => songLayerOf(layers))
  const variant = variants.find(({ projection }) => projection?.origin === 'projected') ?? variants[0]
  if (!variant) return {}
  const layer = songLayerOf(variant.layers)!
  const { fontFamily, fontSize, fontWeight = 'normal', fills, align, verticalAlign, textCase } = layer.text!
  const values = buildResolverContext(getState())
  const { left: x, top: y, width, height } = computeLayerCanvasBounds(layer, variant.layers)
  const textStyle: SongTextStyle = {
    fontFamily,
    fontSize,
    fontWeight: String(fontWeight),
    color: rgbOfHex(baseTextColor(fills, (reference, literal) => resolveColorRef(reference, literal, values))),
    alignment: (['left', 'right'] as const).find((side) => side === align) ?? 'center',
    verticalAlignment: (['middle', 'bottom'] as const).find((place) => place === verticalAlign) ?? 'top',
    box: { x, y, width, height },
    textCase: textCase as string | undefined,
  }
  return { textStyle, canvasSize: variant.canvasSize }
}

/** Each section once, under a name of its own, and their names in the order of the song's first arrangement. */
function sectionsOfSlides(
  file: SongFile,
  slides: StoreSlide[],
): Pick<SongPresentationInput, 'slideChunks' | 'arrangement'> {
  if (!slides.some(({ groupId }) => groupId))
    return { slideChunks: slides.flatMap((slide) => readSongSlide(slide) ?? []) }
  const slideChunks: SongChunk[] = []
  const nameByWords = new Map<string, string>()
  const nameByFirstSlide = new Map<string, string>()
  for (const { label, slideIds } of deriveArrangementSections(slides)) {
    const chunks = slides.filter(({ id }) => slideIds.includes(id)).flatMap((slide) => readSongSlide(slide) ?? [])
    if (chunks.every(({ lines }) => lines.every(isEmptyLine))) continue
    const words = JSON.stringify(chunks, ['sectionName', 'lines', 'lyrics', 'chords', 'chord', 'position'])
    if (!nameByWords.has(words)) {
      nameByWords.set(words, label)
      slideChunks.push(...chunks.map(({ lines }) => ({ sectionName: label, lines })))
    }
    nameByFirstSlide.set(slideIds[0]!, nameByWords.get(words)!)
  }
  const order = file.arrangements?.[0]?.slideIds ?? slides.map(({ id }) => id)
  return { slideChunks, arrangement: order.flatMap((id) => nameByFirstSlide.get(id) ?? []) }
}

function songOfSlides(file: SongFile, stored: StoreSlide[]): SongPresentationInput {
  const slides = toSongLineSlides(stored)
  const { key, ccliNumber, author, copyright } = file.song ?? {}
  return {
    songTitle: file.name,
    sections: [],
    linesPerSlide: 2,
    musicKey: key,
    ccli: { ccliNumber, author, copyright },
    ...sectionsOfSlides(file, slides),
    ...songTextStyleFromSlides(slides),
  }
}

interface DocumentSong {
  key?: string
  author?: string
  copyright?: string
  ccliNumber?: string
  sequence?: string[]
  displaySettings?: { linesPerSlide?: number }
}

function songOfDocument({ name, chordProContent = '', songMetadata }: EditorDocument): SongPresentationInput {
  const { metadata, sections } = parseChordProSong(chordProContent)
  const known = (songMetadata ?? {}) as DocumentSong
  return {
    songTitle: metadata.title || name,
    sections,
    linesPerSlide: known.displaySettings?.linesPerSlide ?? 2,
    arrangement: (metadata.arrangement ? sequenceOf(metadata) : (known.sequence ?? [])).map(expandSectionLabel),
    musicKey: metadata.key || known.key,
    ccli: {
      author: metadata.author || metadata.artist || known.author,
      ccliNumber: metadata.ccli || known.ccliNumber,
      copyright: metadata.copyright || known.copyright,
    },
  }
}

function openSong(state: EditorState) {
  const file = state.files.find(({ id, fileType }) => id === state.activeFileId && fileType === 'presentation')
  const slides = file ? inSlideOrder(slidesOfFile(state, file.id)) : []
  if (file && isSongPresentation(slides)) return () => songOfSlides(file, slides)
  const document = state.documents.find(({ id }) => id === state.activeDocumentId)
  return document?.chordProContent ? () => songOfDocument(document) : null
}
export const isSongOpen = (state: EditorState): boolean => openSong(state) !== null

/** The open song with its groups, arrangement, chords, licence and key; null when none is open. */
export async function buildSongProFile(title = ''): Promise<SongExportFile | null> {
  leaveOpenSlide(getState)
  const song = openSong(getState())?.()
  if (!song) {
    console.warn('[PP Export] buildSongProFile: no song-presentation active and no doc-typed chord-pro to fall back to')
    return null
  }
  return writeSong(song, title)
}

/** The same for a song that is not open. */
export const buildSongProFileFromSlides = (stored: HeskFile, title: string, uuid: string): Promise<SongExportFile> =>
  writeSong({ ...songOfSlides(stored, inSlideOrder(loadFileSlides(stored, stored.id).slides)), uuid }, title)

async function writeSong(song: SongPresentationInput, title: string): Promise<SongExportFile> {
  const songTitle = title.trim() || song.songTitle || 'Untitled Song'
  const names = song.slideChunks?.map(({ sectionName }) => sectionName) ?? song.sections.map(({ type }) => type)
  const bytes = buildSongPresentation({ ...song, songTitle, ...(await exportedGroupLooks(names)) })
  return { bytes, filename: songFileName(songTitle, song.musicKey, 'pro'), songTitle }
}
