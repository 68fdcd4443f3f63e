import type { Layer } from './layer.ts'

/** Who lies in whom, looked up once for a list. Siblings are in paint order: bottom first. */
export interface LayerTree {
  byId: ReadonlyMap<string, Layer>
  parentOf(layer: Layer): Layer | null
  childrenOf(parentId: string): readonly Layer[]
  /** Everything below the given layers, without them, each once. */
  descendantsOf(ids: readonly string[]): Layer[]
  /** Parents before their children, siblings in paint order; parents that contain each other come last. */
  parentsFirst: readonly Layer[]
}

const nobody: readonly Layer[] = Object.freeze([])

export function createLayerTree(layers: readonly Layer[]): LayerTree {
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  // Older files name the parent instead of giving its id.
  const holders = layers.filter(({ type }) => type === 'group' || type === 'frame')
  const byName = new Map(holders.toReversed().map((layer) => [layer.name, layer]))
  const parentOf = ({ parentId }: Layer) => (parentId ? (byId.get(parentId) ?? byName.get(parentId) ?? null) : null)
  const sorted = layers.toSorted((a, b) => a.zIndex - b.zIndex)
  const children = new Map<string, Layer[]>()
  const roots: Layer[] = []
  for (const layer of sorted) {
    const parent = parentOf(layer)
    if (!parent) roots.push(layer)
    else if (children.has(parent.id)) children.get(parent.id)!.push(layer)
    else children.set(parent.id, [layer])
  }
  const reached = new Map<string, Layer>()
  const visit = (layer: Layer): void => {
    if (reached.has(layer.id)) return
    reached.set(layer.id, layer)
    children.get(layer.id)?.forEach(visit)
  }
  roots.forEach(visit)
  sorted.forEach(visit)
  const childrenOf = (id: string) => children.get(id) ?? nobody
  const descendantsOf = (ids: readonly string[]) => {
    const found = new Set(ids)
    // A set takes new entries while it is walked, and each only once: loops end.
    for (const id of found) for (const child of childrenOf(id)) found.add(child.id)
    return [...found].slice(new Set(ids).size).map((id) => byId.get(id)!)
  }
  return { byId, parentOf, childrenOf, descendantsOf, parentsFirst: [...reached.values()] }
}

/** Those that lie in none of the others: a chosen group is often chosen together with what it holds. */
export function listOutermost(tree: LayerTree, chosenIds: readonly string[]): Layer[] {
  const chosen = [...tree.byId.values()].filter((layer) => chosenIds.includes(layer.id))
  const inside = new Set(chosen.flatMap((layer) => tree.descendantsOf([layer.id])))
  return chosen.filter((layer) => !inside.has(layer))
}

/**
 * The layers whose own place changes when these are moved: what lies in a chosen frame goes with it, what lies in a
 * group stands on the canvas by itself.
 */
export function listMovedLayers(tree: LayerTree, chosenIds: readonly string[]): Layer[] {
  const chosen = new Set(chosenIds)
  const isCarried = (layer: Layer): boolean => {
    const parent = tree.parentOf(layer)
    return parent !== null && ((parent.type === 'frame' && chosen.has(parent.id)) || isCarried(parent))
  }
  const groups = chosenIds.filter((id) => tree.byId.get(id)?.type === 'group')
  const inGroups = tree.descendantsOf(groups).map((layer) => layer.id)
  return [...new Set([...chosenIds, ...inGroups])]
    .map((id) => tree.byId.get(id))
    .filter((layer): layer is Layer => layer !== undefined && !isCarried(layer))
}

export const collectDescendantLayerIds = (layers: readonly Layer[], layerId: string): string[] =>
  createLayerTree(layers)
    .descendantsOf([layerId])
    .map(({ id }) => id)

export type LayerTier = 'background' | 'slide'
export const tierOf = (layer: Pick<Layer, 'tier'>): LayerTier => (layer.tier === 'background' ? 'background' : 'slide')

export const idsWithDescendants = (layers: readonly Layer[], layerId: string): Set<string> =>
  new Set([layerId, ...collectDescendantLayerIds(layers, layerId)])
export const zIndexAbove = (layers: readonly Layer[], tier: LayerTier): number =>
  1 + Math.max(0, ...layers.filter((layer) => tierOf(layer) === tier).map(({ zIndex }) => zIndex ?? 0))

/** Null when nothing changes. A child stays in the tier of its group, and what the audience types into stays in front. */
export function moveLayerToTier(layers: readonly Layer[], layerId: string, tier: LayerTier): Layer[] | null {
  const moved = layers.find(({ id }) => id === layerId)
  if (!moved || moved.parentId || moved.type === 'input' || tierOf(moved) === tier) return null
  const ids = idsWithDescendants(layers, layerId)
  const zIndex = zIndexAbove(
    layers.filter(({ id }) => !ids.has(id)),
    tier,
  )
  return layers.map((layer) => {
    if (!ids.has(layer.id)) return layer
    const { tier: _tier, ...others } = layer
    const placed = { ...others, ...(layer === moved && { zIndex }) }
    // A background outlasts its slide, so it has no part in the slide's build.
    const { textBuild: _build, ...lasting } = placed
    return tier === 'background' ? { ...lasting, tier } : placed
  })
}
