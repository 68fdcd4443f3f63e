import { getTransformedLayerBounds, unionOfRects, type Rect } from '../geometry/transform.ts'
import { shiftTrees } from '../layers/copies.ts'
import type { Layer } from '../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../layers/layerTree.ts'
import {
  getShapeStrokes,
  getVectorStrokes,
  isStrokeShown,
  strokeStartOffsets,
} from '../renderer/geometry/strokeSpec.ts'
import { getTextStrokes } from '../renderer/text/textStrokes.ts'
import type { ShadowEntry } from '../model/layerShadows.ts'

const isInFrame = (tree: LayerTree, layer: Layer): boolean => {
  const parent = tree.parentOf(layer)
  return parent !== null && (parent.type === 'frame' || isInFrame(tree, parent))
}

/** How far strokes and shadows reach out of a layer's box. */
function reachOf(layer: Layer): number {
  const { type, shape, vector, text, frame, group, effects } = layer
  const holder = { shape, vector, text, frame, group }[type as 'shape']
  const ofType = { shape: getShapeStrokes, vector: getVectorStrokes, text: getTextStrokes }[type as 'shape']
  const strokes = ofType?.(layer) ?? (frame ?? group)?.strokes ?? []
  const starts = strokeStartOffsets(strokes, holder?.strokeStacking)
  const ends = strokes.map((stroke, index) =>
    isStrokeShown(stroke) ? starts[index]! + stroke.width + (stroke.distance ?? 0) : 0,
  )
  const shadows = ((effects?.['shadows'] ?? []) as ShadowEntry[])
    .filter((shadow) => shadow.enabled && !shadow.inner)
    .map(({ offsetX = 0, offsetY = 0, distance = 0, blur = 5 }) => {
      return Math.max(Math.abs(offsetX), Math.abs(offsetY), distance) + 2 * blur
    })
  const strokeReach = Math.max(0, ...ends)
  return strokeReach + Math.max(0, ...shadows)
}

function drawnBounds(layer: Layer) {
  const [width, height] = [layer.width || 100, layer.height || 100]
  const reach = reachOf(layer)
  const contentRect = { x: -reach, y: -reach, width: width + 2 * reach, height: height + 2 * reach }
  return getTransformedLayerBounds({ ...layer, width, height }, { contentRect })
}

/** Layers beside the others whose outlines these are masked by. */
function maskSources(all: readonly Layer[], layers: readonly Layer[]): Layer[] {
  const wanted = new Set(layers.flatMap(({ masks = [] }) => masks.map((mask) => mask?.shapeSource?.layerId)))
  return all
    .filter((layer) => wanted.has(layer.id) && !layers.some((one) => one.id === layer.id))
    .map(({ parentId: _parent, ...layer }) => ({ ...layer, visible: false }))
}

export interface LayerCutOut extends Rect {
  name: string
  /** The chosen layer first. */
  layers: Layer[]
}
/** A layer by itself, at the corner of a canvas that just holds it. Null when it shows nothing. */
export function cutOutLayer(all: readonly Layer[], layer: Layer): LayerCutOut | null {
  const { parentId: _parent, anchor: _anchor, ...root } = layer
  const layers = [root, ...createLayerTree(all).descendantsOf([layer.id])]
  const tree = createLayerTree(layers)
  // What lies in a frame is placed from the frame's corner, which the frame's own box stands for.
  const shown = layers.filter((one) => one.type !== 'group' && !isInFrame(tree, one))
  if (!shown.length) return null
  const inner = unionOfRects(shown.map(drawnBounds))
  const around = Math.max(0, ...layers.filter(({ type }) => type === 'group').map(reachOf))
  const box = {
    x: inner.x - around,
    y: inner.y - around,
    width: inner.width + 2 * around,
    height: inner.height + 2 * around,
  }
  return {
    name: layer.name || 'layer',
    layers: shiftTrees([...layers, ...maskSources(all, layers)], -box.x, -box.y),
    x: box.x,
    y: box.y,
    width: Math.ceil(box.width),
    height: Math.ceil(box.height),
  }
}
