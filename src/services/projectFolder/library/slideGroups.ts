import { SettingsRegistry } from '../../app/settingsRegistry.ts'
import { isRecord } from '../model/equality.ts'

/** Parts of a song and the like, by which slides are told apart at a glance. */
export interface SlideGroup {
  id: string
  name: string
  displayColor: string
  order: number
}
export interface SlideGroupsRegistry {
  groups: SlideGroup[]
}

const seedColors: readonly (readonly [name: string, color: string])[] = [
  ['Intro', '#f0b429'],
  ['Verse', '#2196f3'],
  ['Pre-Chorus', '#9c27b0'],
  ['Chorus', '#e53935'],
  ['Bridge', '#43a047'],
  ['Tag', '#00acc1'],
  ['Interlude', '#8d6e63'],
  ['Ending', '#78909c'],
]
const createSeed = (): SlideGroupsRegistry => ({
  groups: seedColors.map(([name, displayColor], order) => ({ id: name.toLowerCase(), name, displayColor, order })),
})

const registry = new SettingsRegistry<SlideGroupsRegistry>({
  fileName: 'groups.json',
  owner: 'slideGroupsService',
  createSeed,
  parse: (value) => (isRecord(value) && Array.isArray(value.groups) ? { ...value, groups: value.groups } : null),
})

export const loadSlideGroups = (): Promise<SlideGroupsRegistry> => registry.load()
export const subscribeSlideGroups = (listener: (registry: SlideGroupsRegistry) => void): (() => void) =>
  registry.subscribe(listener)

export async function createSlideGroup(group: Omit<SlideGroup, 'order'>): Promise<SlideGroup> {
  const { groups } = await registry.change((known) => {
    const order = Math.max(-1, ...known.groups.map((one) => one.order || 0)) + 1
    return { ...known, groups: [...known.groups, { ...group, order }] }
  })
  return groups.at(-1)!
}

export const findSlideGroup = (id: string | null | undefined): SlideGroup | null =>
  registry.current?.groups.find((group) => group.id === id) ?? null
