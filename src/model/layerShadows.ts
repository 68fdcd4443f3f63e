import type { Point } from '../fills/fill.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'

export interface ShadowEntry {
  id: string
  enabled: boolean
  /** Absent means the glyphs of a text. */
  scope?: string
  inner?: boolean
  color?: string
  colorRef?: SwatchRef
  blur?: number
  offsetX?: number
  offsetY?: number
  angle?: number
  distance?: number
  opacity?: number
  spread?: number
  blendMode?: string
  [field: string]: unknown
}
type EffectsRecord = Record<string, unknown>
type Pairs = readonly (readonly [flat: string, field: string])[]

const shared = ['color', 'colorRef', 'blur', 'offsetX', 'offsetY', 'angle', 'distance', 'opacity']
const flatName = (prefix: string, field: string) => prefix + field[0]!.toUpperCase() + field.slice(1)
const pairs = (prefix: string, fields: string[]): Pairs => fields.map((field) => [flatName(prefix, field), field])

/** Flat fields that older versions kept beside each other in `effects`, and what each is called in a shadow. */
const dropFields = pairs('shadow', ['enabled', ...shared, 'spread'])
const innerFields: Pairs = [
  ...pairs('innerShadow', ['enabled', ...shared]),
  ['innerShadowChoke', 'spread'],
  ['innerShadowBlendMode', 'blendMode'],
]

const readFlat = (effects: EffectsRecord, fields: Pairs): Partial<ShadowEntry> =>
  Object.fromEntries(fields.filter(([flat]) => flat in effects).map(([flat, field]) => [field, effects[flat]]))

export const legacyShadowFields = (effects: EffectsRecord): Partial<ShadowEntry> => readFlat(effects, dropFields)

export function legacyInnerShadow(effects: EffectsRecord): ShadowEntry {
  const { enabled, ...fields } = readFlat(effects, innerFields)
  return { id: 'legacy-inner-bag', enabled: enabled ?? false, scope: 'glyph', inner: true, ...fields }
}

/** The shadow list with the flat fields as a mirror of its first glyph shadow of each kind. */
export function applyShadowsToFx(effects: EffectsRecord | undefined, shadows: readonly ShadowEntry[]): EffectsRecord {
  const { shadows: _replaced, ...mirrored } = effects ?? {}
  if (shadows.length) mirrored.shadows = [...shadows]
  const onGlyphs = shadows.filter((shadow) => (shadow.scope ?? 'glyph') === 'glyph')
  const mirror = (fields: Pairs, source: ShadowEntry | undefined) => {
    for (const [flat, field] of fields) {
      if (source?.[field] === undefined) delete mirrored[flat]
      else mirrored[flat] = source[field]
    }
  }
  mirror(
    innerFields,
    onGlyphs.find((shadow) => shadow.inner),
  )
  mirror(
    dropFields,
    onGlyphs.find((shadow) => !shadow.inner),
  )
  return mirrored
}

/** To the right for 0°, and downwards for 90°. */
export function shadowOffset({ offsetX, offsetY, angle, distance }: ShadowEntry): Point {
  if (angle === undefined && distance === undefined) return { x: offsetX ?? 0, y: offsetY ?? 0 }
  const radians = ((angle ?? 0) * Math.PI) / 180
  return { x: Math.cos(radians) * (distance ?? 0), y: Math.sin(radians) * (distance ?? 0) }
}
