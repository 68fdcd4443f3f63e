import { jsonValuesEqual } from '../model/equality.ts'
import { randomBase36 } from '../model/ids.ts'
import { normalizeHexColor } from '../model/layerLists.ts'
import { roleSlotsOf } from './resolveValue.ts'
import type { Swatch } from './swatchRef.ts'

export type SwatchMap = Record<string, Swatch>
/** Its values are the swatches' own; the others stand in their `modes`. */
export const defaultThemeMode = 'default'

function freeId(taken: SwatchMap): string {
  const id = `sw_${randomBase36(8)}`
  return Object.hasOwn(taken, id) ? freeId(taken) : id
}
/** A new swatch that the map does not hold yet. */
export function createSwatch(
  swatch: Pick<Swatch, 'kind' | 'name' | 'value'>,
  permissions: Swatch['permissions'],
  taken: SwatchMap,
): Swatch {
  const now = Date.now()
  return { id: freeId(taken), ...swatch, permissions, createdAt: now, lastModified: now }
}

export function copySwatch(source: Swatch, taken: SwatchMap): Swatch {
  const { ephemeral: _ephemeral, ...fields } = structuredClone(source)
  const permissions = { editable: true, replaceable: source.permissions.replaceable }
  return { ...fields, ...createSwatch({ ...fields, name: `${source.name} copy` }, permissions, taken), pinned: true }
}

const withRoleSlots = (swatch: Swatch, slots: readonly string[]): Swatch => {
  const { roleSlot: _first, roleSlots: _all, ...others } = swatch
  return { ...others, ...(slots.length && { roleSlot: slots[0]! }), ...(slots.length > 1 && { roleSlots: [...slots] }) }
}
export const assignSlot = (swatch: Swatch, slot: string | null | undefined): Swatch =>
  withRoleSlots(swatch, slot ? [slot] : [])
export function toggleSlot(swatch: Swatch, slot: string): Swatch {
  const slots = roleSlotsOf(swatch)
  return withRoleSlots(swatch, slots.includes(slot) ? slots.filter((one) => one !== slot) : [...slots, slot])
}

export const withModeValue = (swatch: Swatch, mode: string, value: unknown): Swatch =>
  !mode || mode === defaultThemeMode ? { ...swatch, value } : { ...swatch, modes: { ...swatch.modes, [mode]: value } }

/** The default mode, then those for which swatches have values, by name. */
export const themeModesOf = (swatches: SwatchMap): string[] => {
  const named = new Set(Object.values(swatches).flatMap(({ modes }) => Object.keys(modes ?? {})))
  named.delete(defaultThemeMode)
  return [defaultThemeMode, ...[...named].sort()]
}

/** The form in which a swatch of this kind holds a colour or the key of a medium. */
export const literalAsValue = (kind: 'color' | 'media', literal: string): unknown =>
  kind === 'media' ? { assetHash: literal } : literal
/** However a colour is written. Older media swatches hold the key itself. */
export function holdsLiteral(swatch: Swatch, kind: 'color' | 'media', literal: string): boolean {
  if (swatch.kind !== kind) return false
  if (kind === 'media') return swatch.value === literal || jsonValuesEqual(swatch.value, { assetHash: literal })
  return swatch.value === literal || normalizeHexColor(swatch.value) === (normalizeHexColor(literal) ?? literal)
}
