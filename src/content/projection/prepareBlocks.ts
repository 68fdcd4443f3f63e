import type { ContentBlock, ContentSlice, ContentSource } from '../../model/records.ts'
import type { Span } from '../pour/wordTokens.ts'
import { markPolicy, reanchorRange } from './reanchor.ts'

export type DegradedFlag =
  | 'unknown-role'
  | 'theme-missing'
  | 'slot-degraded'
  | 'unknown-block-kind'
  | 'mark-dropped'
  | 'below-legibility-floor'
  | 'overflow-truncated'
  | 'font-substituted'
  | 'font-unpinned'

/** A block with the text that slides may show; `segments` are the parts of its own text that this is made of. */
export interface PreparedBlock extends ContentBlock {
  segments: Span[]
}
/** A piece of a prepared block's text. */
export interface Unit extends Span {
  block: PreparedBlock
}
export const wholeUnit = (block: PreparedBlock): Unit => ({ block, start: 0, end: block.text.length })
export const textOfUnit = ({ block, start, end }: Unit): string => block.text.slice(start, end)
/** An empty line of a song keeps its place: it may bear chords, or be all that a new slide has yet. */
export const isShownUnit = (unit: Unit): boolean =>
  textOfUnit(unit).trim() !== '' || (unit.block.kind === 'line' && unit.block.group !== undefined && !unit.block.text)
export function trimUnit(unit: Unit): Unit {
  const text = textOfUnit(unit)
  const start = unit.start + text.length - text.trimStart().length
  return { ...unit, start, end: start + text.trim().length }
}

export const toVisibleOffset = ({ segments }: PreparedBlock, offset: number): number =>
  segments.reduce((sum, { start, end }) => sum + Math.max(0, Math.min(end, offset) - start), 0)
function toSourceOffset({ segments }: PreparedBlock, visible: number): number {
  let rest = visible
  for (const { start, end } of segments) {
    if (rest < end - start) return start + rest
    rest -= end - start
  }
  return segments.at(-1)?.end ?? 0
}
/** Its offsets count in the source's texts. */
export function sliceOfUnits(units: readonly Unit[]): ContentSlice {
  const [first, last] = [units[0]!, units.at(-1)!]
  return {
    from: first.block.id,
    to: last.block.id,
    ...(first.block.text.slice(0, first.start).trim() && { fromOffset: toSourceOffset(first.block, first.start) }),
    ...(last.block.text.slice(last.end).trim() && { toOffset: toSourceOffset(last.block, last.end) }),
  }
}

const knownKinds = 'line verse paragraph sentence text point item heading reference field'.split(' ')

function orderedBlocks({ blocks = [], flow }: ContentSource): ContentBlock[] {
  const first = (flow?.order ?? []).flatMap((id) => blocks.find((block) => block.id === id) ?? [])
  return [...new Set([...first, ...blocks])].filter(({ id }) => !flow?.excluded?.includes(id))
}

function withoutRanges(block: ContentBlock, hidden: readonly Span[]): PreparedBlock {
  const segments: Span[] = []
  let from = 0
  for (const { start, end } of [...hidden.toSorted((a, b) => a.start - b.start), { start: Infinity, end: 0 }]) {
    if (start > from) segments.push({ start: from, end: Math.min(start, block.text.length) })
    from = Math.max(from, end)
  }
  return { ...block, segments, text: segments.map(({ start, end }) => block.text.slice(start, end)).join('') }
}

/** The blocks in the order in which they are shown, without what is hidden. */
export function prepareBlocks(source: ContentSource, flags: Set<DegradedFlag>): PreparedBlock[] {
  if (source.blocks?.some(({ kind }) => !knownKinds.includes(kind))) flags.add('unknown-block-kind')
  const hiding = [...(source.marks ?? []).filter(({ type }) => type === 'hidden'), ...(source.flow?.hidden ?? [])]
  return orderedBlocks(source).flatMap((block) => {
    const ranges = hiding
      .filter(({ blockId }) => blockId === block.id)
      .map(({ anchor }) => reanchorRange(block.text, anchor))
    if (ranges.some(({ rung }) => markPolicy({ type: 'hidden' }, rung) === 'fail-closed')) {
      flags.add('mark-dropped')
      return []
    }
    const prepared = withoutRanges(block, ranges)
    return ranges.length && !prepared.text.trim() ? [] : prepared
  })
}

/** What lies before, within and after a slice; null when the units don't hold it. */
export function cutAtSlice(
  units: readonly Unit[],
  slice: ContentSlice,
): [before: Unit[], within: Unit[], after: Unit[]] | null {
  const [from, to] = [slice.from, slice.to].map((id) => units.findIndex(({ block }) => block.id === id)) as [
    number,
    number,
  ]
  if (from < 0 || to < from) return null
  const [first, last] = [units[from]!, units[to]!]
  const start = Math.max(first.start, toVisibleOffset(first.block, slice.fromOffset ?? 0))
  const end = Math.min(last.end, toVisibleOffset(last.block, slice.toOffset ?? Infinity))
  const within = units
    .slice(from, to + 1)
    .map((unit) => ({ ...unit, ...(unit === first && { start }), ...(unit === last && { end }) }))
  const worded = (...some: Unit[]) => some.filter((unit) => textOfUnit(unit).trim())
  return [
    [...units.slice(0, from), ...worded(trimUnit({ ...first, end: start }))],
    within.filter(isShownUnit),
    [...worded(trimUnit({ ...last, start: end })), ...units.slice(to + 1)],
  ]
}
