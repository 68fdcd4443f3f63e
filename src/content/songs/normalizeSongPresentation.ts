import type { Arrangement, StoreSlide } from '../../model/records.ts'
import { buildArrangementFromSequence, buildDefaultArrangement } from './arrangements.ts'
import { hasSongLineForm, isSongPresentation, toSongLineSlides } from './songSlides.ts'

/** Gives a song that was made elsewhere, or by an older version, its song lines and an arrangement. */
export function normalizeSongPresentation(
  slides: StoreSlide[],
  arrangements: Arrangement[] = [],
  pcoSequence?: unknown,
): { slides: StoreSlide[]; arrangements: Arrangement[]; changed: boolean } {
  const hasLines = hasSongLineForm(slides)
  if (!isSongPresentation(slides) || (hasLines && arrangements.length)) return { slides, arrangements, changed: false }
  const converted = hasLines ? slides : toSongLineSlides(slides)
  if (arrangements.length) return { slides: converted, arrangements, changed: true }
  const sequence = Array.isArray(pcoSequence) ? pcoSequence.filter((step) => typeof step === 'string') : []
  const built = buildArrangementFromSequence(converted, sequence) ?? buildDefaultArrangement(converted)
  return { slides: converted, arrangements: built ? [built] : [], changed: true }
}
