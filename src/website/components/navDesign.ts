import { baseLayer, createDefaultTextLayer } from '../../content/layouts/defaultLayers.ts'
import { createFill } from '../../fills/createFill.ts'
import type { Stroke } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { CanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { createSiteDesign, siteFormat } from './siteDesigns.ts'

/** Lines with round ends, in a square of `viewBox` units. */
const iconPack = {
  pack: 'site',
  viewBox: 24,
  weight: 2,
  paths: {
    home: 'M3 12L12 3L21 12M6 10L6 21L18 21L18 10M12 21L12 15',
    grid: 'M4 4L10 4L10 10L4 10ZM14 4L20 4L20 10L14 10ZM4 14L10 14L10 20L4 20ZM14 14L20 14L20 20L14 20Z',
    search: 'M10 3C14 3 17 6 17 10C17 14 14 17 10 17C6 17 3 14 3 10C3 6 6 3 10 3ZM15.5 15.5L21 21',
    heart: 'M12 20C6 16 3 12.5 3 9C3 4 9.5 2.5 12 7.5C14.5 2.5 21 4 21 9C21 12.5 18 16 12 20Z',
    download: 'M12 3L12 15M7 10.5L12 15.5L17 10.5M4 20L20 20',
  },
}
interface NavItem {
  /** The ids of its layers end in it: by them the published site knows the item. */
  id: string
  label: string
  icon: keyof typeof iconPack.paths
}
const navItems: readonly NavItem[] = [
  { id: 'home', label: 'Home', icon: 'home' },
  { id: 'browse', label: 'Browse', icon: 'grid' },
  { id: 'search', label: 'Search', icon: 'search' },
  { id: 'favourites', label: 'Favourites', icon: 'heart' },
  { id: 'downloads', label: 'Downloads', icon: 'download' },
]

interface ItemPlace {
  icon: Rect
  label: Rect & { fontSize: number; align: string }
  showsLabel: boolean
}
interface NavDevice {
  format: CanvasFormat
  placeOf: (index: number) => ItemPlace
  /** It is steered by a remote control. */
  showsFocus?: true
}
interface Rows {
  startY: number
  itemStride: number
  iconX: number
  iconSize: number
  /** Absent where only icons are shown. */
  labelBox?: { x: number; width: number }
}
const inRows =
  ({ startY, itemStride, iconX, iconSize, labelBox }: Rows) =>
  (index: number): ItemPlace => {
    const middle = startY + (index + 0.5) * itemStride
    return {
      icon: { x: iconX, y: middle - iconSize / 2, width: iconSize, height: iconSize },
      label: { x: iconX, width: 180, ...labelBox, y: middle - 12, height: 24, fontSize: 15, align: 'left' },
      showsLabel: labelBox !== undefined,
    }
  }
const phoneWidth = 1080
function inSlots(index: number): ItemPlace {
  const width = phoneWidth / navItems.length
  return {
    icon: { x: index * width + (width - 28) / 2, y: 20, width: 28, height: 28 },
    label: { x: index * width, y: 54, width, height: 20, fontSize: 11, align: 'center' },
    showsLabel: true,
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

function createIconLayer({ id, label, icon: name }: NavItem, box: Rect, stroke: string, zIndex: number): Layer {
  const { pack, viewBox, weight, paths } = iconPack
  const line = { stroke, strokeWidth: weight, strokeOpacity: 1, lineCap: 'round', lineJoin: 'round' } as const
  const drawing = { pathData: paths[name], originalBounds: { width: viewBox, height: viewBox }, fillType: 'none' }
  return {
    ...baseLayer('vector', { name: `${label} icon`, ...box, zIndex }),
    id: `icon-${id}`,
    vector: { ...drawing, strokeEnabled: true, ...line, icon: { pack, name, weight } },
  }
}

function buildNavItemLayers(item: NavItem, index: number, place: ItemPlace, color: string): Layer[] {
  const words = { name: `${item.label} label`, roleId: 'heading', content: item.label, color }
  const label = createDefaultTextLayer({ ...words, ...place.label, zIndex: 2 * index + 1 })
  const fills = [createFill('color', { id: `${item.id}-label-fill`, color })]
  return [
    createIconLayer(item, place.icon, color, 2 * index),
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
export function createNavDesign(activeColor: string): HeskFile {
  const layouts = devices.map(({ format, placeOf, showsFocus }) => ({
    format,
    layers: [
      ...navItems.flatMap((item, at) => buildNavItemLayers(item, at, placeOf(at), at ? '#cccccc' : activeColor)),
      buildNavFocusRing(placeOf(0).icon, showsFocus === true),
    ],
  }))
  return createSiteDesign('Nav', layouts, 'site-nav')
}
