import { Editor, Extension, type EditorEvents } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { Slice } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { detectSongKey, keyDistance, prefersFlats } from '../../content/songs/keys.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { groupBySection } from '../../content/songs/sectionCounts.ts'
import { hasLyrics } from '../../content/songs/song.ts'
import { buildSongBlock, sequenceOf } from '../../content/songs/songFacts.ts'
import { readSongSlide } from '../../content/songs/songSlides.ts'
import { transposeSlide } from '../../content/songs/transpose.ts'
import { lineToChordPro, songToChordProText } from '../../content/songs/writeChordPro.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import {
  holderOfSong,
  isSongPresentationId,
  songOf,
  withSequence,
  type HeldSong,
  type SongHolder,
} from '../../hooks/documents/songHolders.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { contentOf } from '../../services/document/editor/documentSchema.ts'
import { slashCommands, type RunSlashCommand } from '../../services/document/editor/slashCommands.ts'
import { applySongDocumentToSlides, followSlides } from '../../services/document/song/applySongDocument.ts'
import { addChord, changesChords, chordLayerOf, withChords } from '../../services/document/song/chordLayer.ts'
import {
  insertBreakAtCaret,
  insertSectionAtCaret,
  nameNewSlides,
  songExtensions,
} from '../../services/document/song/songSchema.ts'
import {
  buildSongDocument,
  readSongDocumentSegments,
  segmentsOfSlides,
  segmentsOfSong,
  type SongSegment,
  type SongView,
} from '../../services/document/song/songSheet.ts'
import type { EditorDocument, SongBlock, StoreSlide } from '../../model/records.ts'
import { displaySettingsOf } from '../song/displaySettings.ts'
import { setCaretSlide } from './DocumentSlides.ts'
import { createPause, editorAttributes, type EditorSession } from './editorSession.ts'

const { getState: get, subscribe } = useEditorStore
const delaysMs = { words: 1000, chords: 300, source: 600 }
const viewOf = ({ slides }: HeldSong) => buildSongDocument(segmentsOfSlides(slides))
const wordsOf = (slides: readonly StoreSlide[]) =>
  slides.flatMap((slide) => readSongSlide(slide)?.lines.map(({ lyrics }) => lyrics.trim()) ?? []).join('')
/** Chords get other ids when their slide is laid out anew, which changes nothing on the sheet. */
const lookOf = (view: SongView) => JSON.stringify(view, (key, value: unknown) => (key === 'id' ? undefined : value))
/** A whole chart, as opposed to a few lines: it has directives, or several sections with chords. */
const isWholeChart = (text: string) =>
  /^\s*\{(title|t|key|start_of_\w+|so[cvb])\b/im.test(text) ||
  (/\[[A-G][^\]]*\]/.test(text) && parseChordProSong(text).sections.length > 1)

/** A song as a sheet of words and chords. Its slides are what is kept; the sheet shows them and writes back to them. */
export class SongSession implements EditorSession {
  readonly surface = 'song'
  readonly documentId: string
  readonly editor: Editor
  private readonly holder: SongHolder
  private readonly applying = createPause(delaysMs.words)
  private readonly stopFollowing: () => void
  /** One history for words, chords, breaks and key: the editor's own would know only the words. */
  private readonly steps: Record<'undo' | 'redo', HeldSong[]> = { undo: [], redo: [] }
  /** The sheet of the slides as this session last wrote or read them. */
  private knownView = ''
  private isWriting = false

  constructor({ id }: EditorDocument) {
    this.documentId = id
    this.holder = holderOfSong(id)
    const step = (direction: 'undo' | 'redo') => () => this.step(direction)
    const keys = { 'Mod-z': step('undo'), 'Shift-Mod-z': step('redo'), 'Mod-y': step('redo') }
    this.editor = new Editor({
      extensions: [
        ...songExtensions(),
        slashCommands('song', this.runCommand),
        Extension.create({ name: 'songKeys', addKeyboardShortcuts: () => keys }),
        Placeholder.configure({
          showOnlyCurrent: false,
          placeholder: ({ editor }) =>
            editor.state.doc.childCount > 2 ? '' : 'Type the words, or paste a chord chart',
        }),
      ],
      editorProps: {
        attributes: editorAttributes('Song text'),
        handlePaste: (_view, { clipboardData }) => this.handleChordProPaste(clipboardData),
        clipboardTextSerializer: () => this.selectedChart(),
      },
    })
    this.showSlides()
    this.editor.on('transaction', this.onEditorUpdate)
    this.stopFollowing = subscribe((state, previous) => {
      if (state.slides !== previous.slides || state.documents !== previous.documents) this.followSlides()
    })
  }

  runCommand: RunSlashCommand = (id) => {
    const { editor } = this
    if (id === 'slideBreak') insertBreakAtCaret(editor)
    if (id === 'chord') addChord(editor.view, editor.state.selection.from)
    if (id !== 'sectionLabel') return
    const verses = groupBySection(this.segments()).filter(([first]) => /^verse\b/i.test(first!.sectionName))
    insertSectionAtCaret(editor, `Verse ${verses.length + 1}`)
  }

  read = (): HeldSong => this.holder.read()
  private title = () => findDocument(get(), this.documentId)?.name ?? ''
  private segments = (json = contentOf(this.editor.state.doc)) =>
    readSongDocumentSegments({ json, decorations: [...chordLayerOf(this.editor.state).chords] })

  private quietly(write: () => void): void {
    this.isWriting = true
    try {
      write()
    } finally {
      this.isWriting = false
    }
  }

  private showSlides(): void {
    const view = viewOf(this.read())
    const { tr, schema, selection, doc } = this.editor.state
    tr.replaceWith(0, doc.content.size, schema.nodeFromJSON(view.json).content)
    tr.setSelection(Selection.near(tr.doc.resolve(Math.min(selection.from, tr.doc.content.size)), -1))
    this.knownView = lookOf(view)
    this.quietly(() => this.editor.view.dispatch(withChords(tr, { chords: view.decorations, editingId: null })))
  }

  /** Somebody else changed the words. What is being typed is newer, and will be written over them. */
  private followSlides(): void {
    if (this.isWriting || this.applying.isWaiting() || lookOf(viewOf(this.read())) === this.knownView) return
    this.steps.undo.length = this.steps.redo.length = 0
    this.showSlides()
  }

  private readonly onEditorUpdate = ({ transaction }: EditorEvents['transaction']): void => {
    this.reportCaret()
    if (this.isWriting || !(transaction.docChanged || changesChords(transaction))) return
    saveState.markDirty(this.documentId)
    this.applying.restart(this.apply, transaction.docChanged ? delaysMs.words : delaysMs.chords)
  }

  private reportCaret(): void {
    const { doc, selection } = this.editor.state
    const marks = doc.children
      .slice(0, selection.$from.index(0) + 1)
      .map(({ attrs }) => attrs['slideId'] as string | null)
    setCaretSlide(marks.findLast(Boolean) ?? this.read().slides[0]?.id ?? null)
  }
  revealSource({ id }: StoreSlide): void {
    let start = 0
    this.editor.state.doc.forEach((node, pos) => {
      if (node.attrs['slideId'] === id) start = pos + node.nodeSize
    })
    this.editor.commands.focus(start + 1)
  }

  private withSegments(held: HeldSong, segments: readonly SongSegment[]): HeldSong {
    const slides = applySongDocumentToSlides(held.slides, segments, textEngine.fit)
    const { needsLyrics, ...song } = held.song
    // Else the playlist would go on offering to fetch them, over those that were typed.
    const isGiven = needsLyrics && wordsOf(slides) !== '' && wordsOf(slides) !== wordsOf(held.slides)
    const arrangements = followSlides(held.arrangements, held.slides, slides)
    return { ...held, slides, arrangements, song: isGiven ? song : held.song }
  }
  private write(next: HeldSong): void {
    this.quietly(() => this.holder.write(next))
    this.knownView = lookOf(viewOf(this.read()))
  }
  private record(before: HeldSong, next: HeldSong): void {
    this.steps.undo.push(before)
    this.steps.redo.length = 0
    this.write(next)
  }

  /** The sheet stays as it is typed: an empty line that no slide keeps may be the next one's beginning. */
  private readonly apply = (): void => {
    this.quietly(() => this.editor.view.dispatch(nameNewSlides(this.editor.state.tr)))
    const before = this.read()
    const next = this.withSegments(before, this.segments())
    const isSame =
      next.slides.length === before.slides.length && next.slides.every((one, at) => one === before.slides[at])
    if (isSame) get().triggerAutoSave()
    else this.record(before, next)
  }

  /** One step that changes the song beside its sheet, which then shows it. */
  change(make: (held: HeldSong) => HeldSong): void {
    this.flush()
    const before = this.read()
    this.record(before, make(before))
    this.showSlides()
  }
  setFacts = (facts: Partial<SongBlock>): void => this.change((held) => ({ ...held, song: { ...held.song, ...facts } }))
  currentKey = (): string => detectSongKey(songOf(this.read(), '')) ?? 'C'

  changeSongKey(key: string): void {
    const semitones = keyDistance(this.currentKey(), key)
    if (!key || key === this.read().song.key) return
    this.change((held) => ({
      ...held,
      slides: held.slides.map((slide) => transposeSlide(slide, semitones, prefersFlats(key))),
      song: { ...held.song, key },
    }))
  }

  async cutIntoSlides(linesPerSlide: number): Promise<void> {
    this.flush()
    const before = this.read()
    // A song from before songs followed their words begins to. Not one with more formats or languages, which would go.
    const isOld = before.slides.every(
      ({ contentSource, variants }) => !contentSource && Object.keys(variants).length === 1,
    )
    if (
      isOld &&
      isSongPresentationId(this.documentId) &&
      before.slides.some((slide) => readSongSlide(slide)?.lines.some(hasLyrics))
    ) {
      const { regenerateSongSlides } = await import('../../hooks/songs/songPresentation.ts')
      if (await regenerateSongSlides({ fileId: this.documentId, linesPerSlide }))
        return void this.steps.undo.push(before)
    }
    this.change((held) => {
      const segments = segmentsOfSong(songOf(held, ''), segmentsOfSlides(held.slides), {
        linesPerSlide,
        keepsBreaks: false,
      })
      return { ...this.withSegments(held, segments), linesPerSlide }
    })
  }

  private applyRawChordPro(text: string): void {
    const parsedSong = parseChordProSong(text)
    const { linesPerSlide } = displaySettingsOf(findDocument(get(), this.documentId))
    this.change((held) => {
      const segments = segmentsOfSong(parsedSong, segmentsOfSlides(held.slides), { linesPerSlide, keepsBreaks: true })
      const { needsLyrics: _given, ...song } = { ...held.song, ...buildSongBlock({}, parsedSong.metadata, []) }
      const next = { ...this.withSegments(held, segments), song: { ...song, key: song.key || held.song.key } }
      const { arrangement } = parsedSong.metadata
      const isNewOrder = arrangement && arrangement !== songOf(held, '').metadata.arrangement
      return isNewOrder ? withSequence(next, sequenceOf(parsedSong.metadata)) : next
    })
  }

  /** With its chords in square brackets, so that they are cut and pasted with their words. */
  private selectedChart(): string {
    const { doc, selection } = this.editor.state
    const { chords } = chordLayerOf(this.editor.state)
    const lines: string[] = []
    doc.nodesBetween(selection.from, selection.to, (node, pos) => {
      const [from, to] = [Math.max(selection.from, pos + 1), Math.min(selection.to, pos + node.nodeSize - 1)]
      const own = chords.filter(
        (one) => one.pos >= from && (one.pos < to || one.pos === pos + node.nodeSize - 1) && one.pos <= to,
      )
      const line = {
        id: '',
        lyrics: doc.textBetween(from, Math.max(from, to)),
        chords: own.map((one) => ({ ...one, position: one.pos - from })),
      }
      lines.push(lineToChordPro(line))
      return false
    })
    return lines.join('\n')
  }

  private handleChordProPaste(data: DataTransfer | null): boolean {
    const text = data?.getData('text/plain') ?? ''
    if (isWholeChart(text) && !data!.getData('text/html').includes('data-pm-slice')) {
      this.applyRawChordPro(text)
      return true
    }
    if (!/\n|\[[A-G]/.test(text)) return false
    const { tr, schema } = this.editor.state
    const segments = segmentsOfSong(parseChordProSong(text), [], { linesPerSlide: Infinity, keepsBreaks: false })
    const { json, decorations } = buildSongDocument(segments)
    const { content } = schema.nodeFromJSON(json)
    this.editor.view.dispatch(
      tr.replaceSelection(new Slice(content, content.firstChild!.type.name === 'heading' ? 0 : 1, 1)),
    )
    // Counted from the end, where the cursor stands: a heading at the start may have split the line.
    const shift = this.editor.state.selection.to - (content.size - 1)
    const pasted = decorations.map((chord) => ({ ...chord, pos: chord.pos + shift }))
    const chords = [...chordLayerOf(this.editor.state).chords, ...pasted]
    this.editor.view.dispatch(withChords(this.editor.state.tr, { chords }).scrollIntoView())
    return true
  }

  flush = (): void => this.applying.flush()

  step(direction: 'undo' | 'redo'): boolean {
    this.flush()
    const wanted = this.steps[direction].pop()
    if (!wanted) return true
    this.steps[direction === 'undo' ? 'redo' : 'undo'].push(this.read())
    this.write(wanted)
    this.showSlides()
    return true
  }
  canStep = (direction: 'undo' | 'redo'): boolean =>
    this.steps[direction].length > 0 || (direction === 'undo' && this.applying.isWaiting())

  readSource(): string {
    this.flush()
    return songToChordProText(songOf(this.read(), this.title()))
  }
  writeSource(text: string): void {
    saveState.markDirty(this.documentId)
    this.applying.restart(() => this.applyRawChordPro(text), delaysMs.source)
  }

  destroy(): void {
    this.flush()
    this.stopFollowing()
    setCaretSlide(null)
    this.editor.destroy()
  }
}
