import { SettingsRegistry } from '../../app/settingsRegistry.ts'
import { soundList } from '../storage/soundRecords.ts'
import { isRecord } from '../../../model/equality.ts'

/** Parts of a song and the like, by which slides are told apart at a glance. */
export interface SlideGroup {
  id: string
  name: string
  displayColor: string
  /** Without it ProPresenter picks one. */
  exportColor?: string | undefined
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

function soundGroups(stored: Record<string, unknown>): SlideGroup[] {
  const groups = soundList(stored, 'groups').filter(({ id }) => typeof id === 'string')
  return groups.map((group, index) => ({
    ...group,
    name: typeof group.name === 'string' ? group.name : group.id,
    displayColor: typeof group.displayColor === 'string' ? group.displayColor : '#78909c',
    order: typeof group.order === 'number' ? group.order : index,
  })) as SlideGroup[]
}

const registry = new SettingsRegistry<SlideGroupsRegistry>({
  fileName: 'groups.json',
  owner: 'slideGroupsService',
  createSeed,
  parse: (value) => (isRecord(value) && Array.isArray(value.groups) ? { ...value, groups: soundGroups(value) } : null),
})

export const loadSlideGroups = (): Promise<SlideGroupsRegistry> => registry.load()
export const refreshSlideGroups = (): Promise<SlideGroupsRegistry> => registry.refresh()
export const subscribeSlideGroups = (listener: (registry: SlideGroupsRegistry) => void): (() => void) =>
  registry.subscribe(listener)

export async function createSlideGroup(group: Omit<SlideGroup, 'order'>): Promise<SlideGroup> {
  const { groups } = await registry.change((known) => {
    const order = Math.max(-1, ...known.groups.map((one) => one.order || 0)) + 1
    return { ...known, groups: [...known.groups, { ...group, order }] }
  })
  return groups.at(-1)!
}

export const newSlideGroupId = (): string =>
  `custom-${Date.now().toString(36)}-${Math.floor(Math.random() * 1_000_000).toString(36)}`

const changeGroups = (change: (groups: SlideGroup[]) => SlideGroup[]) =>
  registry.change((known) => ({ ...known, groups: change(known.groups) }))

export const updateSlideGroup = (id: string, patch: Partial<Omit<SlideGroup, 'id' | 'order'>>) =>
  changeGroups((groups) => groups.map((group) => (group.id === id ? { ...group, ...patch } : group)))
/** Slides keep its id, and show no group. */
export const deleteSlideGroup = (id: string) => changeGroups((groups) => groups.filter((group) => group.id !== id))
/** A group that was added meanwhile, as by a song, stays behind those that are named. */
export function reorderSlideGroups(ids: readonly string[]) {
  const placeOf = ({ id, order }: SlideGroup) => (ids.includes(id) ? ids.indexOf(id) : ids.length + order)
  return changeGroups((groups) =>
    groups.toSorted((a, b) => placeOf(a) - placeOf(b)).map((group, order) => ({ ...group, order })),
  )
}

export const findSlideGroup = (id: string | null | undefined): SlideGroup | null =>
  registry.current?.groups.find((group) => group.id === id) ?? null
