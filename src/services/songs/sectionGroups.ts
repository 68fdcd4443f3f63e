import { sectionBaseName, sectionTypeOf } from '../../content/songs/sectionNames.ts'
import { createSlideGroup, loadSlideGroups, type SlideGroup } from '../projectFolder/library/slideGroups.ts'
import { generateUuid } from '../../model/ids.ts'

const newGroupColors = ['#ef6c00', '#5c6bc0', '#d81b60', '#00897b', '#7cb342', '#8e24aa']
const plain = (name: string) => sectionTypeOf(name).replace(/[\s-]+/g, '')

const squeezed = (name: string) => name.toLowerCase().replace(/[\s-]+/g, '')
/** "Verse 2" is a verse, also after that group was given another name. */
export const groupOfSection = (groups: readonly SlideGroup[], sectionName: string): SlideGroup | undefined =>
  groups.find(({ name }) => squeezed(name) === squeezed(sectionName)) ??
  groups.find(({ name }) => squeezed(name) === plain(sectionName)) ??
  groups.find(({ id }) => squeezed(id) === plain(sectionName))

/** "Verse 2 (1/2)" as "Stanza 2 (1/2)" once its group is called that. A name of somebody's own stays. */
export function nameInGroup(name: string, group: SlideGroup | undefined): string {
  const base = sectionBaseName(name.replace(/\s*\(\d+\/\d+\)$/, ''))
  const isRenamed =
    group && squeezed(group.id) === plain(base) && ![squeezed(base), plain(base)].includes(squeezed(group.name))
  return isRenamed ? group.name + name.trim().slice(base.length) : name
}

/** How the workspace wants these sections called and coloured in ProPresenter, by their own names. */
export async function exportedGroupLooks(sectionNames: readonly string[]) {
  const { groups } = await loadSlideGroups()
  const colors = new Map<string, string>()
  const names = new Map<string, string>()
  for (const section of sectionNames) {
    const group = groupOfSection(groups, section)
    if (group?.exportColor) colors.set(section, group.exportColor)
    const name = nameInGroup(section, group)
    if (name !== section) names.set(section, name)
  }
  return { groupColors: Object.fromEntries(colors), groupNames: Object.fromEntries(names) }
}

/** The id of the workspace's group for a section, made when there is none. A song is worth more than its colours. */
export async function findOrCreateSectionGroup(sectionName: string): Promise<string | undefined> {
  const wanted = plain(sectionName)
  if (!wanted) return undefined
  const { groups } = await loadSlideGroups()
  const known = groupOfSection(groups, sectionName)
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
