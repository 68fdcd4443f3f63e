import { resolveArrangementSlides } from '../../../content/songs/arrangements.ts'
import type { PlayOrderEntry } from '../../../hooks/editorStore/consoleRecords.ts'
import type { HeskFile } from '../../../model/records.ts'

type Order = readonly PlayOrderEntry[]
export const isOverlayEntry = (entry: PlayOrderEntry): boolean => entry.tier === 'overlay'

export function buildPlayOrder(file: HeskFile, from: { projectId?: string; fileId?: string; arrangement?: string }) {
  const { projectId, fileId, arrangement } = from
  const own = file.slides.toSorted((a, b) => a.order - b.order)
  const inOrder = resolveArrangementSlides(own, file.arrangements, arrangement, file.id)
  return inOrder.map(({ id, name, designRole, groupId, tier }): PlayOrderEntry => ({
    id,
    name,
    ...(designRole && { designRole }),
    ...(groupId && { groupId }),
    ...(tier !== undefined && { tier }),
    ...(projectId && { projectId }),
    ...(fileId && { fileId }),
  }))
}

/** Where a slide stands: at the place asked for, else at the current one, else at its first; -1 when it isn't there. */
export function findPosition(
  order: Order,
  slideId: string | null,
  requested?: number | null,
  current?: number | null,
): number {
  const place = [requested, current].find((at) => typeof at === 'number' && order[at]?.id === slideId)
  return place ?? order.findIndex((entry) => entry.id === slideId)
}

/** The next or previous place that is no overlay; past an end it goes on at the other one when asked to loop. */
export function stepFrom(order: Order, from: number, step: 1 | -1, loops: boolean): number | null {
  for (let at = from + step; at >= 0 && at < order.length; at += step) if (!isOverlayEntry(order[at]!)) return at
  if (!loops) return null
  const places = order
    .map((entry, at) => ({ entry, at }))
    .filter(({ entry, at }) => !isOverlayEntry(entry) && at !== from)
  return places.at(step === 1 ? 0 : -1)?.at ?? null
}

/** After the slides changed: the same slide, else the one before it, so that "Next" goes on where it would have. */
export function movePlace(
  before: Order,
  after: Order,
  place: { slideId: string | null; index: number | null },
): { slideId: string | null; index: number | null } {
  const from = findPosition(before, place.slideId, place.index)
  for (let at = from; at >= 0; at--) {
    const index = findPosition(after, before[at]!.id, at)
    if (index >= 0) return { slideId: after[index]!.id, index }
  }
  return { slideId: null, index: null }
}
