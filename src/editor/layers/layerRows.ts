import { createLayerTree } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import { findBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'

export interface LayerTreeNode {
  layer: Layer
  /** What lies in front comes first. */
  children: LayerTreeNode[]
  depth: number
}

/** What the layers panel shows: groups and frames with what they hold. */
export function buildLayerTree(layers: readonly Layer[]): LayerTreeNode[] {
  const tree = createLayerTree(layers)
  // The slide's background is changed with the slide, not among its layers.
  const background = findBackgroundLayer(layers)
  const shown = new Set<Layer>()
  const build = (layer: Layer, depth: number): LayerTreeNode => {
    shown.add(layer)
    const children = tree.childrenOf(layer.id).toReversed()
    const isRing = children.some((child) => shown.has(child))
    if (isRing) console.warn('[buildLayerTree] Circular reference detected for layer:', layer.id, layer.name)
    return {
      layer,
      depth,
      children: children.flatMap((child) => (shown.has(child) ? [] : [build(child, depth + 1)])),
    }
  }
  const topDown = tree.parentsFirst.filter((layer) => layer !== background).toSorted((a, b) => b.zIndex - a.zIndex)
  const roots = topDown.filter((layer) => !tree.parentOf(layer)).map((layer) => build(layer, 0))
  // Holders that lie in each other hang on no root, and would be lost from sight.
  const stray = topDown.flatMap((layer) => (shown.has(layer) ? [] : [build(layer, 0)]))
  return [...roots, ...stray]
}

export interface LayerRow {
  layer: Layer
  depth: number
  hasChildren: boolean
}

/** The rows from top to bottom, without what lies in closed groups. */
export const listRows = (nodes: readonly LayerTreeNode[], closed: ReadonlySet<string>): LayerRow[] =>
  nodes.flatMap(({ layer, depth, children }) => [
    { layer, depth, hasChildren: children.length > 0 },
    ...(closed.has(layer.id) ? [] : listRows(children, closed)),
  ])
