import { collectSongSourceWriteBacks } from '../../content/projection/songSource.ts'
import { buildArrangementFromSequence } from '../../content/songs/arrangements.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { playOrderOf } from '../../content/songs/rebindArrangements.ts'
import { readSectionHeading } from '../../content/songs/sectionNames.ts'
import type { Song } from '../../content/songs/song.ts'
import { buildSongBlock, sequenceOf, withSongCredit } from '../../content/songs/songFacts.ts'
import { readSongSlide, toSongLineSlides } from '../../content/songs/songSlides.ts'
import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { songToChordProText } from '../../content/songs/writeChordPro.ts'
import { applySongDocumentToSlides } from '../../services/document/song/applySongDocument.ts'
import { sectionsOfSegments, segmentsOfSlides, segmentsOfSong } from '../../services/document/song/songSheet.ts'
import { generateUuid } from '../../model/ids.ts'
import type { Arrangement, EditorDocument, SongBlock, StoreSlide } from '../../model/records.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { findOrCreateSectionGroup } from '../../services/songs/sectionGroups.ts'
import { mirrorSlides } from '../editorStore/documentMirror.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { patchFile } from '../saving/fileActions.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { inSlideOrder } from '../saving/openFileView.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { findDocument } from './documentSlides.ts'

const { getState: get, setState: set } = useEditorStore

/** All that the sheet of a song shows and changes. */
export interface HeldSong {
  slides: StoreSlide[]
  song: SongBlock
  arrangements: Arrangement[]
  /** Only when the slides were just cut by it. */
  linesPerSlide?: number
}
/** Where a song is kept: in the slides of a presentation, or as the ChordPro text of a document. */
export interface SongHolder {
  read(): HeldSong
  write(next: HeldSong): void
}

export function songOf({ slides, song, arrangements: [main] }: HeldSong, title: string): Song {
  const { key, capo, author, copyright, tempo, timeSignature, ccliNumber: ccli } = song
  const arrangement = main && playOrderOf(main, slides).join(', ')
  const facts = Object.entries({ title, key, capo, author, copyright, tempo, timeSignature, ccli, arrangement })
  const metadata = Object.fromEntries(facts.filter(([, value]) => value)) as Song['metadata']
  return { metadata, sections: sectionsOfSegments(segmentsOfSlides(slides)), rawText: '' }
}

/** The main arrangement plays these sections. */
export function withSequence(held: HeldSong, sequence: readonly string[]): HeldSong {
  const [main, ...others] = held.arrangements
  const made = buildArrangementFromSequence(held.slides, sequence, main?.name, generateUuid)
  if (!made) return sequence.length ? held : { ...held, arrangements: others }
  return { ...held, arrangements: [{ ...made, ...main, slideIds: made.slideIds, sections: [...sequence] }, ...others] }
}

/** Sections that were typed take the colour of their kind. Not those of other names: half a word would make a group. */
async function giveGroups(slides: readonly StoreSlide[]): Promise<void> {
  for (const slide of slides.filter(({ groupId }) => !groupId)) {
    const section = readSectionHeading(readSongSlide(slide)?.sectionName ?? '')
    const groupId = section && (await findOrCreateSectionGroup(section))
    if (groupId && get().slides.some(({ id, name }) => id === slide.id && name === slide.name))
      get().updateSlide(slide.id, { groupId })
  }
}

function replaceSlides(fileId: string, slides: StoreSlide[]): StoreSlide[] {
  const old = slidesOfFile(get(), fileId)
  const changed = slides.filter((slide) => !old.includes(slide))
  const gone = old.filter((slide) => !slides.some(({ id }) => id === slide.id))
  if (!changed.length && !gone.length) return []
  // Those that go stay for a moment, so that deleting them also finds the canvas another slide.
  set({ slides: [...get().slides.filter((slide) => slide.fileId !== fileId), ...slides, ...gone] })
  mirrorSlides(
    get,
    changed.map(({ id }) => id),
    old,
  )
  if (changed.some(({ id }) => id === get().activeSlideId)) get().reloadWorkingCopy()
  get().deleteSlides(gone.map(({ id }) => id))
  return changed
}

function presentationHolder(fileId: string): SongHolder {
  const fileOf = () => get().files.find(({ id }) => id === fileId)
  const read = (): HeldSong => {
    const slides = inSlideOrder(slidesOfFile(get(), fileId))
    const hasLines = slides.some((slide) => readSongSlide(slide))
    const { song = { key: '' }, arrangements = [] } = fileOf() ?? {}
    return { slides: hasLines ? slides : toSongLineSlides(slides), song, arrangements }
  }
  return {
    read,
    write({ slides, song, arrangements, linesPerSlide }) {
      const [file, before] = [fileOf(), read()]
      if (!file) return
      const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
      const credited = isSame(song, before.song) ? slides : withSongCredit(slides, file.name, song, before.song)
      const own = credited.map((slide): StoreSlide =>
        slide.fileId ? slide : { ...slide, fileId, fileType: 'presentation' },
      )
      withFileMutation(get, fileId, 'Edit the song', () => {
        void giveGroups(replaceSlides(fileId, keepLinesWhole(own, textEngine.measure)))
        if (!isSame(song, before.song)) patchFile({ set, get }, fileId, { song })
        if (!isSame(arrangements, before.arrangements)) patchFile({ set, get }, fileId, { arrangements })
        get().commitSongSourceWriteBacks(collectSongSourceWriteBacks(slidesOfFile(get(), fileId), linesPerSlide))
      })
      get().triggerAutoSave()
    },
  }
}

function readChart({ chordProContent = '', songMetadata }: EditorDocument): HeldSong {
  const chart = parseChordProSong(chordProContent)
  const segments = segmentsOfSong(chart, [], { linesPerSlide: 0, keepsBreaks: false })
  const slides = applySongDocumentToSlides([], segments, (layer) => layer)
  const { ccli, ...facts } = (songMetadata ?? {}) as Partial<SongBlock> & { ccli?: string }
  const song = buildSongBlock({ ...facts, ccliNumber: ccli }, chart.metadata, [])
  return withSequence({ slides, song, arrangements: [] }, sequenceOf(chart.metadata))
}

function chartHolder(documentId: string): SongHolder {
  let known: { text: string | undefined; held: HeldSong } | undefined
  const document = () => findDocument(get(), documentId)
  return {
    read() {
      const stored = document()
      if (stored && known?.text !== (stored.chordProContent ?? ''))
        known = { text: stored.chordProContent ?? '', held: readChart(stored) }
      return known!.held
    },
    write(held) {
      const stored = document()
      if (!stored) return
      const { metadata, sections } = songOf(held, stored.name)
      const { artist, album, year } = parseChordProSong(stored.chordProContent ?? '').metadata
      const chordProContent = songToChordProText({ metadata: { artist, album, year, ...metadata }, sections })
      const { ccliNumber: ccli, ...facts } = held.song
      const songMetadata = { ...(stored.songMetadata as object | undefined), ...facts, ccli }
      known = { text: chordProContent, held }
      get().updateDocumentMetadata(documentId, { chordProContent, songMetadata, updatedAt: Date.now() })
    },
  }
}

export const isSongPresentationId = (id: string): boolean =>
  get().files.some((file) => file.id === id && file.fileType === 'presentation')
export const isSongDocument = ({ type, chordProContent }: EditorDocument): boolean =>
  type === 'song' || Boolean(chordProContent)
export const holderOfSong = (id: string): SongHolder =>
  isSongPresentationId(id) ? presentationHolder(id) : chartHolder(id)
