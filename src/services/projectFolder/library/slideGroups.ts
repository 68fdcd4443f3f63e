import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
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

const fileName = 'groups.json'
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

const listeners = new Set<(registry: SlideGroupsRegistry) => void>()
let cached: SlideGroupsRegistry | null = null
/** A damaged file may still hold the organisation's groups: nothing replaces it. */
let isMalformed = false
let loading: Promise<SlideGroupsRegistry> | null = null
let changes: Promise<unknown> = Promise.resolve()

function keep(registry: SlideGroupsRegistry): SlideGroupsRegistry {
  cached = registry
  for (const listener of Array.from(listeners)) listener(registry)
  return registry
}
onWorkspaceRootChanged(() => {
  cached = loading = null
  isMalformed = false
})

function parse(text: string): SlideGroupsRegistry {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value) || !Array.isArray(value.groups)) throw new Error('invalid registry shape')
  return value as unknown as SlideGroupsRegistry
}

async function read(): Promise<SlideGroupsRegistry> {
  const bytes = await readSettingsFile(fileName)
  if (!bytes) {
    const seed = createSeed()
    await writeSettingsFile(fileName, seed)
    return seed
  }
  try {
    return parse(new TextDecoder().decode(bytes))
  } catch (error) {
    isMalformed = true
    const path = await settingsPathOf(fileName)
    const notice = `[slideGroupsService] groups.json at ${path} is malformed — using in-memory seed without overwriting.`
    console.warn(notice, error)
    return createSeed()
  }
}

/** Always answers; what can't be read now is read again at the next call. */
export function loadSlideGroups(): Promise<SlideGroupsRegistry> {
  if (cached) return Promise.resolve(cached)
  if (loading) return loading
  const load: Promise<SlideGroupsRegistry> = read().then(
    (registry) => (loading === load ? keep(registry) : registry),
    (error: unknown) => {
      console.warn('[slideGroupsService]', error)
      if (loading === load) loading = null
      return createSeed()
    },
  )
  loading = load
  return load
}

export function subscribeSlideGroups(listener: (registry: SlideGroupsRegistry) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function createSlideGroup(group: Omit<SlideGroup, 'order'>): Promise<SlideGroup> {
  const create = async () => {
    const registry = await loadSlideGroups()
    if (!cached || isMalformed) throw new Error(`${fileName} can't be changed while it can't be read`)
    const added = { ...group, order: Math.max(-1, ...registry.groups.map(({ order }) => order || 0)) + 1 }
    const next = { ...registry, groups: [...registry.groups, added] }
    await writeSettingsFile(fileName, next)
    keep(next)
    return added
  }
  const change = changes.then(create)
  changes = change.catch(() => {})
  return change
}

export const findSlideGroup = (id: string | null | undefined): SlideGroup | null =>
  cached?.groups.find((group) => group.id === id) ?? null
