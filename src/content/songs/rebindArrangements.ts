import { generateUuid } from '../../model/ids.ts'
import type { Arrangement } from '../../model/records.ts'
import {
  buildArrangementFromSequence,
  buildDefaultArrangement,
  deriveArrangementSections,
  resolveSlideIdsByName,
  type ArrangedSlide,
} from './arrangements.ts'
import { orderKeyOf } from '../../motion/timeline/spans.ts'

/** The sections that an arrangement plays: those that it names, else those that its slides belong to. */
export function playOrderOf(
  { sections, slideIds }: Pick<Arrangement, 'sections' | 'slideIds'>,
  slides: readonly ArrangedSlide[],
): string[] {
  if (sections?.length) return sections
  const all = deriveArrangementSections(slides)
  const places = slideIds.flatMap((id) => {
    const section = all.find((one) => one.slideIds.includes(id))
    return section ? { label: section.label, position: section.slideIds.indexOf(id) } : []
  })
  const goesOn = (index: number) =>
    places[index - 1]?.label === places[index]!.label && places[index - 1]!.position < places[index]!.position
  return places.filter((_place, index) => !goesOn(index)).map(({ label }) => label)
}

/** For each old slide, the new one that shows the same place of its section. */
function pairSlides(before: readonly ArrangedSlide[], after: readonly ArrangedSlide[]): Map<string, string> {
  const pairs = deriveArrangementSections(before).flatMap(({ label, slideIds }) => {
    const ids = resolveSlideIdsByName([label], after)
    const at = (index: number) => ids[Math.floor((index * ids.length) / slideIds.length)]!
    return ids.length ? slideIds.map((id, index) => [id, at(index)] as const) : []
  })
  return new Map(pairs)
}

/** Each arrangement keeps its timing, on the new slides. */
function carryArrangementTimelines(
  before: readonly Arrangement[],
  after: Arrangement[],
  newIds: Map<string, string>,
): Arrangement[] {
  return after.map((arrangement, index) => {
    const old = before[index]
    if (!old?.timeline) return arrangement
    const { timeline, slideIds } = old
    const cues = timeline.cues.map((cue) => ({ ...cue, slideId: newIds.get(cue.slideId) ?? cue.slideId }))
    // The same order under new ids is no edit: the timing keeps its clears.
    const orderKey = orderKeyOf(arrangement.slideIds)
    const isSameOrder =
      timeline.orderKey === orderKeyOf(slideIds) && orderKeyOf(slideIds.map((id) => newIds.get(id) ?? id)) === orderKey
    return { ...arrangement, timeline: { ...timeline, cues, ...(isSameOrder && { orderKey }) } }
  })
}

/** A song's arrangements after its slides were made anew. The first is the main one, which a sequence replaces. */
export function rebindArrangements(
  old: { arrangements: readonly Arrangement[]; slides: readonly ArrangedSlide[] },
  slides: readonly ArrangedSlide[],
  main: { sequence: readonly string[]; name?: string | null | undefined },
): Arrangement[] {
  const [first] = old.arrangements
  const rebound = old.arrangements.map((arrangement): Arrangement => {
    const sections = playOrderOf(arrangement, old.slides)
    return sections.length
      ? { ...arrangement, sections, slideIds: resolveSlideIdsByName(sections, slides) }
      : arrangement
  })
  const name = main.name || first?.name
  const built = buildArrangementFromSequence(slides, main.sequence, name, () => first?.id ?? generateUuid())
  const all = built ? [built, ...rebound.slice(1)] : rebound
  if (!all.length) return [buildDefaultArrangement(slides)].filter((one) => one !== null)
  return carryArrangementTimelines(old.arrangements, all, pairSlides(old.slides, slides))
}
