import { baseLayer, createDefaultTextLayer } from '../../content/layouts/defaultLayers.ts'
import { createFill } from '../../fills/createFill.ts'
import type { Stroke } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import { builtInIconPack, createIconLayer } from '../../layers/icons/icons.ts'
import type { Layer } from '../../layers/layer.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { ownRoutes } from '../siteRoutes.ts'
import { createSiteDesign, siteFormat } from './siteDesigns.ts'

export const navRole = 'site-nav'

export interface NavItem {
  /** The ids of its layers end in it: by them the published site knows the item. */
  id: string
  label: string
  icon: string
  route: string
}
const defaultNavItems: readonly NavItem[] = [
  { id: 'home', label: 'Home', icon: 'house', route: '/' },
  { id: 'search', label: 'Search', icon: 'search', route: ownRoutes.search },
  { id: 'favourites', label: 'Favourites', icon: 'heart', route: ownRoutes.favourites },
  { id: 'account', label: 'Account', icon: 'user', route: ownRoutes.account },
]

interface ItemPlace {
  icon: Rect
  label: Rect & { fontSize: number; align: string }
  showsLabel: boolean
  isHidden?: boolean
}
interface NavDevice {
  format: CanvasFormat
  placeOf: (index: number) => ItemPlace
  /** It is steered by a remote control. */
  showsFocus?: true
}
interface NavDeviceLayout {
  startY: number
  itemStride: number
  iconX: number
  iconSize: number
  /** Absent where only icons are shown. */
  labelBox?: { x: number; width: number }
}
const inRows =
  ({ startY, itemStride, iconX, iconSize, labelBox }: NavDeviceLayout) =>
  (index: number): ItemPlace => {
    const middle = startY + (index + 0.5) * itemStride
    return {
      icon: { x: iconX, y: middle - iconSize / 2, width: iconSize, height: iconSize },
      label: { x: iconX, width: 180, ...labelBox, y: middle - 12, height: 24, fontSize: 15, align: 'left' },
      showsLabel: labelBox !== undefined,
    }
  }
const [phoneWidth, phoneSlots] = [1080, 4]
/** Items beyond the last slot are there, as on every device, but hidden. */
function inSlots(index: number): ItemPlace {
  const width = phoneWidth / phoneSlots
  const left = Math.min(index, phoneSlots - 1) * width
  return {
    icon: { x: left + (width - 28) / 2, y: 20, width: 28, height: 28 },
    label: { x: left, y: 54, width, height: 20, fontSize: 11, align: 'center' },
    showsLabel: index < phoneSlots,
    isHidden: index >= phoneSlots,
  }
}
const devices: readonly NavDevice[] = [
  {
    format: siteFormat('site-nav-desktop', 'Desktop', 280, 1080),
    placeOf: inRows({ startY: 96, itemStride: 56, iconX: 32, iconSize: 24, labelBox: { x: 72, width: 184 } }),
  },
  {
    format: siteFormat('site-nav-tablet', 'Tablet', 88, 1080),
    placeOf: inRows({ startY: 80, itemStride: 64, iconX: 30, iconSize: 28 }),
  },
  { format: siteFormat('site-nav-phone', 'Phone', phoneWidth, 96), placeOf: inSlots },
  {
    format: siteFormat('site-nav-tv', 'TV', 120, 1080),
    placeOf: inRows({ startY: 300, itemStride: 96, iconX: 40, iconSize: 40 }),
    showsFocus: true,
  },
]

function buildNavItemLayers(item: NavItem, index: number, place: ItemPlace, color: string): Layer[] {
  const words = { name: `${item.label} label`, roleId: 'heading', content: item.label, color }
  const label = createDefaultTextLayer({ ...words, ...place.label, zIndex: 2 * index + 1 })
  const fills = [createFill('color', { id: `${item.id}-label-fill`, color })]
  const { x, y, width: size } = place.icon
  const icon = createIconLayer({
    pack: builtInIconPack,
    name: item.icon,
    id: `icon-${item.id}`,
    x,
    y,
    size,
    color,
    zIndex: 2 * index,
  })
  return [
    ...(icon ? [{ ...icon, visible: !place.isHidden }] : []),
    { ...label, id: `label-${item.id}`, visible: place.showsLabel, text: { ...label.text!, fills } },
  ]
}

function buildNavFocusRing({ x, y, width }: Rect, visible: boolean): Layer {
  const paint = createFill('color', { id: 'focus-ring-paint', color: '#4a9eff' })
  const line = { opacity: 1, width: 2, offset: 0, dash: null, join: 'round', placement: 'front' } as const
  const stroke: Stroke = { id: 'focus-ring-stroke', enabled: true, paint, ...line }
  const box = { x: x - 8, y: y - 8, width: width + 16, height: width + 16 }
  return {
    ...baseLayer('shape', { name: 'Focus ring', ...box, zIndex: 1000 }),
    id: 'nav-focus-ring',
    visible,
    shape: { type: 'rounded-rect', cornerRadius: 12, fills: [], strokes: [stroke] },
  }
}

/** Every device has the same layers, shown or not, so that an edit of one reaches all. */
export function createNavDesign(activeColor: string, items = defaultNavItems): HeskFile {
  const layouts = devices.map(({ format, placeOf, showsFocus }) => ({
    format,
    layers: [
      ...items.flatMap((item, at) => buildNavItemLayers(item, at, placeOf(at), at ? '#cccccc' : activeColor)),
      buildNavFocusRing(placeOf(0).icon, showsFocus === true),
    ],
  }))
  return createSiteDesign('Nav', layouts, navRole)
}

/** In the order in which they are stacked. */
export function readNavItems(layers: readonly Layer[]): NavItem[] {
  const found = new Map<string, Partial<NavItem> & { order: number }>()
  for (const { id: layerId, zIndex, text, vector } of layers) {
    const [, part, id] = /^(icon|label)-(.+)$/.exec(layerId) ?? []
    if (!id) continue
    const item = found.get(id) ?? { order: zIndex }
    const icon = (vector?.['icon'] as { name?: string } | undefined)?.name
    const read =
      part === 'icon' ? { icon, order: Math.min(item.order, zIndex) } : { label: resolveTextContent(text?.content) }
    found.set(id, { ...item, ...read })
  }
  if (!found.size) return [...defaultNavItems]
  return [...found]
    .sort(([, a], [, b]) => a.order - b.order)
    .map(([id, { label, icon }]) => {
      const usual = defaultNavItems.find((item) => item.id === id)
      return {
        id,
        label: label || usual?.label || id,
        icon: icon ?? usual?.icon ?? 'circle',
        route: usual?.route ?? `/${id}`,
      }
    })
}

/** Which layers each device has beyond those of the first, and which it lacks. */
export function checkNavFormats(
  variants: Record<string, { layers: readonly Layer[] }>,
  formats = devices.map(({ format }) => format),
) {
  const idsIn = (formatId: string) =>
    Object.entries(variants)
      .find(([key]) => key.includes(`.${formatId}.`))?.[1]
      .layers.map(({ id }) => id) ?? []
  const held = formats.map(({ id }) => ({ id, ids: idsIn(id) })).filter(({ ids }) => ids.length)
  const reference = held[0]?.ids ?? []
  const listed = (pick: (ids: string[]) => string[]) =>
    Object.fromEntries(held.map(({ id, ids }) => [id, pick(ids)] as const).filter(([, ids]) => ids.length))
  const extra = listed((ids) => ids.filter((id) => !reference.includes(id)))
  const missing = listed((ids) => reference.filter((id) => !ids.includes(id)))
  return { ok: !Object.keys({ ...extra, ...missing }).length, extra, missing }
}
