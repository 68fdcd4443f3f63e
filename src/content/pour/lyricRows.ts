import type { Layer, TextRecord } from '../../layers/layer.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { withWords } from './pourItem.ts'

/** One line of a text layer, with the chords above it. */
export interface LayerSongLine {
  id: string
  lyrics: string
  chords: { id: string; chord: string; position: number }[]
}
export const songLinesOf = (text: TextRecord | undefined): LayerSongLine[] | undefined =>
  text?.['songLines'] as LayerSongLine[] | undefined

const chordName = String.raw`[A-G][#b♯♭]?(?:maj|min|dim|aug|sus|add|no|[mM°ø+\d#b()-])*(?:/[A-G][#b♯♭]?)?|N\.C\.`
const chordMark = new RegExp(String.raw`\[(${chordName})\]`)

/** Null for a text without chords; "[Chorus]" is none. */
export function parseInlineChords(
  text: string,
  prefix = 'inline',
): { text: string; songLines: LayerSongLine[] } | null {
  if (!chordMark.test(text)) return null
  const songLines = text.split('\n').map((written, number) => {
    const line: LayerSongLine = { id: `${prefix}-l${number}`, lyrics: '', chords: [] }
    written.split(chordMark).forEach((piece, at) => {
      if (at % 2 === 0) line.lyrics += piece
      else line.chords.push({ id: `${line.id}-c${line.chords.length}`, chord: piece, position: line.lyrics.length })
    })
    return line
  })
  return { text: songLines.map(({ lyrics }) => lyrics).join('\n'), songLines }
}

/** How a box shows the coming slides under the current one. */
export interface LyricFlow {
  /** Share of the box's height at which the first row starts. */
  anchor: number
  dimOpacity: number
  showGroupLabels: boolean
  gap: number
  lookahead?: 'fill'
}
export const defaultLyricFlow: LyricFlow = { anchor: 0, dimOpacity: 0.45, showGroupLabels: true, gap: 28 }
/** The first row is the current slide, whose words are those of the box. */
export interface LyricRow {
  slideId: string
  label?: string | undefined
  source?: { text: TextRecord } | undefined
}
export interface LyricRowMeta {
  flowId: string
  rowId: string
  index: number
  part: 'lyric' | 'label'
}
/** The height of a text layer's words as they are laid out. */
export type HeightOf = (layer: Layer) => number

/** Null when not even the first line fits. */
function trimLyricLinesToHeight(layer: Layer, limit: number, heightOf: HeightOf) {
  const lines = resolveTextContent(layer.text?.content).split('\n')
  const songLines = songLinesOf(layer.text)
  for (let count = lines.length; count > 0; count--) {
    const kept = songLines?.length === lines.length ? songLines.slice(0, count) : undefined
    const trimmed = withWords(layer, { content: lines.slice(0, count).join('\n'), songLines: kept })
    const height = heightOf(trimmed)
    if (height > 0 && height <= limit) return { layer: trimmed, height }
  }
  return null
}

const labelScale = 0.5
function createGroupLabelLayer(lyric: Layer, label: string, y: number, opacity: number): Layer {
  const fontSize = Math.max(12, Math.round((lyric.text?.fontSize || 24) * labelScale))
  const words = { content: label, fontSize, fontWeight: 600, textCase: 'upper', letterSpacing: 0.08 }
  const { chordDisplay: _chords, ...text } = withWords(lyric, words).text!
  const place = { y, opacity, height: Math.ceil(fontSize * 1.3) }
  return { ...lyric, id: `${lyric.id}:label`, name: `${lyric.name} label`, ...place, text: text as TextRecord }
}

function rowLayer(box: Layer, { slideId, label, source }: LyricRow, index: number, flow: LyricFlow): Layer {
  const { content, structuredText, songLines } = index ? source!.text : box.text!
  const words = { content, structuredText, songLines, verticalAlign: 'top' as const, textFit: 'fit-box' }
  const { lyricFlow: _stacked, ...text } = withWords(box, words).text!
  const opacity = (box.opacity ?? 1) * (index ? flow.dimOpacity : 1)
  const name = `${box.name} · ${label || slideId}`
  return { ...box, id: `${box.id}:row:${index}:${slideId}`, name, opacity, text: text as TextRecord }
}

/** The current lines and, dimmed, as many of the coming ones as the box has room for. */
export function stackLyricRows(box: Layer, rows: readonly LyricRow[], heightOf: HeightOf): Layer[] {
  if (!box.text?.['lyricFlow'] || !rows.length) return [box]
  const flow = { ...defaultLyricFlow, ...(box.text['lyricFlow'] as Partial<LyricFlow>) }
  const stacked: (Layer & { lyricRow: LyricRowMeta })[] = []
  let [cursor, lastLabel] = [box.y + flow.anchor * box.height, '']
  for (const [index, row] of rows.entries()) {
    const whole = index === 0 || row.source?.text ? rowLayer(box, row, index, flow) : null
    const wholeHeight = whole ? heightOf(whole) : 0
    if (!whole || (index && !wholeHeight)) continue
    const isLabelled = flow.showGroupLabels && row.label && row.label !== lastLabel
    const label = isLabelled ? createGroupLabelLayer(whole, row.label!, cursor, whole.opacity * 0.75) : null
    const top = cursor + (label?.height ?? 0)
    const room = box.y + box.height - top
    const isLast = index > 0 && wholeHeight > room
    const shown = isLast ? trimLyricLinesToHeight(whole, room, heightOf) : { layer: whole, height: wholeHeight }
    const meta = { flowId: box.id, rowId: whole.id, index }
    if (shown && label) stacked.push({ ...label, lyricRow: { ...meta, part: 'label' } })
    if (shown)
      stacked.push({ ...shown.layer, y: top, height: Math.max(1, shown.height), lyricRow: { ...meta, part: 'lyric' } })
    if (isLast) break
    cursor = top + wholeHeight + flow.gap
    lastLabel = row.label ?? ''
  }
  return stacked
}
