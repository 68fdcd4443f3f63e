import { hasLyrics, isEmptyLine, type SongLine, type SongSection } from '../../../content/songs/song.ts'
import type { Size } from '../../../layers/mask.ts'
import { applyTextCase } from '../../../text/listsAndCase.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { white, type Rgb } from '../colors.ts'
import type { Box, Chord, ProPresenterSlideInput, ProPresenterTextLayer } from './buildInput.ts'
import { buildProPresenterPresentation } from './buildPresentation.ts'

export interface SongTextStyle {
  fontFamily?: string
  fontSize?: number
  fontWeight?: string
  color?: Rgb
  alignment?: 'left' | 'center' | 'right'
  verticalAlignment?: 'top' | 'middle' | 'bottom'
  box?: Box
  textCase?: string
}
/** The lines of one slide. */
export interface SongChunk {
  sectionName: string
  lines: readonly SongLine[]
}
export interface SongPresentationInput {
  songTitle: string
  /** A new one when absent. */
  uuid?: string | undefined
  sections: readonly SongSection[]
  /** In place of cutting the sections. */
  slideChunks?: readonly SongChunk[]
  linesPerSlide: number
  canvasSize?: Size
  ccli?: { author?: string; ccliNumber?: string; copyright?: string }
  /** Names of groups. */
  arrangement?: readonly string[]
  musicKey?: string
  textStyle?: SongTextStyle
  groupColors?: Record<string, string>
  /** For sections whose group is called otherwise. */
  groupNames?: Record<string, string>
}

const closingGroup = 'Blank'

function cutIntoChunks(sections: readonly SongSection[], linesPerSlide: number): SongChunk[] {
  const size = Math.max(1, Math.floor(linesPerSlide) || 2)
  return sections.flatMap(({ type: sectionName, lines: all }) => {
    const lines = all.filter((line) => !isEmptyLine(line))
    const count = Math.ceil(lines.length / size)
    return Array.from({ length: count }, (_chunk, at) => ({
      sectionName,
      lines: lines.slice(at * size, (at + 1) * size),
    }))
  })
}

/** Charts pad their words with blanks to make room for chords. */
const normalize = (lyrics: string) => lyrics.replace(/\s+/g, ' ')

function wordsOf({ lines }: SongChunk, textCase: string | undefined): { text: string; chords: Chord[] } {
  const sung = lines.filter(hasLyrics)
  if (!sung.length) return { text: ' ', chords: lines.flatMap((line) => line.chords) }
  const shown = (lyrics: string) => applyTextCase(normalize(lyrics.trimStart()), textCase)
  let start = 0
  const chords = sung.flatMap(({ lyrics, chords: own }) => {
    const placed = own.map(({ chord, position }) => ({
      chord,
      position: start + shown(lyrics.slice(0, position)).length,
    }))
    start += shown(lyrics).length + 1
    return placed
  })
  return { text: sung.map(({ lyrics }) => shown(lyrics)).join('\n'), chords }
}

function lookOf(style: SongTextStyle, { width, height }: Size): Partial<ProPresenterTextLayer> {
  return {
    ...(style.box ?? { x: width * 0.1, y: height * 0.2, width: width * 0.8, height: height * 0.6 }),
    name: 'Lyrics',
    fontFamily: style.fontFamily ?? 'Helvetica',
    fontSize: style.fontSize ?? 60,
    fontWeight: style.fontWeight ?? 'normal',
    color: style.color ?? white,
    alignment: style.alignment ?? 'center',
    verticalAlign: style.verticalAlignment ?? 'top',
  }
}

/** Most licences ask that the copyright is shown, and ProPresenter shows these two fields. */
function creditOf(copyright = '') {
  const [, year, publisher] = /^\s*(?:copyright)?\s*(?:©|\(c\))?\s*(\d{4}\b)?[\s,]*(.*)$/is.exec(copyright)!
  return { publisher, copyrightYear: Number(year ?? 0) }
}

export function buildSongPresentation(input: SongPresentationInput): Uint8Array<ArrayBuffer> {
  const { songTitle, canvasSize = DEFAULT_CANVAS_SIZE, textStyle = {}, ccli, musicKey, groupColors } = input
  const chunks = input.slideChunks ?? cutIntoChunks(input.sections, input.linesPerSlide)
  const look = lookOf(textStyle, canvasSize)
  const slides = chunks
    .filter(({ lines }) => !lines.every(isEmptyLine))
    .map((chunk): ProPresenterSlideInput & { sectionName: string } => ({
      name: '',
      sectionName: chunk.sectionName || 'Group',
      slideData: { ...canvasSize, textLayers: [{ ...look, ...wordsOf(chunk, textStyle.textCase) }] },
    }))
  const { distinct, order } = withoutRepeats(slides)
  const sung = input.arrangement?.length ? input.arrangement : order
  return buildProPresenterPresentation({
    name: songTitle,
    uuid: input.uuid,
    slides: [...distinct, { name: '', sectionName: closingGroup, slideData: { ...canvasSize } }],
    arrangement: [...sung.filter((name) => name !== closingGroup), closingGroup],
    ccli: ccli && {
      songTitle,
      author: ccli.author,
      ccliNumber: ccli.ccliNumber,
      display: true,
      ...creditOf(ccli.copyright),
    },
    musicKey,
    groupColors,
    groupNames: input.groupNames,
  })
}

/**
 * Slides of one name share a group, and the arrangement plays that group whole. So a chorus that is written out twice is
 * kept once, and other words under a name that is taken get a number.
 */
function withoutRepeats(slides: readonly (ProPresenterSlideInput & { sectionName: string })[]) {
  const starts = [...slides.keys()].filter((at) => slides[at]!.sectionName !== slides[at - 1]?.sectionName)
  const written = new Map<string, string>()
  const distinct: ProPresenterSlideInput[] = []
  const order = starts.map((start, at) => {
    const run = slides.slice(start, starts[at + 1])
    const [base, content] = [run[0]!.sectionName, JSON.stringify(run)]
    let name = base
    for (let count = 2; (written.get(name) ?? content) !== content; count++) name = `${base} (${count})`
    if (!written.has(name)) distinct.push(...run.map((slide) => ({ ...slide, sectionName: name })))
    written.set(name, content)
    return name
  })
  return { distinct, order }
}
