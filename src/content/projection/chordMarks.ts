import type { ContentSource } from '../../model/records.ts'
import type { LayerSongLine } from '../pour/lyricRows.ts'
import type { PackedSlide } from './packText.ts'
import { toVisibleOffset, type DegradedFlag } from './prepareBlocks.ts'
import { markPolicy, reanchorRange } from './reanchor.ts'

/** The slide's lines with the chords that stand over its words; null when there are none. */
export function placeChordMarks(
  layerId: string,
  packed: PackedSlide,
  source: ContentSource,
  flags: Set<DegradedFlag>,
): LayerSongLine[] | null {
  const chords = (source.marks ?? []).flatMap((mark) => {
    if (mark.type === 'hidden' || mark.type === 'note') return []
    if (mark.type !== 'chord') flags.add('mark-dropped')
    const unit = packed.units.find(({ block }) => block.id === mark.blockId)
    if (mark.type !== 'chord' || !unit) return []
    const { text } = source.blocks!.find(({ id }) => id === mark.blockId)!
    const { start, rung } = reanchorRange(text, mark.anchor)
    const isOmitted = text !== '' && markPolicy(mark, rung) === 'omit'
    if (isOmitted) flags.add('mark-dropped')
    const offset = toVisibleOffset(unit.block, start)
    if (isOmitted || offset < unit.start || offset > unit.end) return []
    return {
      id: mark.id,
      chord: mark.value ?? '',
      position: unit.at + offset - unit.start,
      ...(mark.offsetX && { offsetX: mark.offsetX }),
    }
  })
  if (!chords.length) return null
  chords.sort((a, b) => a.position - b.position || a.id.localeCompare(b.id, 'en', { numeric: true }))
  let next = 0
  return packed.text.split('\n').map((lyrics, number) => {
    const from = next
    next += lyrics.length + 1
    const own = chords.filter(({ position }) => position >= from && position < next)
    return {
      id: `${layerId}-l${number}`,
      lyrics,
      chords: own.map((one) => ({ ...one, position: one.position - from })),
    }
  })
}
