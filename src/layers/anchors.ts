import type { Point } from '../fills/fill.ts'
import { getRotatedBounds, rotatedBoundsAboutPoint, layerPivot, type Rect } from '../geometry/transform.ts'
import type { Layer, LayerAnchor } from './layer.ts'

/** Below it a move or an offset counts as none. */
const tolerancePx = 0.5
const fractions: Record<string, number> = { l: 0, t: 0, c: 0.5, r: 1, b: 1 }

/** The box around a text's letters, counted from its layer's corner; null when there are none. */
export type InkBounds = (layer: Layer) => Rect | null
const noInk: InkBounds = () => null
type ById = ReadonlyMap<string, Layer>
const idMap = (layers: readonly Layer[]): ById => new Map(layers.map((layer) => [layer.id, layer]))

function pointOf({ x, y, width, height }: Rect, point: string): Point {
  const across = point.includes('l') ? 'l' : point.includes('r') ? 'r' : 'c'
  const down = point.includes('t') ? 't' : point.includes('b') ? 'b' : 'c'
  return { x: x + width * fractions[across]!, y: y + height * fractions[down]! }
}

export function getAnchorBounds(layer: Layer, mode: string = 'frame', inkBounds: InkBounds = noInk): Rect {
  const ink = mode === 'ink' && layer.type === 'text' ? inkBounds(layer) : null
  if (!ink || ink.width <= 0 || ink.height <= 0) return getRotatedBounds(layer, layer.rotation, layer.pivotOverride)
  const corner = { x: layer.x - (layer.pivotOverride?.x ?? 0), y: layer.y - (layer.pivotOverride?.y ?? 0) }
  const box = { ...ink, x: corner.x + ink.x, y: corner.y + ink.y }
  return rotatedBoundsAboutPoint(box, layer.rotation, layerPivot(layer).onCanvas)
}

export function findAnchorCycles(layers: readonly Layer[], byId: ById = idMap(layers)): Set<string> {
  const cycles = new Set<string>()
  const visited = new Set<string>()
  for (const start of layers) {
    const path: string[] = []
    let layer: Layer | undefined = start
    while (layer?.anchor && !visited.has(layer.id)) {
      visited.add(layer.id)
      path.push(layer.id)
      layer = byId.get(layer.anchor.targetLayerId)
    }
    const first = layer ? path.indexOf(layer.id) : -1
    if (first >= 0) for (const id of path.slice(first)) cycles.add(id)
  }
  return cycles
}

/** 0 for a layer that follows none of those considered, else one more than its target. */
function chainDepths(byId: ById, cycles: ReadonlySet<string>): (id: string) => number {
  const depths = new Map<string, number>()
  const depthOf = (id: string): number => {
    const known = depths.get(id)
    if (known !== undefined) return known
    depths.set(id, 0)
    const target = byId.get(id)?.anchor?.targetLayerId
    if (target !== undefined && !cycles.has(id) && byId.has(target)) depths.set(id, depthOf(target) + 1)
    return depths.get(id)!
  }
  return depthOf
}

type AnchorUpdate = Partial<Pick<Layer, 'x' | 'y' | 'width' | 'height'>>

export function computeAnchorUpdate(layer: Layer, target: Layer, inkBounds: InkBounds = noInk): AnchorUpdate | null {
  const { anchor } = layer
  if (!anchor) return null
  const mode = anchor.bounds ?? 'frame'
  const targetBounds = getAnchorBounds(target, mode, inkBounds)
  const follows = (side: 'width' | 'height') => anchor.followSize === side || anchor.followSize === 'both'
  const width = follows('width') ? Math.round(targetBounds.width) : layer.width
  const height = follows('height') ? Math.round(targetBounds.height) : layer.height
  const wanted = pointOf(targetBounds, anchor.point)
  const own = pointOf(getAnchorBounds({ ...layer, width, height }, mode, inkBounds), anchor.selfPoint ?? anchor.point)
  const x = Math.round(layer.x + wanted.x + (anchor.dx || 0) - own.x)
  const y = Math.round(layer.y + wanted.y + (anchor.dy || 0) - own.y)
  const update: AnchorUpdate = {
    ...(Math.abs(x - layer.x) > tolerancePx && { x }),
    ...(Math.abs(y - layer.y) > tolerancePx && { y }),
    ...(width !== layer.width && { width }),
    ...(height !== layer.height && { height }),
  }
  return Object.keys(update).length ? update : null
}

function warnOfStrays(layers: readonly Layer[], byId: ById, cycles: ReadonlySet<string>): void {
  for (const { id, name, anchor } of layers) {
    if (!anchor) continue
    const label = `[anchors] "${name || id}"`
    if (cycles.has(id))
      console.warn(`${label} is in an anchor cycle — keeping its stored position`, id, anchor.targetLayerId)
    else if (!byId.has(anchor.targetLayerId))
      console.warn(`${label} anchors to a layer that is not on this slide — keeping its stored position`)
  }
}

/** Places anchored layers after what they follow. The same list comes back when nothing moved. */
export function resolveLayerAnchors(layers: Layer[], inkBounds: InkBounds = noInk): Layer[] {
  if (!layers.some((layer) => layer.anchor)) return layers
  const byId = new Map(idMap(layers))
  const cycles = findAnchorCycles(layers, byId)
  warnOfStrays(layers, byId, cycles)
  const depthOf = chainDepths(byId, cycles)
  const followers = layers.filter((layer) => depthOf(layer.id) > 0).toSorted((a, b) => depthOf(a.id) - depthOf(b.id))
  let hasMoved = false
  for (const { id, anchor } of followers) {
    const layer = byId.get(id)!
    const update = computeAnchorUpdate(layer, byId.get(anchor!.targetLayerId)!, inkBounds)
    if (!update) continue
    byId.set(id, { ...layer, ...update })
    hasMoved = true
  }
  return hasMoved ? layers.map((layer) => byId.get(layer.id)!) : layers
}

export function orderByAnchorDependency(ids: readonly string[], layers: readonly Layer[]): string[] {
  const byId = idMap(layers)
  if (ids.length < 2 || !ids.some((id) => byId.get(id)?.anchor)) return [...ids]
  const among = new Map(ids.flatMap((id) => (byId.has(id) ? [[id, byId.get(id)!] as const] : [])))
  const depthOf = chainDepths(among, findAnchorCycles(layers, byId))
  return ids.toSorted((a, b) => depthOf(a) - depthOf(b))
}

/** The anchor with the offsets at which the layer stands now; null when they are as stored. */
export function recomputeAnchorOffset(
  layer: Layer,
  layers: readonly Layer[],
  inkBounds: InkBounds = noInk,
): LayerAnchor | null {
  const { anchor } = layer
  const target = layers.find((candidate) => candidate.id === anchor?.targetLayerId)
  if (!anchor || !target || target.id === layer.id) return null
  const mode = anchor.bounds ?? 'frame'
  const from = pointOf(getAnchorBounds(target, mode, inkBounds), anchor.point)
  const own = pointOf(getAnchorBounds(layer, mode, inkBounds), anchor.selfPoint ?? anchor.point)
  const [dx, dy] = [Math.round(own.x - from.x), Math.round(own.y - from.y)]
  const isSame = Math.abs(dx - (anchor.dx || 0)) < tolerancePx && Math.abs(dy - (anchor.dy || 0)) < tolerancePx
  return isSame ? null : { ...anchor, dx, dy }
}

/** A new anchor that leaves the layer where it stands. */
export function buildAnchor(
  layer: Layer,
  layers: readonly Layer[],
  choices: Partial<LayerAnchor> & { targetLayerId: string },
  inkBounds: InkBounds = noInk,
): LayerAnchor {
  const anchor: LayerAnchor = { point: 'c', ...choices, dx: 0, dy: 0 }
  return recomputeAnchorOffset({ ...layer, anchor }, layers, inkBounds) ?? anchor
}

/** True when the candidate follows the layer already, or is the layer itself. */
export function isAnchorCycle(layerId: string, candidateId: string, layers: readonly Layer[]): boolean {
  const byId = idMap(layers)
  const seen = new Set<string>()
  let id: string | undefined = candidateId
  while (id !== undefined && !seen.has(id)) {
    if (id === layerId) return true
    seen.add(id)
    id = byId.get(id)?.anchor?.targetLayerId
  }
  return false
}
