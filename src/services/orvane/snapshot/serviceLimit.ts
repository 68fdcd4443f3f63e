import type { LiveSnapshot, SnapshotSlide } from './records.ts'
import { jsonBytes } from './variants.ts'

/** The service takes 400 KiB, with all that goes along. */
const SNAPSHOT_LIMIT_BYTES = 400_000
const SLIDES_BEFORE = 5

/**
 * Of a long presentation the service gets the slides around the given one, and of many overlays first those that are on.
 * The others go when the show comes near them.
 */
export function withinServiceLimit(
  snapshot: LiveSnapshot,
  slideId: string | undefined,
  shownOverlayIds: readonly string[] = [],
): LiveSnapshot {
  const { slides, overlaySlides = [], playOrder } = snapshot
  if (jsonBytes(snapshot) <= SNAPSHOT_LIMIT_BYTES) return snapshot
  const kept = new Set<string>()
  let room = SNAPSHOT_LIMIT_BYTES - jsonBytes({ ...snapshot, slides: [], overlaySlides: [] })
  const take = (wanted: SnapshotSlide[], roomLeft: number) => {
    for (const slide of wanted.filter(({ id }) => !kept.has(id))) {
      const size = jsonBytes(slide) + 1
      if (room - size < roomLeft) return
      room -= size
      kept.add(slide.id)
    }
  }
  const at = Math.max(
    0,
    slides.findIndex(({ id }) => id === slideId),
  )
  const first = Math.max(0, at - SLIDES_BEFORE)
  take([...slides.slice(at, at + 1), ...overlaySlides.filter(({ id }) => shownOverlayIds.includes(id))], -Infinity)
  take(overlaySlides, room / 2)
  take([...slides.slice(first), ...slides.slice(0, first)], 0)
  const isKept = ({ id }: SnapshotSlide) => kept.has(id)
  return {
    ...snapshot,
    slides: slides.filter(isKept),
    ...(snapshot.overlaySlides && { overlaySlides: overlaySlides.filter(isKept) }),
    ...(playOrder && { playOrder: playOrder.filter((id) => kept.has(id)) }),
  }
}
