import { createFill } from '../../fills/createFill.ts'
import type { Rect } from '../../geometry/transform.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../model/formatLists.ts'
import { randomBase36 } from '../../model/ids.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { builtInRoleLabel } from './designRoles.ts'
import type { FillableVariant } from './fillText.ts'
import { quietestText, withRoomForText } from './makeRoom.ts'
import { withWords } from './pourItem.ts'
import { normalizeRoleId, roleFamilyOf, roleOfLayer, roleSizeFactor, rolesOfSlot } from './roles.ts'

/** What a new box of a role should look like. */
export interface RoleTextStyle {
  text: Pick<TextRecord, 'fontFamily' | 'fontSize' | 'fontWeight' | 'align' | 'lineHeight' | 'fills'>
  placement?: Rect
  source: 'role' | 'family' | 'body' | 'none'
  fromLayerId?: string
}
export interface StyleContext {
  slides?: readonly (HeskSlide | StoreSlide)[]
  templateSlideId?: string | undefined
  designRole?: string | undefined
  /** The design roles that it pours like. */
  pourLike?: readonly string[]
  formatId?: string | undefined
}

const white = () => [createFill('color', { color: '#ffffff' })]
function styleOf(layer: Layer, role: string): RoleTextStyle['text'] {
  const { fontFamily, fontSize, fontWeight = 400, align = 'center', lineHeight, fills } = layer.text!
  const own = roleOfLayer(layer) || 'body'
  const scaled = Math.max(18, Math.round(((fontSize || 48) * roleSizeFactor(role)) / roleSizeFactor(own)))
  return {
    fontFamily: fontFamily || 'Inter',
    fontSize: own === role ? fontSize || 48 : scaled,
    fontWeight,
    align,
    ...(lineHeight && { lineHeight }),
    fills: fills?.length ? structuredClone(fills) : white(),
  }
}

/** Those of the template first, then those of slides like it. */
function themeTexts({ slides = [], templateSlideId, designRole, pourLike = [], formatId }: StyleContext): Layer[] {
  const isAlike = (role?: string) => role !== undefined && (role === designRole || pourLike.includes(role))
  const rank = (slide: HeskSlide | StoreSlide) => (slide.id === templateSlideId ? 0 : isAlike(slide.designRole) ? 1 : 2)
  return slides
    .toSorted((a, b) => rank(a) - rank(b))
    .flatMap((slide) => pickVariantEntry<FillableVariant>(slide, formatId)?.[1].layers ?? [])
    .filter((layer) => layer.type === 'text' && layer.text)
}

export function resolveRoleTextStyle(context: StyleContext, wanted: string): RoleTextStyle {
  const role = normalizeRoleId(wanted)
  const texts = themeTexts(context)
  const firstOf = (one: string) => texts.find((layer) => roleOfLayer(layer) === one)
  const own = firstOf(role)
  if (own) {
    const { x, y, width, height } = own
    return { text: styleOf(own, role), placement: { x, y, width, height }, source: 'role', fromLayerId: own.id }
  }
  const relative = rolesOfSlot(role).map(firstOf).find(Boolean)
  const found = relative ?? firstOf('body')
  if (found) return { text: styleOf(found, role), source: relative ? 'family' : 'body', fromLayerId: found.id }
  const fontSize = Math.max(18, Math.round(96 * roleSizeFactor(role)))
  return { text: { fontFamily: 'Inter', fontSize, fontWeight: 400, align: 'center', fills: white() }, source: 'none' }
}

const overlap = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/** A theme's size for the role is that of a slide's main text, and its last resort is white on whatever there is. */
function besideOwnTexts(
  { text, source }: RoleTextStyle,
  role: string,
  existing: readonly Layer[],
): RoleTextStyle['text'] {
  const own = quietestText(existing)
  if (!own) return text
  const look = styleOf(own, role)
  if (roleFamilyOf(role) === 'title' || roleFamilyOf(role) === 'subtitle')
    return source === 'none' ? { ...text, fills: look.fills! } : text
  const isAside = existing.filter((layer) => layer.text?.content).length > 1
  return isAside || source === 'none' ? { ...look, fontSize: Math.min(text.fontSize, own.text!.fontSize) } : text
}

/** The variant's layers, and last the new one. */
function withRoleField(
  id: string,
  role: string,
  content: string,
  style: RoleTextStyle,
  existing: readonly Layer[],
  canvas: Size,
): Layer[] {
  const { placement } = style
  const isUsable = (rect: Rect) =>
    Math.min(rect.x, rect.y, canvas.width - rect.x - rect.width, canvas.height - rect.y - rect.height) >= 0 &&
    !existing.some((layer) => layer.text?.content && overlap(layer, rect))
  const spec = { x: 0, y: 0, width: 1, height: 1, ...placement, name: builtInRoleLabel(role) || 'Text', roleId: role }
  const box = createDefaultTextLayer({ ...spec, content, zIndex: nextZIndex(existing), fontSize: 0 })
  const styled = (text: RoleTextStyle['text']) => ({
    ...box,
    id,
    text: { ...box.text!, ...text, textFit: 'scale-down' },
  })
  if (placement && isUsable(placement)) return [...existing, styled(style.text)]
  return withRoomForText(existing, styled(besideOwnTexts(style, role, existing)), canvas)
}
export const buildRoleFieldTextLayer = (...given: Parameters<typeof withRoleField>): Layer =>
  withRoleField(...given).at(-1)!

interface FieldSlide {
  variants: Record<string, FillableVariant>
  layers?: Layer[]
}
/** Writes a role's words into every variant; one without a box for it gets one in the look of the theme. */
export function setRoleFieldText<S extends FieldSlide>(input: {
  slide: S
  role: string
  value: string
  theme?: StyleContext
  primaryKey?: string
}): { slide: S; layerId: string; created: boolean; styleSource: RoleTextStyle['source'] } {
  const { slide, value, theme = {}, primaryKey = '' } = input
  const role = normalizeRoleId(input.role)
  const isOfRole = (layer: Layer) => layer.text !== undefined && roleOfLayer(layer) === role
  const known = Object.values(slide.variants).flatMap(({ layers }) => layers.filter(isOfRole))[0]
  const layerId = known?.id ?? `field-${role}-${randomBase36(9)}`
  let styleSource: RoleTextStyle['source'] = 'role'
  const entries = Object.entries(slide.variants).map(([key, variant]) => {
    const { layers, canvasSize = DEFAULT_CANVAS_SIZE } = variant
    const box = layers.find(({ id }) => id === layerId) ?? layers.find(isOfRole)
    if (box)
      return [
        key,
        { ...variant, layers: layers.with(layers.indexOf(box), withWords(box, { content: value })) },
      ] as const
    const style = resolveRoleTextStyle({ ...theme, formatId: theme.formatId ?? formatIdOfVariantKey(key) }, role)
    styleSource = style.source
    return [key, { ...variant, layers: withRoleField(layerId, role, value, style, layers, canvasSize) }] as const
  })
  const variants = Object.fromEntries(entries)
  const primary = variants[primaryKey] ?? entries[0]?.[1]
  const written = { ...slide, variants, ...(slide.layers && primary && { layers: primary.layers }) }
  return { slide: written, layerId, created: !known, styleSource }
}
