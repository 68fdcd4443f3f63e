import type { Layer } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { ContentBlock, ContentMark, ContentSlice, ContentSource } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { songLinesOf } from '../pour/lyricRows.ts'
import { isChordLine } from '../songs/chords.ts'
import { anchorAt } from './reanchor.ts'

export interface LyricLine {
  lyrics?: string | undefined
  chords?:
    | readonly { chord?: string; position?: number; offsetX?: number; anchorWord?: string; offsetWithinWord?: number }[]
    | undefined
}
export interface LyricSection {
  id?: string | undefined
  /** Its heading, such as "Verse 1". */
  type: string
  lines: readonly LyricLine[]
}
export interface SourceSection {
  sectionId: string
  name: string
  /** "verse" for every verse. */
  type: string
  blockIds: string[]
}

const slugOf = (name: string) =>
  name
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join('-') ?? 'section'

export function chordMarksForLine({ chords = [] }: LyricLine, blockId: string, text: string): ContentMark[] {
  return chords.map(({ chord = '', position = 0, offsetX, anchorWord, offsetWithinWord = 0 }, index) => ({
    id: `${blockId}#c${index}`,
    type: 'chord',
    blockId,
    value: chord,
    ...(offsetX && { offsetX }),
    anchor: { ...anchorAt(text, position), ...(anchorWord && { anchorWord, offsetWithinWord }) },
  }))
}

function sectionBlocks({ type: group, lines }: LyricSection, prefix: string) {
  const marks: ContentMark[] = []
  const blockOf = (text: string, ordinal: number): ContentBlock => ({
    id: `${prefix}:${ordinal}`,
    kind: 'line',
    text,
    group,
    ordinal,
  })
  // A line of chords alone stays an empty line with its chords: as words they would be shown to the congregation.
  const blocks = lines.map((line, ordinal) => {
    const block = blockOf(line.lyrics?.trim() ? line.lyrics : '', ordinal)
    if (!isChordLine(block.text)) marks.push(...chordMarksForLine(line, block.id, block.text))
    return block
  })
  return { blocks: blocks.length ? blocks : [blockOf('', 0)], marks }
}

/** A song as words to project: a block for each line, a mark for each chord, a new slide for each section. */
export function buildLyricsContentSource(
  songSections: readonly LyricSection[],
  lang: string,
  options: { streamId?: string | undefined; origin?: string; linesPerSlide?: number | undefined } = {},
): { source: ContentSource; sections: SourceSection[] } {
  const { streamId = `song-${generateUuid()}`, origin = 'import', linesPerSlide } = options
  const built = songSections.map((section, at) => sectionBlocks(section, `${at}-${slugOf(section.type)}`))
  const marks = built.flatMap((section) => section.marks)
  const slideBreaks = built.map(({ blocks }) => ({ blockId: blocks[0]!.id, anchor: { start: 0, end: 0 } }))
  const flow = { slideBreaks, ...(linesPerSlide !== undefined && { linesPerSlide: Math.max(0, linesPerSlide) }) }
  const blocks = built.flatMap((section) => section.blocks)
  return {
    source: {
      v: 1,
      role: 'lyrics',
      blocks,
      lang,
      streamId,
      origin,
      ...(marks.length && { marks }),
      ...(built.length && { flow }),
    },
    sections: songSections.map(({ id, type }, at) => ({
      sectionId: id || `section-${slugOf(type)}`,
      name: type,
      type: type.toLowerCase().replace(/\s*\d+$/, ''),
      blockIds: built[at]!.blocks.map((block) => block.id),
    })),
  }
}

/** The section in which a slice begins; `key` tells two sections of one name apart. Null for words that are no song. */
export function sectionOfSlice(
  source: ContentSource,
  slice: ContentSlice | undefined,
): { key: string; name: string } | null {
  const blocks = source.blocks ?? []
  const at = blocks.findIndex(({ id }) => id === slice?.from)
  const name = blocks[at]?.group
  if (name === undefined || (!name && source.role !== 'lyrics')) return null
  const breaks = new Set(source.flow?.slideBreaks?.map(({ blockId }) => blockId))
  let first = at
  while (!breaks.has(blocks[first]!.id) && blocks[first - 1]?.group === name) first--
  return { key: blocks[first]!.id, name }
}

/** The slides of a stream are laid out from one template, and no two slides of a file may share a layer's id. */
export const withLayerIdPrefix = (layers: readonly Layer[], prefix: string): Layer[] =>
  remapLayerIds(layers, new Map(layers.map(({ id }) => [id, `${prefix}_${id}`])))
export const findSpineLayer = (layers: readonly Layer[]): Layer | undefined =>
  layers.find((layer) => layer.spineOrigin) ?? layers.find((layer) => layer.type === 'text')

/** Copies of a projected song slide's layers, whose main text knows its lines and its section. */
export function stampSongLines(
  layers: readonly Layer[],
  section?: { id: string; name: string } | null,
  prefix?: string,
): Layer[] {
  const copies = prefix ? withLayerIdPrefix(layers, prefix) : layers.map((layer) => ({ ...layer }))
  const spine = findSpineLayer(copies)
  if (!spine?.text) return copies
  const own = songLinesOf(spine.text)
  const lines = resolveTextContent(spine.text.content).split('\n')
  const songLines = own?.length ? own : lines.map((lyrics, at) => ({ id: `${spine.id}-l${at}`, lyrics, chords: [] }))
  spine.text = { ...spine.text, songLines, ...(section && { sectionId: section.id, sectionName: section.name }) }
  return copies
}
