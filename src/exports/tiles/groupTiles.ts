import { normalizeRoleId } from '../../content/pour/roles.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../../layers/layerTree.ts'

/** One picture of a design in one format. */
export interface TileGroup {
  /** It leads the tile. */
  layer: Layer
  layerIds: string[]
  /** The fills and strokes of a frame, without what lies in it. */
  containerPaint?: true
  blendMode: string | null
  z: number
}

const pageBlendModes = new Set(
  'multiply screen overlay darken lighten color-dodge color-burn hard-light soft-light difference exclusion hue saturation color luminosity'.split(
    ' ',
  ),
)
/** Null for the normal one, undefined where a page has none like it. */
function pageBlendMode({ blendMode = 'normal' }: Layer): string | null | undefined {
  if (['normal', 'source-over', 'pass-through'].includes(blendMode)) return null
  return pageBlendModes.has(blendMode) ? blendMode : undefined
}

const isContainer = ({ type }: Layer) => type === 'group' || type === 'frame'
const hasPaint = ({ fills = [], frame, group }: Layer) =>
  fills.some(({ visible }) => visible) || Boolean((frame ?? group)?.strokes?.some(({ enabled }) => enabled))

/** What a container does to its content as one picture can't be shared out among the pieces. */
function isPaintedWhole(layer: Layer): boolean {
  const { shadows = [], shadowEnabled } = (layer.effects ?? {}) as { shadows?: unknown[]; shadowEnabled?: boolean }
  const isTreated = layer.masks?.length || layer.distort || layer.fx || shadows.length || shadowEnabled
  const isMixed = pageBlendMode(layer) !== null || (layer.type === 'frame' && layer.opacity < 1)
  return Boolean(isTreated || isMixed || (layer.type === 'group' && hasPaint(layer)))
}

export const tileRoleOf = (layer: Layer): string => normalizeRoleId(layer.role)

/** From the bottom up. */
export function groupLayersIntoTiles(layers: readonly Layer[]): TileGroup[] {
  const tree = createLayerTree(layers)
  const tiles: TileGroup[] = []
  const visit = (layer: Layer): void => {
    if (layer.visible === false) return
    if (isContainer(layer) && !isPaintedWhole(layer)) {
      if (hasPaint(layer))
        tiles.push({ layer, layerIds: [layer.id], containerPaint: true, blendMode: null, z: tiles.length })
      return tree.childrenOf(layer.id).forEach(visit)
    }
    const layerIds = [layer, ...tree.descendantsOf([layer.id])].map(({ id }) => id)
    const blendMode = layer.type === 'adjustment' ? undefined : pageBlendMode(layer)
    const below = tiles.at(-1)
    if (blendMode === undefined && below) below.layerIds.push(...layerIds)
    else if (layer.type !== 'adjustment') tiles.push({ layer, layerIds, blendMode: blendMode ?? null, z: tiles.length })
  }
  tree.parentsFirst.filter((layer) => !tree.parentOf(layer)).forEach(visit)
  return tiles
}

export function ancestorsOf(tree: LayerTree, layer: Layer): Layer[] {
  const found: Layer[] = []
  for (let up = tree.parentOf(layer); up && !found.includes(up); up = tree.parentOf(up)) found.push(up)
  return found
}

const unpainted = (layer: Layer): Layer => ({
  ...layer,
  fills: [],
  ...(layer.frame && { frame: { ...layer.frame, strokes: [] } }),
})

/**
 * What is drawn for a tile. The frames around it come unpainted, as they place and clip it; its other layers come
 * see-through where it may follow them: a mask's outline, an anchor, the neighbours in a frame that lays out.
 */
export function layersOfTile(layers: readonly Layer[], tile: TileGroup): Layer[] {
  const tree = createLayerTree(layers)
  const own = layers.filter(({ id }) => tile.layerIds.includes(id))
  const around = own.flatMap((layer) => ancestorsOf(tree, layer))
  const followed = new Set([
    ...own.flatMap(({ masks = [], anchor }) => [
      anchor?.targetLayerId,
      ...masks.map((mask) => mask?.shapeSource?.layerId),
    ]),
    ...[...around, ...own]
      .filter(({ frame }) => frame && frame.layout !== 'free')
      .flatMap(({ id }) => tree.childrenOf(id).map((child) => child.id)),
  ])
  return layers.flatMap((layer) => {
    // The page blends it.
    if (layer === tile.layer) return { ...layer, blendMode: 'normal' }
    if (own.includes(layer)) return layer
    if (around.includes(layer)) return unpainted(layer)
    return followed.has(layer.id) ? { ...layer, opacity: 0 } : []
  })
}
