import type { LiveSnapshot } from './records.ts'
import { jsonBytes } from './variants.ts'

/** The service takes 400 KiB, with all that goes along. */
const SNAPSHOT_LIMIT_BYTES = 400_000
const SLIDES_BEFORE = 5

/** Of a long presentation the service gets the slides around the given one. The others go when the show comes near them. */
export function withinServiceLimit(snapshot: LiveSnapshot, slideId: string | undefined): LiveSnapshot {
  const { slides, playOrder } = snapshot
  if (!slides.length || jsonBytes(snapshot) <= SNAPSHOT_LIMIT_BYTES) return snapshot
  const at = Math.max(
    0,
    slides.findIndex(({ id }) => id === slideId),
  )
  const first = Math.max(0, at - SLIDES_BEFORE)
  const kept = new Set([slides[at]!.id])
  let room = SNAPSHOT_LIMIT_BYTES - jsonBytes({ ...snapshot, slides: [slides[at]] })
  for (const slide of [...slides.slice(first), ...slides.slice(0, first)]) {
    if (kept.has(slide.id)) continue
    room -= jsonBytes(slide) + 1
    if (room < 0) break
    kept.add(slide.id)
  }
  return {
    ...snapshot,
    slides: slides.filter(({ id }) => kept.has(id)),
    ...(playOrder && { playOrder: playOrder.filter((id) => kept.has(id)) }),
  }
}
