import { getVariantKey } from '../model/variantKeys.ts'
import {
  componentFrame,
  componentOf,
  instantiateComponentSwatch,
  scaleLayers,
  type ComponentDefinition,
} from './components.ts'
import { computeFrameLayout } from './frameLayout.ts'
import type { FrameRecord, Layer } from './layer.ts'
import type { Size } from './mask.ts'
import { computeComponentTemplateHash } from './signatures.ts'

export const REPEATER_EDITOR_CAP = 24

export interface RepeaterBake {
  componentSwatchId: string
  source: { kind: 'catalog'; query: string; tag?: string; limit?: number }
  columns?: number
  /** ISO 8601. */
  bakedAt?: string
  bakedTemplateHash?: string
}
export interface RepeaterEntry {
  slug: string
  coverUrl?: string
  [field: string]: unknown
}
export interface CellFormat extends Size {
  id: string
  label: string
  ratio: string
  intent: string
  isCustom: true
}
interface PouredSlide {
  variants: Record<string, { layers?: Layer[] }>
}
/** Filling a card with an entry's fields is the content engine's. */
export interface CardPouring {
  pour(request: {
    componentId: string
    templateLayers: Layer[]
    format: CellFormat
    row: RepeaterEntry
  }): Promise<{ slides: PouredSlide[] }>
  applyCoverOverride(slide: PouredSlide, cover: { src: string; fit: 'cover' }): PouredSlide | null
}

const repeaterOf = ({ frame }: Layer) => (frame?.repeater ?? null) as RepeaterBake | null
/** With the values that a new repeater starts with where the frame has none. */
export function repeaterSettingsOf(frame: Layer) {
  const stored = repeaterOf(frame)
  const source = { kind: 'catalog' as const, query: 'featured', limit: 6, ...stored?.source }
  return { componentSwatchId: '', columns: 3, ...stored, source }
}
export const cellId = (frameId: string, slug: string, index: number) =>
  `repeat-${frameId}-${slug.replace(/[^A-Za-z0-9-]+/g, '-').toLowerCase()}-${index}`

/** The root and everything in it, the child listed last first; empty when the root is not there. */
export function collectSubtree(rootId: string, layers: readonly Layer[]): Layer[] {
  const root = layers.find((layer) => layer.id === rootId)
  const found = new Set<Layer>()
  const stack = root ? [root] : []
  for (let layer = stack.pop(); layer; layer = stack.pop()) {
    if (found.has(layer)) continue
    found.add(layer)
    stack.push(...layers.filter((child) => child.parentId === layer!.id))
  }
  return [...found]
}
export const collectDescendants = (layers: readonly Layer[], parentId: string): Layer[] =>
  collectSubtree(parentId, layers).slice(1)

export function computeRepeaterCellSize(
  innerWidth: number,
  gap: number,
  columns: number,
  component: Size,
): { cellW: number; cellH: number } {
  const count = Math.max(1, Math.floor(columns))
  const cellW = Math.floor((innerWidth - gap * (count - 1)) / count)
  return { cellW, cellH: Math.round((cellW * component.height) / component.width) }
}

/** One card: the component with an entry's fields, as layers of the repeater frame. */
export async function buildRepeaterCell(
  pouring: CardPouring,
  { frameId, siteComponentId }: { frameId: string; siteComponentId: string },
  component: ComponentDefinition,
  entry: RepeaterEntry,
  { cellW, cellH }: { cellW: number; cellH: number },
): Promise<Layer[]> {
  const { width, height } = component
  const format: CellFormat = {
    id: 'repeater-cell',
    label: 'Repeater Cell',
    width,
    height,
    ratio: `${width}:${height}`,
    intent: 'web',
    isCustom: true,
  }
  const templateLayers = instantiateComponentSwatch(component, component, { origin: { x: 0, y: 0 } })
  const { slides } = await pouring.pour({ componentId: siteComponentId, templateLayers, format, row: entry })
  const [slide] = slides
  const { coverUrl } = entry
  const covered = slide && coverUrl ? pouring.applyCoverOverride(slide, { src: coverUrl, fit: 'cover' }) : null
  const poured = (covered ?? slide)?.variants[getVariantKey('en', format.id, 'main')]?.layers ?? []
  const ids = new Map(poured.map((layer, index) => [layer.id, cellId(frameId, entry.slug, index)]))
  return scaleLayers(poured, { scaleX: cellW / width, scaleY: cellH / height }).map((layer, index) => {
    const cell = { ...layer, id: ids.get(layer.id)! }
    if (index) return { ...cell, parentId: ids.get(layer.parentId ?? '') ?? layer.parentId }
    // A card is no instance: changes of the component must not drop what it holds.
    const { componentSwatchId: _link, ...frame } = layer.frame ?? ({} as FrameRecord)
    return { ...cell, parentId: frameId, ...(layer.frame && { frame: frame as FrameRecord }) }
  })
}

export interface BakeTemplate {
  component: ComponentDefinition
  siteComponentId: string
  templateHash: string
}
export interface BakeResult {
  frame: Layer
  children: Layer[]
  rowCount: number
  skippedLockedCount: number
  message?: string
}

function placeCells(frame: Layer, cells: Layer[][]): Layer[] {
  const grid = { ...frame, frame: { ...frame.frame!, layout: 'auto-grid', gap: frame.frame?.gap ?? 0 } }
  const roots = cells.flatMap(([root], zIndex) => (root ? [{ ...root, zIndex }] : []))
  const { children } = computeFrameLayout(grid, roots)
  const placed = new Map(
    roots.map((root) => [
      root.id,
      { ...root, x: children.get(root.id)?.x ?? root.x, y: children.get(root.id)?.y ?? root.y },
    ]),
  )
  return cells.flat().map((layer) => placed.get(layer.id) ?? layer)
}

/** Builds one card for each entry; locked cards stay as they are. */
export async function bakeRepeater(
  pouring: CardPouring,
  frame: Layer,
  { component, siteComponentId, templateHash }: BakeTemplate,
  entries: readonly RepeaterEntry[],
  { columns, existingChildren }: { columns: number; existingChildren: readonly Layer[] },
): Promise<BakeResult> {
  if (!componentFrame(component)) throw new Error('bakeRepeater: component is not a frame-rooted swatch')
  const used = entries.slice(0, REPEATER_EDITOR_CAP)
  if (!used.length) {
    const message = '0 packs matched — kept the existing children from the last bake.'
    return { frame, children: [...existingChildren], rowCount: 0, skippedLockedCount: 0, message }
  }
  const { gap = 0, padding } = frame.frame ?? {}
  const innerWidth = frame.width - (padding?.left ?? 0) - (padding?.right ?? 0)
  const size = computeRepeaterCellSize(innerWidth, gap, columns, component)
  const locked = new Map(
    existingChildren.filter((layer) => layer.parentId === frame.id && layer.locked).map((layer) => [layer.id, layer]),
  )
  const rootIds = new Set(used.map((entry) => cellId(frame.id, entry.slug, 0)))
  const cells: Layer[][] = []
  let skippedLockedCount = 0
  const keep = (id: string) => {
    cells.push(collectSubtree(id, existingChildren))
    skippedLockedCount++
  }
  for (const [id, entry] of new Map(used.map((entry) => [cellId(frame.id, entry.slug, 0), entry])))
    if (locked.has(id)) keep(id)
    else cells.push(await buildRepeaterCell(pouring, { frameId: frame.id, siteComponentId }, component, entry, size))
  for (const id of locked.keys()) if (!rootIds.has(id)) keep(id)
  const repeater: RepeaterBake = {
    source: { kind: 'catalog', query: 'featured' },
    ...repeaterOf(frame),
    componentSwatchId: component.id,
    columns,
    bakedAt: new Date().toISOString(),
    bakedTemplateHash: templateHash,
  }
  return {
    frame: { ...frame, frame: { ...frame.frame!, layout: 'auto-grid', repeater } },
    children: placeCells(frame, cells),
    rowCount: used.length,
    skippedLockedCount,
  }
}

export function isRepeaterBakeStale(frame: Layer, currentHash: string): boolean {
  const baked = repeaterOf(frame)?.bakedTemplateHash
  return !!baked && baked !== currentHash
}
/** A card whose component is gone can't be baked anew, so it doesn't count. */
export const hasStaleRepeaterBakes = (
  layers: readonly Layer[],
  lookupComponentSwatch: (id: string) => Parameters<typeof componentOf>[0],
): boolean =>
  layers.some((layer) => {
    const id = repeaterOf(layer)?.componentSwatchId
    const component = id ? componentOf(lookupComponentSwatch(id)) : null
    return !!component && isRepeaterBakeStale(layer, computeComponentTemplateHash(component))
  })
