import { builtInRoleLabel, slideRoles } from '../../../../content/pour/designRoles.ts'
import { normalizeRoleId } from '../../../../content/pour/roles.ts'

/** Slide roles say what a whole slide is for, layer roles what a text or media box on it is for. */
export type RoleKind = 'slide' | 'layer'
export interface RoleRecord {
  /** Unique within its kind. */
  id: string
  kind: RoleKind
  label: string
  /** Other ids that mean this role. */
  aliases?: string[]
  /** The slide role whose templates this one uses. */
  pourLike?: string | undefined
  /** The template slot that boxes of this layer role fill. */
  slot?: string | undefined
  locked?: boolean
  hidden?: boolean
  builtIn: boolean
  imported?: boolean
  order: number
}
export interface RolesRegistry {
  version: number
  roles: RoleRecord[]
}
const ROLES_VERSION = 2

/** Each fills the slot of its own name. */
const layerRoles = [
  'heading',
  'subheading',
  'body',
  'reference',
  'date',
  'time',
  'location',
  'cta',
  'call',
  'response',
  'timer',
  'question',
  'options',
  'author',
  'caption',
  'media',
]
export const slotNames: readonly string[] = layerRoles
export const isKnownSlot = (slot: string): boolean => layerRoles.includes(slot)

export const createRolesSeed = (): RolesRegistry => {
  const seed = (kind: RoleKind, id: string, order: number, more: Partial<RoleRecord>): RoleRecord => ({
    id,
    kind,
    label: builtInRoleLabel(id),
    ...more,
    builtIn: true,
    order,
  })
  return {
    version: ROLES_VERSION,
    roles: [
      ...slideRoles.map(([id, pourLike], order) => seed('slide', id, order, pourLike ? { pourLike } : {})),
      ...layerRoles.map((id, order) => seed('layer', id, order, { slot: id })),
    ],
  }
}

/** The role itself, then the one that it pours like, and so on; a loop ends it. */
export function pourLikeChain(id: string, roles: readonly RoleRecord[]): string[] {
  const chain: string[] = []
  for (let next: string | undefined = id; next && !chain.includes(next);) {
    chain.push(next)
    const current: string = next
    next = roles.find((role) => role.kind === 'slide' && role.id === current)?.pourLike
  }
  return chain
}

const keysOf = ({ kind, id, label }: RoleRecord) => [
  `id:${kind}:${id.toLowerCase()}`,
  `label:${kind}:${label.trim().toLowerCase()}`,
]
/** One role for each id and each label of a kind; the user's own wins and takes the built-in one's place. */
export function dedupeRoles(roles: readonly RoleRecord[]): RoleRecord[] {
  const kept: RoleRecord[] = []
  const positions = new Map<string, number>()
  for (const role of roles) {
    const keys = keysOf(role)
    const position = keys.map((key) => positions.get(key)).find((found) => found !== undefined) ?? kept.length
    const known = kept[position]
    if (!known || (known.builtIn && !role.builtIn)) kept[position] = role
    for (const key of keys) positions.set(key, position)
  }
  return kept
}

function migrateLayerRole(role: RoleRecord): RoleRecord {
  if (role.kind !== 'layer') return role
  const { slot: storedSlot, ...rest } = role
  const id = normalizeRoleId(role.id)
  const normalized = storedSlot && normalizeRoleId(storedSlot)
  const slot = normalized && isKnownSlot(normalized) ? normalized : undefined
  if (id === role.id && slot === storedSlot) return role
  const aliases = id === role.id ? role.aliases : [...new Set([...(role.aliases ?? []), role.id])]
  return { ...rest, id, ...(slot && { slot }), ...(aliases && { aliases }) }
}
/** Ids and slots of layer roles take their current names. */
export const migrateRoles = (registry: RolesRegistry): RolesRegistry =>
  registry.version >= ROLES_VERSION
    ? registry
    : { ...registry, version: ROLES_VERSION, roles: registry.roles.map(migrateLayerRole) }
