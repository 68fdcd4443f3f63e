import type { StoreSlide } from '../../model/records.ts'
import { chunkName } from './plainSlides.ts'
import { readSongSlide } from './songSlides.ts'

/** Neighbours with one name are one section. */
export function groupBySection<Part extends { sectionName: string }>(parts: readonly Part[]): Part[][] {
  const groups: Part[][] = []
  for (const part of parts) {
    if (groups.at(-1)?.[0]!.sectionName === part.sectionName) groups.at(-1)!.push(part)
    else groups.push([part])
  }
  return groups
}

const sectionsOf = (slides: readonly StoreSlide[]) =>
  groupBySection(
    slides.flatMap((slide) => {
      const read = readSongSlide(slide)
      return read ? { sectionName: read.sectionName, slide } : []
    }),
  )

/** Sections that gained or lost a slide, or took another name, are counted anew: "Verse 1 (2/3)". */
export function countSectionSlides(slides: readonly StoreSlide[], before: readonly StoreSlide[] = []): StoreSlide[] {
  const keyOf = (group: { sectionName: string; slide: StoreSlide }[]) =>
    JSON.stringify([group[0]!.sectionName, group.map(({ slide }) => slide.id)])
  const unchanged = new Set(sectionsOf(before).map(keyOf))
  const names = new Map<StoreSlide, string>()
  for (const group of sectionsOf(slides).filter((one) => !unchanged.has(keyOf(one))))
    for (const [chunkIndex, { sectionName, slide }] of group.entries()) {
      const counted = group.length > 1 && { chunkIndex, chunkCount: group.length }
      names.set(slide, chunkName({ sectionName, ...counted }) || `Slide ${slides.indexOf(slide) + 1}`)
    }
  return slides.map((slide) =>
    (names.get(slide) ?? slide.name) === slide.name ? slide : { ...slide, name: names.get(slide)! },
  )
}
