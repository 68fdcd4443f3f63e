import type { Layer } from '../../layers/layer.ts'
import { foldEventFields } from './eventContents.ts'
import { bindTo, isLiveBound, refersToVariables, type PourItem } from './pourItem.ts'
import { slotOfKey, type RoleSchema } from './roleSchemas.ts'
import { areRolesCompatible, normalizeRoleId, roleOfLayer } from './roles.ts'

export type PourFields = Readonly<Record<string, string | undefined>>
export interface FieldItem extends PourItem {
  slot: string | null
}
/** A field that the template has no layer for. */
export interface UnplacedField {
  role: string
  kind: 'text' | 'media'
}

const mediaKeys = ['media', 'logo', 'background']
/** They say how many repeated units a template shows. */
export const unitCountKeys = ['teams', 'rows']
/** Whether a field's value is words for the slide. */
export const isContentField = (key: string): boolean =>
  !mediaKeys.includes(normalizeRoleId(key)) && !unitCountKeys.includes(key)

export function reportUnplaced(unplaced: UnplacedField[], role: string, kind: UnplacedField['kind']): void {
  if (unplaced.some((one) => one.role === role && one.kind === kind)) return
  console.warn('[pourSlide]', `"${role}" has no ${kind} layer to pour into on this template — dropped.`)
  unplaced.push({ role, kind })
}

/** Until its values come, a bound text shows their names. */
function wordsOfField(text: string): Pick<PourItem, 'content' | 'dataBinding'> {
  if (!refersToVariables(text)) return { content: text }
  return { content: text.replace(/\{[\w-]+[.:]([^{}\s]+)\}/g, '[$1]'), dataBinding: bindTo(text) }
}

type Entries = [key: string, text: string][]
function mapByRole(entries: Entries, boxes: readonly Layer[], unplaced: UnplacedField[]): FieldItem[] {
  const free = new Set(boxes)
  const take = (matches: (box: Layer) => boolean) => [...free].find((box) => matches(box) && free.delete(box))
  const own = entries.map(([key]) => take((box) => roleOfLayer(box) === normalizeRoleId(key)))
  return entries.flatMap(([role, text], at) => {
    const item = { role, slot: null, ...wordsOfField(text) }
    if (own[at]) return item
    const box =
      take((one) => !isLiveBound(one) && areRolesCompatible(roleOfLayer(one), role)) ?? take((one) => !isLiveBound(one))
    if (box) return { ...item, targetLayerId: box.id }
    reportUnplaced(unplaced, role, 'text')
    return []
  })
}

function mapBySchema(entries: Entries, schema: RoleSchema, boxes: readonly Layer[], unplaced: UnplacedField[]) {
  const items = new Map<string, FieldItem>()
  const families = new Map<string | undefined, FieldItem>()
  const texts = new Map(entries)
  const hasBox = (slot: string) => boxes.some((box) => roleOfLayer(box) === slot)
  for (const { key, slot, slotFamily } of schema.fields) {
    // A form may hand the field in under the name of its slot.
    const given = texts.has(key) ? key : [...texts.keys()].find((one) => slotOfKey(one) === slot && !items.has(slot))
    const text = texts.get(given ?? '')
    if (!text || !texts.delete(given!)) continue
    const sharing = slotFamily && (items.has(slot) || !hasBox(slot)) ? families.get(slotFamily) : undefined
    if (sharing) Object.assign(sharing, wordsOfField(`${sharing.dataBinding?.template ?? sharing.content}\n${text}`))
    else if (items.has(slot)) reportUnplaced(unplaced, key, 'text')
    else {
      items.set(slot, { role: slot, slot, ...wordsOfField(text) })
      families.set(slotFamily, items.get(slot)!)
      if (!hasBox(slot)) unplaced.push({ role: key, kind: 'text' })
    }
  }
  for (const [key, text] of texts) {
    const role = normalizeRoleId(key)
    if (items.has(role)) reportUnplaced(unplaced, key, 'text')
    else items.set(role, { role: key, slot: slotOfKey(key) ?? schema.primarySlot, ...wordsOfField(text) })
  }
  return [...items.values()]
}

/** The fields as items for a template's layers. Those without a layer are added to `unplaced`. */
export function mapFieldsToPourItems(
  fields: PourFields,
  schema: RoleSchema | undefined,
  layers: readonly Layer[],
  unplaced: UnplacedField[] = [],
): FieldItem[] {
  const boxes = layers.filter((layer) => layer.type === 'text' && layer.text)
  const given = schema?.slideRole === 'event' ? foldEventFields(fields, boxes) : fields
  const entries = Object.entries(given).filter(([key, text]) => text?.trim() && isContentField(key)) as Entries
  return schema ? mapBySchema(entries, schema, boxes, unplaced) : mapByRole(entries, boxes, unplaced)
}

/** The roles of those layers that a schema's fields are written into. */
export const rolesTargetedBy = (schema: RoleSchema, layers: readonly Layer[]): Set<string> =>
  new Set(layers.map(roleOfLayer).filter((role) => schema.fields.some(({ slot }) => slot === role)))
