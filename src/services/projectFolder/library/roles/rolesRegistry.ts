import { roleLabelFromId } from '../../../../content/pour/designRoles.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../../app/workspaceRoot.ts'
import { isRecord } from '../../../../model/equality.ts'
import type { StoreSlide, StoreVariant } from '../../../../model/records.ts'
import {
  createRolesSeed,
  dedupeRoles,
  migrateRoles,
  pourLikeChain,
  type RoleKind,
  type RoleRecord,
  type RolesRegistry,
} from './roleRecords.ts'

const fileName = 'roles.json'
const isRole = (kind: RoleKind, id: string) => (role: RoleRecord) => role.kind === kind && role.id === id
const listeners = new Set<() => void>()
let cached: RolesRegistry | null = null
let loading: Promise<RolesRegistry> | null = null
let writes: Promise<unknown> = Promise.resolve()

function keep(registry: RolesRegistry | null): void {
  cached = registry
  for (const listener of listeners) listener()
}
// Another workspace has its own roles.
onWorkspaceRootChanged(() => {
  loading = null
  keep(null)
})

function parseRegistry(text: string): RolesRegistry {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value) || !Array.isArray(value.roles)) throw new Error('invalid registry shape')
  const roles = value.roles.filter((role) => isRecord(role) && typeof role.id === 'string') as unknown as RoleRecord[]
  const complete = roles.map((role) => ({
    ...role,
    label: (typeof role.label === 'string' && role.label) || roleLabelFromId(role.id),
  }))
  return { ...value, version: Number(value.version) || 1, roles: complete }
}

async function readRegistry(): Promise<RolesRegistry> {
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return save(createRolesSeed())
  try {
    const registry = migrateRoles(parseRegistry(new TextDecoder().decode(bytes)))
    return { ...registry, roles: dedupeRoles(registry.roles) }
  } catch (error) {
    const path = await settingsPathOf(fileName)
    console.warn(`[rolesRegistry] ${path} is malformed — using the in-memory seed without overwriting it.`, error)
    return createRolesSeed()
  }
}

/** What another computer with the same workspace has added since this one read its roles. */
async function rolesBeside(known: readonly RoleRecord[]): Promise<RoleRecord[]> {
  try {
    const bytes = await readSettingsFile(fileName)
    const stored = bytes ? migrateRoles(parseRegistry(new TextDecoder().decode(bytes))).roles : []
    return stored.filter(({ kind, id }) => !known.some(isRole(kind, id)))
  } catch {
    return []
  }
}

async function save(registry: RolesRegistry): Promise<RolesRegistry> {
  const former = cached
  keep(registry)
  const write = writes.then(async () => {
    const added = await rolesBeside([...(former?.roles ?? []), ...registry.roles])
    const all = added.length ? { ...registry, roles: [...registry.roles, ...added] } : registry
    await writeSettingsFile(fileName, all)
    if (added.length && cached === registry) keep(all)
  })
  writes = write.catch(() => {})
  try {
    await write
  } catch (error) {
    if (cached === registry) keep(former)
    throw error
  }
  return registry
}

export function loadRolesRegistry(): Promise<RolesRegistry> {
  if (cached) return Promise.resolve(cached)
  if (loading) return loading
  const load = readRegistry().then((registry) => {
    if (loading === load && !cached) keep(registry)
    return cached ?? registry
  })
  loading = load
  void load.catch(() => {}).finally(() => loading === load && (loading = null))
  return load
}

/** Another change may have been made while this one waited for the registry. */
const newest = (loaded: RolesRegistry): RolesRegistry => cached ?? loaded
const nextOrder = (roles: readonly RoleRecord[], kind: RoleKind) =>
  Math.max(-1, ...roles.filter((role) => role.kind === kind).map(({ order }) => order || 0)) + 1

export async function updateRegistryRole(
  id: string,
  kind: RoleKind,
  patch: Partial<RoleRecord>,
): Promise<RoleRecord | null> {
  const registry = newest(await loadRolesRegistry())
  const role = registry.roles.find(isRole(kind, id))
  if (!role) return null
  const merged = { ...role, ...patch }
  if (merged.pourLike && pourLikeChain(merged.pourLike, registry.roles).includes(id)) {
    delete merged.pourLike
    console.warn(`[rolesRegistry] "${id}" cannot pour like itself — parent cleared.`)
  }
  await save({ ...registry, roles: registry.roles.map((each) => (each === role ? merged : each)) })
  return merged
}

export async function importRoleDefinitions(definitions: readonly Partial<RoleRecord>[] = []): Promise<string[]> {
  if (!definitions.length) return []
  const registry = newest(await loadRolesRegistry())
  const roles = [...registry.roles]
  const added: string[] = []
  for (const definition of definitions) {
    const { id, label } = definition
    const kind = definition.kind === 'layer' ? 'layer' : 'slide'
    if (typeof id !== 'string' || !id || roles.some(isRole(kind, id))) continue
    const order = nextOrder(roles, kind)
    roles.push({ ...definition, id, kind, label: label || roleLabelFromId(id), builtIn: false, imported: true, order })
    added.push(id)
  }
  if (added.length) await save({ ...registry, roles })
  return added
}

export async function addRole(role: Pick<RoleRecord, 'kind' | 'label' | 'pourLike' | 'slot'>): Promise<RoleRecord> {
  const registry = newest(await loadRolesRegistry())
  const label = role.label.trim()
  const known = registry.roles.find(
    (each) => each.kind === role.kind && each.label.toLowerCase() === label.toLowerCase(),
  )
  if (known && !known.builtIn) return known
  const base =
    label
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, '-')
      .replace(/^-|-$/g, '') || 'role'
  let id = base
  for (let count = 2; registry.roles.some(isRole(role.kind, id)); count++) id = `${base}-${count}`
  const added: RoleRecord = { ...role, id, label, builtIn: false, order: nextOrder(registry.roles, role.kind) }
  await save({ ...registry, roles: [...registry.roles, added] })
  return added
}

/** False for built-in and locked roles. Slides and layers that use the role keep its id. */
export async function deleteRole(id: string, kind: RoleKind, { usageCount = 0 } = {}): Promise<boolean> {
  const registry = newest(await loadRolesRegistry())
  const role = registry.roles.find(isRole(kind, id))
  if (!role || role.builtIn || role.locked) return false
  if (usageCount) console.log(`[rolesRegistry] "${id}" deleted while ${usageCount} in the open project use it`)
  const roles = registry.roles
    .filter((each) => each !== role)
    .map((each) => {
      if (kind !== 'slide' || each.pourLike !== id) return each
      const { pourLike: _gone, ...rest } = each
      return rest
    })
  await save({ ...registry, roles })
  return true
}

const getSeedRole = (id: string, kind: RoleKind): RoleRecord | undefined =>
  createRolesSeed().roles.find(isRole(kind, id))
export function isRoleChanged(role: RoleRecord): boolean {
  const seed = role.builtIn ? getSeedRole(role.id, role.kind) : undefined
  return seed !== undefined && (role.kind === 'slide' ? role.pourLike !== seed.pourLike : role.slot !== seed.slot)
}
export async function resetRole(id: string, kind: RoleKind): Promise<RoleRecord | null> {
  const seed = getSeedRole(id, kind)
  const registry = newest(await loadRolesRegistry())
  const role = registry.roles.find(isRole(kind, id))
  if (!seed || !role?.builtIn || role.locked) return null
  const reset = { ...seed, order: role.order }
  await save({ ...registry, roles: registry.roles.map((each) => (each === role ? reset : each)) })
  return reset
}

const seed = createRolesSeed()
/** What is known now: the built-in roles until the registry has been loaded. The list is the same until it changes. */
export const getRoles = (): readonly RoleRecord[] => (cached ?? seed).roles
export function subscribeRoles(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
const byOrder = (a: RoleRecord, b: RoleRecord) => a.order - b.order
const listRoles = (kind: RoleKind): RoleRecord[] =>
  getRoles()
    .filter((role) => role.kind === kind)
    .sort(byOrder)
/** The slide roles to offer. */
export const listDesignRoles = (): { id: string; label: string }[] =>
  listRoles('slide')
    .filter(({ hidden }) => !hidden)
    .map(({ id, label }) => ({ id, label }))

type RoleUser = Pick<StoreSlide, 'designRole'> & { variants: Record<string, Pick<StoreVariant, 'layers'>> }
/** What a theme project stores so that other workspaces learn the roles of its slides. */
export function buildRoleDefinitions(used: readonly (string | RoleUser)[]): RoleRecord[] {
  const wanted = new Set<string>()
  for (const user of used) {
    if (typeof user === 'string') wanted.add(`slide:${user}`)
    else {
      wanted.add(`slide:${user.designRole}`)
      const layers = Object.values(user.variants).flatMap((variant) => variant.layers)
      for (const { role } of layers) wanted.add(`layer:${role}`)
    }
  }
  return getRoles().filter(({ kind, id }) => wanted.has(`${kind}:${id}`))
}
