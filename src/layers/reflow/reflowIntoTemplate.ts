import { rectLayer } from '../../content/layouts/defaultLayers.ts'
import { roleCategoryOf } from '../../content/pour/roles.ts'
import type { Rect } from '../../geometry/transform.ts'
import { createFill } from '../../fills/createFill.ts'
import { createShapeLayer } from '../factories.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import type { ContentRegion, ReflowTemplate } from './reflowTemplates.ts'
import { coverWithUnit, inOrderOf, placeUnit, reflowUnitsOf, type ReflowUnit } from './reflowUnits.ts'

const textRoles: Partial<Record<string, string>> = { title: 'heading', subtitle: 'subtitle' }
/** In the few words that regions know: lyrics, verses and texts without a role are all "text". */
function regionRoleOf({ root, isBackground, hasText }: ReflowUnit): string {
  const role = root.role ?? root.inferredRole ?? (root.group?.['componentRole'] as string | undefined) ?? ''
  if (isBackground) return 'background'
  if (role === 'trivia-question' || role === 'logo') return role
  if (hasText) return textRoles[roleCategoryOf(role)] ?? 'text'
  return root.type === 'image' || ['media', 'photo'].includes(role) ? 'hero-image' : role
}

function boundsOf({ normalizedBounds: share, padding }: ContentRegion, to: Size, isPadded = true): Rect {
  const [width, height] = [share.width * to.width, share.height * to.height]
  const [down, across] = isPadded ? [padding[0] * height, padding[1] * width] : [0, 0]
  const corner = { x: share.x * to.width + across, y: share.y * to.height + down }
  return { ...corner, width: width - 2 * across, height: height - 2 * down }
}

function containIn(unit: ReflowUnit, room: Rect, whole: Rect = unit.box): Layer[] {
  const scale = Math.min(room.width / Math.max(1, whole.width), room.height / Math.max(1, whole.height))
  return placeUnit(unit, scale, {
    x: room.x + (room.width - whole.width * scale) / 2 + (unit.box.x - whole.x) * scale,
    y: room.y + (room.height - whole.height * scale) / 2 + (unit.box.y - whole.y) * scale,
  })
}

/** A lone text takes the whole of its room and breaks anew there, in letters that cover as much of it as before. */
function fitIntoRegion(unit: ReflowUnit, room: Rect, fit: ContentRegion['contentFit']): Layer[] {
  const { root, layers, box } = unit
  if (layers.length > 1 || root.rotation || root.pivotOverride) return containIn(unit, room)
  if (root.type !== 'text')
    return fit === 'cover' ? coverWithUnit(unit, room).map((layer) => ({ ...layer, ...room })) : containIn(unit, room)
  const byArea = Math.sqrt((room.width * room.height) / Math.max(1, box.width * box.height))
  const oneLine = room.height / (1.3 * (root.text?.fontSize || 1))
  return placeUnit(unit, Math.min(1, byArea, oneLine), room).map((layer) => ({ ...layer, ...room }))
}

/** Pictures take the whole region; texts and logos share it from top to bottom, so that none lies on another. */
function fillRegion(units: ReflowUnit[], room: Rect, fit: ContentRegion['contentFit']): Layer[] {
  const isStacked = (unit: ReflowUnit) => unit.hasText || regionRoleOf(unit) === 'logo'
  const stack = units.filter(isStacked).toSorted((a, b) => a.box.y - b.box.y)
  const heightOf = (some: ReflowUnit[]) => some.reduce((sum, { box }) => sum + Math.max(1, box.height), 0)
  const scale = room.height / heightOf(stack)
  const rows = stack.flatMap((unit, index) => {
    const row = { ...room, y: room.y + heightOf(stack.slice(0, index)) * scale, height: heightOf([unit]) * scale }
    return fitIntoRegion(unit, row, 'contain')
  })
  return [...units.flatMap((unit) => (isStacked(unit) ? [] : fitIntoRegion(unit, room, fit))), ...rows]
}

function lowerBar({ id, frameColor, frameOpacity = 1, contentRegions }: ReflowTemplate, to: Size): Layer[] {
  const region = contentRegions.find((one) => one.id === 'lower-bar')
  if (!region || !frameColor) return []
  const spec = { name: 'Lower Third Bar', ...boundsOf(region, to, false), zIndex: -1 }
  const bar = rectLayer(spec, undefined, [createFill('color', { color: frameColor })])
  return [{ ...bar, id: `lower-bar-bg-${id}`, locked: true, opacity: frameOpacity }]
}

/** What no region takes stays with the background, as it lay on the old canvas. */
export function reflowIntoTemplate(layers: readonly Layer[], from: Size, to: Size, template: ReflowTemplate): Layer[] {
  const regions = template.contentRegions.toSorted((a, b) => b.priority - a.priority)
  const units = reflowUnitsOf(layers, from)
  const regionOf = (unit: ReflowUnit) => regions.find(({ acceptedRoles }) => acceptedRoles.includes(regionRoleOf(unit)))
  const unitsOf = (region?: ContentRegion) => units.filter((unit) => regionOf(unit) === region)
  const mainRoom = boundsOf(regions.at(-1)!, to)
  const placed = [
    ...regions.flatMap((region) => fillRegion(unitsOf(region), boundsOf(region, to), region.contentFit)),
    ...unitsOf().flatMap((unit) => containIn(unit, mainRoom, { x: 0, y: 0, ...from })),
  ]
  const bar = lowerBar(template, to).filter(({ id }) => !layers.some((layer) => layer.id === id))
  return [...bar, ...inOrderOf(layers, placed)]
}

/** A dark ground for each region that holds words and no picture. */
export function buildTemplateFrames(
  { id, frameColor = 'rgba(0, 0, 0, 0.8)', frameOpacity, contentRegions }: ReflowTemplate,
  to: Size,
): Layer[] {
  const holdsWords = ({ acceptedRoles: roles }: ContentRegion) =>
    !roles.includes('background') && roles.some((role) => ['heading', 'subtitle', 'text', 'information'].includes(role))
  return contentRegions.filter(holdsWords).map((region, at) => ({
    ...createShapeLayer(0, 0, 'rect', [], frameColor),
    ...boundsOf(region, to, false),
    id: `frame-${id}-${region.id}`,
    name: 'Frame',
    locked: true,
    opacity: frameOpacity || 0.8,
    zIndex: 100 + at,
  }))
}
