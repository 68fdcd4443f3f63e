import { sectionTypeOf } from '../../content/songs/sectionNames.ts'
import { loadSlideGroups, type SlideGroup } from '../../services/projectFolder/library/slideGroups.ts'

/** Finds the workspace's group for the name of a section: "Verse 2" is a verse. */
export async function sectionGroupFinder(): Promise<(sectionName: string) => SlideGroup | undefined> {
  const { groups } = await loadSlideGroups()
  const named = (name: string) => groups.find((group) => group.name.toLowerCase() === name)
  return (sectionName) => named(sectionName.toLowerCase()) ?? named(sectionTypeOf(sectionName))
}

export async function groupsOfImportedSlides<Slide extends { sectionGroup?: string }>(slides: readonly Slide[]) {
  const groupOf = await sectionGroupFinder()
  return slides.map((slide) => ({ ...slide, groupId: slide.sectionGroup && groupOf(slide.sectionGroup)?.id }))
}
