import { sectionBaseName, sectionTypeOf } from '../../content/songs/sectionNames.ts'
import { createSlideGroup, loadSlideGroups } from '../projectFolder/library/slideGroups.ts'
import { generateUuid } from '../projectFolder/model/ids.ts'

const newGroupColors = ['#ef6c00', '#5c6bc0', '#d81b60', '#00897b', '#7cb342', '#8e24aa']
const plain = (name: string) => sectionTypeOf(name).replace(/[\s-]+/g, '')

/** The id of the workspace's group for a section, made when there is none. A song is worth more than its colours. */
export async function findOrCreateSectionGroup(sectionName: string): Promise<string | undefined> {
  const wanted = plain(sectionName)
  if (!wanted) return undefined
  const { groups } = await loadSlideGroups()
  const known = groups.find(({ name }) => name.toLowerCase().replace(/[\s-]+/g, '') === wanted)
  if (known) return known.id
  const displayColor = newGroupColors[groups.length % newGroupColors.length]!
  try {
    return (await createSlideGroup({ id: generateUuid(), name: sectionBaseName(sectionName), displayColor })).id
  } catch (error) {
    console.warn('[song] no slide group could be made for', sectionName, error)
    return wanted
  }
}

/** By section type; one after the other, so that no group is made twice. */
export async function groupsOfSections(
  sections: readonly { type: string }[],
): Promise<Map<string, string | undefined>> {
  const groups = new Map<string, string | undefined>()
  for (const { type } of sections)
    if (!groups.has(sectionTypeOf(type))) groups.set(sectionTypeOf(type), await findOrCreateSectionGroup(type))
  return groups
}
