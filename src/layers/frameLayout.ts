import type { Layer } from './layer.ts'
import { createLayerTree } from './layerTree.ts'
import type { Size } from './mask.ts'

export interface EffectiveSize {
  w: number
  h: number
}
export interface PlacedChild {
  x: number
  y: number
  width?: number
  height?: number
}
export interface FrameLayoutResult {
  /** Frame-local places; empty when the layout leaves the children where they are. */
  children: Map<string, PlacedChild>
  /** Without padding; absent when the frame is empty. */
  contentBounds?: Size
}
interface Alignment {
  primary: string
  cross: string
}
interface Spacing {
  padding: { top: number; right: number; bottom: number; left: number }
  gap: number
  alignment: Alignment
}
type Sizes = ReadonlyMap<string, EffectiveSize>

const noPadding = { top: 0, right: 0, bottom: 0, left: 0 }
const spacingOf = ({ frame }: Layer): Spacing => ({
  padding: { ...noPadding, ...frame?.padding },
  gap: frame?.gap ?? 0,
  alignment: { primary: 'start', cross: 'start', ...frame?.alignment },
})
const sizeOf = (layer: Layer, sizes?: Sizes): EffectiveSize =>
  sizes?.get(layer.id) ?? { w: layer.width, h: layer.height }
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Where each child begins along the line, and the gap that results. Too little room makes the free space negative. */
export function distributePrimaryAxis(
  sizes: readonly number[],
  gap: number,
  primary: string,
  innerLength: number,
  naturalLength: number,
): { offsets: number[]; finalGap: number } {
  const count = sizes.length
  if (!count) return { offsets: [], finalGap: gap }
  const free = innerLength - naturalLength
  const spread: Record<string, [first: number, finalGap: number]> = {
    center: [free / 2, gap],
    end: [free, gap],
    'space-between': [0, count > 1 ? gap + free / (count - 1) : gap],
    'space-around': [free / count / 2, gap + free / count],
  }
  const [first, finalGap] = spread[primary] ?? [0, gap]
  let next = first
  const offsets = sizes.map((size) => {
    const offset = next
    next += size + finalGap
    return offset
  })
  return { offsets, finalGap }
}

function crossOffset(cross: string, size: number, inner: number): number {
  if (cross === 'center') return (inner - size) / 2
  return cross === 'end' ? inner - size : 0
}

export function layoutLinear(
  children: readonly Layer[],
  sizes: Sizes | undefined,
  { padding, gap, alignment: { primary, cross } }: Spacing,
  innerLength: number,
  innerCross: number,
  axis: 'row' | 'column',
): FrameLayoutResult {
  const isRow = axis === 'row'
  const boxes = children.map((child) => sizeOf(child, sizes))
  const along = boxes.map(({ w, h }) => (isRow ? w : h))
  const across = boxes.map(({ w, h }) => (isRow ? h : w))
  const natural = sum(along) + gap * (children.length - 1)
  const { offsets, finalGap } = distributePrimaryAxis(along, gap, primary, innerLength, natural)
  const placed = children.map(({ id }, index): [string, PlacedChild] => {
    const side = crossOffset(cross, across[index]!, innerCross)
    const place = isRow
      ? { x: padding.left + offsets[index]!, y: padding.top + side }
      : { x: padding.left + side, y: padding.top + offsets[index]! }
    if (cross !== 'stretch') return [id, place]
    return [id, { ...place, [isRow ? 'height' : 'width']: innerCross }]
  })
  const end = (offsets.at(-1) ?? 0) + (along.at(-1) ?? 0)
  const length = primary === 'start' ? end : Math.min(end, natural + (finalGap - gap) * (children.length - 1))
  const depth = Math.max(...across)
  return {
    children: new Map(placed),
    contentBounds: isRow ? { width: length, height: depth } : { width: depth, height: length },
  }
}

/** Rows filled in list order, each as long as the width allows. */
function layoutGrid(
  children: readonly Layer[],
  sizes: Sizes | undefined,
  spacing: Spacing,
  innerWidth: number,
): FrameLayoutResult {
  const { gap, padding } = spacing
  const rows: Layer[][] = []
  let used = Infinity
  for (const child of children) {
    const { w } = sizeOf(child, sizes)
    // Half a pixel of grace: cell widths are rounded.
    if (used + gap + w > innerWidth + 0.5) {
      rows.push([child])
      used = w
    } else {
      rows.at(-1)!.push(child)
      used += gap + w
    }
  }
  const placed = new Map<string, PlacedChild>()
  let [top, widest] = [0, 0]
  for (const row of rows) {
    const height = Math.max(...row.map((child) => sizeOf(child, sizes).h))
    const natural = sum(row.map((child) => sizeOf(child, sizes).w)) + gap * (row.length - 1)
    const length = Number.isFinite(innerWidth) ? innerWidth : natural
    const line = layoutLinear(
      row,
      sizes,
      { ...spacing, padding: { ...padding, top: padding.top + top } },
      length,
      height,
      'row',
    )
    line.children.forEach((place, id) => placed.set(id, place))
    widest = Math.max(widest, line.contentBounds!.width)
    top += height + gap
  }
  return { children: placed, contentBounds: { width: widest, height: Math.max(0, top - gap) } }
}

export function computeFrameLayout(frame: Layer, children: readonly Layer[], sizes?: Sizes): FrameLayoutResult {
  if (!children.length) return { children: new Map() }
  const boxes = children.map((child) => sizeOf(child, sizes))
  const { layout = 'free', autoSizeX, autoSizeY } = frame.frame ?? {}
  if (layout === 'free')
    return {
      children: new Map(),
      contentBounds: {
        width: Math.max(0, ...children.map((child, index) => child.x + boxes[index]!.w)),
        height: Math.max(0, ...children.map((child, index) => child.y + boxes[index]!.h)),
      },
    }
  const spacing = spacingOf(frame)
  const { padding, gap } = spacing
  const width = Math.max(0, frame.width - padding.left - padding.right)
  const height = Math.max(0, frame.height - padding.top - padding.bottom)
  const gaps = gap * (children.length - 1)
  if (layout === 'auto-row') {
    const length = autoSizeX ? sum(boxes.map(({ w }) => w)) + gaps : width
    return layoutLinear(
      children,
      sizes,
      spacing,
      length,
      autoSizeY ? Math.max(...boxes.map(({ h }) => h)) : height,
      'row',
    )
  }
  if (layout === 'auto-column') {
    const length = autoSizeY ? sum(boxes.map(({ h }) => h)) + gaps : height
    return layoutLinear(
      children,
      sizes,
      spacing,
      length,
      autoSizeX ? Math.max(...boxes.map(({ w }) => w)) : width,
      'column',
    )
  }
  return layoutGrid(children, sizes, spacing, autoSizeX ? Infinity : width)
}

export function computeFrameAutoSize(frame: Layer, bounds: Size | undefined): Size {
  const { autoSizeX, autoSizeY, layout = 'free' } = frame.frame ?? {}
  const padding = layout === 'free' ? noPadding : spacingOf(frame).padding
  return {
    width: autoSizeX ? padding.left + padding.right + (bounds?.width ?? 0) : frame.width,
    height: autoSizeY ? padding.top + padding.bottom + (bounds?.height ?? 0) : frame.height,
  }
}

/** The size of every layer once frames have grown to their content, innermost frames first. */
export function computeFrameSizes(layers: readonly Layer[]): Map<string, EffectiveSize> {
  const sizes = new Map<string, EffectiveSize>()
  const tree = createLayerTree(layers)
  const measure = (layer: Layer): void => {
    if (sizes.has(layer.id)) return
    // Set first: a frame that holds itself meets its stored size.
    sizes.set(layer.id, { w: layer.width, h: layer.height })
    if (layer.type !== 'frame') return
    const children = tree.childrenOf(layer.id).filter((child) => child.visible)
    children.forEach(measure)
    const { width, height } = computeFrameAutoSize(layer, computeFrameLayout(layer, children, sizes).contentBounds)
    sizes.set(layer.id, { w: width, h: height })
  }
  layers.forEach(measure)
  return sizes
}

export function applyFrameLayoutPositions(
  children: readonly Layer[],
  { children: placed }: FrameLayoutResult,
): Layer[] {
  return children.map((child) => (placed.has(child.id) ? { ...child, ...placed.get(child.id) } : child))
}

/** The layers that are drawn in other places or sizes than they have: in frames that lay out, or follow their content. */
export function layOutFrames(layers: readonly Layer[], tree = createLayerTree(layers)): Map<string, Layer> {
  const frames = layers.filter((layer) => layer.type === 'frame')
  const changed = new Map<string, Layer>()
  if (!frames.length) return changed
  const sizes = computeFrameSizes(layers)
  const change = (layer: Layer, place: Partial<Layer>) =>
    changed.set(layer.id, { ...(changed.get(layer.id) ?? layer), ...place })
  for (const frame of frames) {
    const { w: width, h: height } = sizes.get(frame.id)!
    if (width !== frame.width || height !== frame.height) change(frame, { width, height })
    const children = tree.childrenOf(frame.id).filter((child) => child.visible)
    const places = computeFrameLayout(frame, children, sizes).children
    for (const child of children) if (places.has(child.id)) change(child, places.get(child.id)!)
  }
  return changed
}
