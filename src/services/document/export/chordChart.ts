/*
 * Lays out a song as a chord chart in PDF, with one file for each requested key and capo. Chart
 * holds the current page, column and cursor; writing a line moves the cursor down, and makeRoom
 * goes on to the next column or page before a block would run into the foot. The title has to be
 * written first, since it sets where the columns begin, and the footers last, since they need the
 * number of pages. Chords are placed by letter count, which works because they and the lyrics
 * share a font of fixed width.
 */
import type { PDFPage } from '@cantoo/pdf-lib'
import { isEmptyLine, type Song, type SongLine, type SongMetadata } from '../../../content/songs/song.ts'
import { transposeSong } from '../../../content/songs/transpose.ts'
import { loadLicenses } from '../../app/licensesService.ts'
import { packFiles } from '../../projectFolder/packages/archive.ts'
import { ChartPen, type Lettering } from './chartPen.ts'

/**
 * In points, upright; landscape swaps the two.
 */
const paperSizes = { letter: [612, 792], a4: [595.28, 841.89], legal: [612, 1008] } as const
const typeScales = {
  small: { title: 12, subtitle: 7, text: 8, footer: 6, lineHeight: 1.15 },
  medium: { title: 14, subtitle: 8, text: 9, footer: 7, lineHeight: 1.2 },
  large: { title: 16, subtitle: 9, text: 10, footer: 8, lineHeight: 1.25 },
}
export interface ChartOptions {
  paperSize: keyof typeof paperSizes
  orientation: 'portrait' | 'landscape'
  showChords: boolean
  showSectionHeaders: boolean
  columns: 1 | 2
  fontSize: keyof typeof typeScales
}
/**
 * The bottom limit is larger than the margin to leave room for the footers.
 */
const [margin, bottomLimit, gutter] = [36, 54, 24]
/** Of the font size, as all of Courier's letters are. */
const letterWidth = 0.6

export function chordLineText({ lyrics, chords }: SongLine): string {
  // Each chord is padded out to its position: Am at 0 and F at 5 give "Am   F". When the one
  // before reaches too far, the next moves right, so C at 0 and G7 at 1 give "C G7".
  const sorted = chords.toSorted((a, b) => a.position - b.position)
  // Two that touch would be read as one chord.
  const line = sorted.reduce((text, { chord, position }) => (text ? `${text} ` : '').padEnd(position) + chord, '')
  // Without chords the text stays empty, which writeLine takes as no chord line.
  return line && line.padEnd(lyrics.length)
}

/** Between words, each chord staying above its letter. */
export function wrapSongLine(line: SongLine, letters: number): SongLine[] {
  const { lyrics, chords } = line
  if (lyrics.trimEnd().length <= letters) return [line]
  // Cuts after the last space that still fits, or in mid-word if there is none. "Amazing grace how
  // sweet" at 15 letters is cut at 14, and a chord at 14 starts the next line at 0. The count must
  // be at least 1, or the rest would never get shorter.
  const cut = lyrics.lastIndexOf(' ', letters) + 1 || letters
  const later = chords
    .filter(({ position }) => position >= cut)
    .map((chord) => ({ ...chord, position: chord.position - cut }))
  const first = { ...line, lyrics: lyrics.slice(0, cut), chords: chords.filter(({ position }) => position < cut) }
  return [first, ...wrapSongLine({ ...line, lyrics: lyrics.slice(cut), chords: later }, letters)]
}

/**
 * Empty parts and a capo of 0 drop out, while a missing time signature reads 4/4. Key G, tempo 72
 * and capo 2 give "[G, 72 bpm, 4/4, Capo 2]".
 */
const buildPcoHeaderBracket = ({ key, tempo, timeSignature, capo }: SongMetadata) =>
  `[${[key, tempo && `${tempo} bpm`, timeSignature || '4/4', capo && `Capo ${capo}`].filter(Boolean).join(', ')}]`

class Chart {
  private readonly pen: ChartPen
  private readonly metadata: SongMetadata
  private readonly options: ChartOptions
  private readonly type: (typeof typeScales)['medium']
  private readonly paper: [width: number, height: number]
  private readonly columnWidth: number
  private page: PDFPage
  private y = margin
  /**
   * Where a new column starts: below the title block on the first page, at 72 on later ones.
   */
  private columnTop = margin
  private column = 0

  constructor(pen: ChartPen, metadata: SongMetadata, options: ChartOptions) {
    const [width, height] = paperSizes[options.paperSize]
    this.pen = pen
    this.metadata = { ...metadata, title: metadata.title || 'Untitled Song' }
    this.options = options
    this.type = typeScales[options.fontSize]
    this.paper = options.orientation === 'landscape' ? [height, width] : [width, height]
    // Letter paper upright with two columns gives (612 - 72 - 24) / 2 = 258 points for each.
    this.columnWidth = (this.paper[0] - 2 * margin - gutter * (options.columns - 1)) / options.columns
    this.page = pen.addPage(...this.paper)
  }

  private band(y: number, height: number, grey: number): void {
    this.pen.band(this.page, { x: margin - 8, y, width: this.paper[0] - 2 * margin + 16, height }, grey)
  }
  /** The cursor is the line's top; `step` is how far it moves. */
  private line(text: string, look: Lettering, step = look.size * this.type.lineHeight): void {
    this.pen.write(this.page, text, margin + this.column * (this.columnWidth + gutter), this.y + look.size - 2, look)
    this.y += step
  }

  private makeRoom(height: number): void {
    if (this.y + height <= this.paper[1] - bottomLimit) return
    // With two columns, 0 goes to 1 on the same page and 1 goes back to 0, which opens a new page.
    // With one column every overflow opens a page.
    this.column = (this.column + 1) % this.options.columns
    if (!this.column) {
      const { title, arrangement } = this.metadata
      this.page = this.pen.addPage(...this.paper)
      this.band(32, 24, 232)
      this.pen.write(this.page, [title, arrangement].filter(Boolean).join(' - '), margin, 40 + this.type.subtitle, {
        face: 'sansBold',
        size: this.type.subtitle + 1,
      })
      this.band(60, 0.5, 180)
      this.columnTop = 72
    }
    this.y = this.columnTop
  }

  writeTitle(): void {
    // The artist stands in only when the author is undefined.
    const { title, performer, author = this.metadata.artist, arrangement } = this.metadata
    const { title: large, subtitle: small } = this.type
    const byline = [performer && `[${performer}]`, author && `by ${author}`].filter(Boolean).join(' ')
    // Drawn before the text, which would otherwise be covered. Its height follows the same
    // conditions as the lines below, so a new line there needs its share here.
    this.band(this.y - 4, large + 12 + (byline ? small + 2 : 0) + (arrangement ? small + 4 : 0), 232)
    this.line(`${title}  ${buildPcoHeaderBracket(this.metadata)}`, { face: 'sansBold', size: large }, large + 4)
    if (byline) this.line(byline, { face: 'sans', size: small, grey: 68 }, small + 2)
    if (arrangement) this.line(arrangement, { face: 'sansBoldItalic', size: small }, small + 4)
    this.band(this.y + 4, 0.5, 180)
    // A second column on this page then starts level with the first, not beside the title.
    this.columnTop = this.y += 16
  }

  private writeLine(line: SongLine): void {
    const { text: size, lineHeight } = this.type
    const chords = this.options.showChords ? chordLineText(line) : ''
    if (!chords && !line.lyrics.trim()) return void (this.y += 4)
    // Room for chords and words is claimed together, so that a break never parts them.
    this.makeRoom((chords ? 2 : 1) * size * lineHeight)
    if (chords) this.line(chords, { face: 'monoBold', size })
    if (line.lyrics.trim()) this.line(line.lyrics, { face: 'mono', size })
  }

  writeSections({ sections }: Song): void {
    const { text: size, lineHeight } = this.type
    // A comment section without any lines is left out too, since every holds for an empty list.
    const printed = sections.filter(({ type, lines }) => type.toLowerCase() !== 'comment' || !lines.every(isEmptyLine))
    if (!printed.length)
      this.line('No content yet. Add lyrics and chords to your chord chart.', { face: 'mono', size, grey: 102 })
    for (const [at, { type, lines }] of printed.entries()) {
      if (at) this.y += 8
      if (type && this.options.showSectionHeaders) {
        // With its first line, so that no name stands alone at the foot of a column.
        this.makeRoom(3 * size * lineHeight + 8)
        this.line(type, { face: 'monoBold', size }, size * lineHeight + 2)
      }
      // At medium size a letter is 5.4 points wide, so a column of 258 points takes 47.
      const letters = Math.floor(this.columnWidth / (letterWidth * size))
      for (const line of lines.flatMap((whole) => wrapSongLine(whole, letters))) this.writeLine(line)
    }
  }

  writeFooters(licence: string | undefined): void {
    const [[width, height], pages] = [this.paper, this.pen.pages()]
    const { ccli, copyright } = this.metadata
    const look = { face: 'sans', size: this.type.footer, grey: 128 } as const
    pages.forEach((page, at) => {
      if (ccli) this.pen.write(page, `CCLI Song # ${ccli}`, margin, height - 24, look)
      this.pen.write(page, `Page ${at + 1} of ${pages.length}`, width - margin, height - 24, {
        ...look,
        align: 'right',
      })
    })
    const rights = [copyright, licence && `CCLI License # ${licence}`].filter((line) => !!line)
    const small = { ...look, size: look.size - 1, align: 'center' } as const
    // The current page is the last one by now, so the rights appear only there.
    rights.forEach((line, at) => this.pen.write(this.page, line!, width / 2, height - 22 + look.size * (at + 1), small))
  }
}

async function drawChordChart(song: Song, options: ChartOptions): Promise<Uint8Array<ArrayBuffer>> {
  const [pen, { ccli }] = await Promise.all([ChartPen.create(), loadLicenses()])
  const chart = new Chart(pen, song.metadata, options)
  chart.writeTitle()
  chart.writeSections(song)
  chart.writeFooters(ccli)
  return pen.finish()
}

/** One PDF, or an archive with one for each key and capo. */
export async function exportChordChartVersions(
  song: Song,
  options: ChartOptions & { filename: string; versions: readonly { playKey: string; capoFret: number }[] },
): Promise<{ blob: Blob; filename: string }> {
  const stem = options.filename.replace(/\.pdf$/i, '')
  const files: Record<string, Uint8Array<ArrayBuffer>> = {}
  for (const { playKey, capoFret: capo } of options.versions) {
    const played = playKey === song.metadata.key ? song : transposeSong(song, playKey)
    // A version without a capo keeps the song's own only in the original key. For a song in G with
    // capo 2, G with 0 still prints capo 2, and A with 0 prints none.
    const metadata = { ...played.metadata, capo: capo || (played === song ? song.metadata.capo : 0) }
    // The name carries the version's capo, not the printed one. Two versions with the same key and
    // capo share a name, and the later replaces the earlier.
    files[`${stem}_${capo ? `Capo${capo}` : ''}${playKey}.pdf`] = await drawChordChart({ ...played, metadata }, options)
  }
  // Counted after equal names have merged; an empty list of versions gives an archive without
  // files.
  const [only, ...others] = Object.entries(files)
  if (only && !others.length) return { blob: new Blob([only[1]], { type: 'application/pdf' }), filename: only[0] }
  return { blob: await packFiles(files), filename: `${stem}.zip` }
}
