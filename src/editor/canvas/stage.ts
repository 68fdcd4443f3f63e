import type { Point } from '../../fills/fill.ts'
import {
  applyMatrix,
  combineMatrices,
  cornersOf,
  getLayerMatrix,
  invertMatrix,
  layerPivot,
  unionOfRects,
  boundsOfPoints,
  type Matrix,
  type Rect,
} from '../../geometry/transform.ts'
import { layOutFrames } from '../../layers/frameLayout.ts'
import { createLayerTree, type LayerTree } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { isInteractiveQuestionGroup } from '../../layers/questionGroups.ts'

/**
 * Where the slide stands in the window, and its layers on the slide. Handles, hit tests, text field and tests all ask
 * here, so that they agree with each other and with the picture.
 */
export interface Camera extends Point {
  /** Screen pixels per unit of the slide. */
  zoom: number
}
export interface StageInput {
  viewport: Size
  design: Size
  camera: Camera
  /** What panels cover at the sides, in pixels. */
  covered: { left: number; right: number }
}

/** In pixels of the canvas area. */
export function stageRect({ viewport, design, camera, covered }: StageInput): Rect {
  const visibleWidth = Math.max(viewport.width - covered.left - covered.right, 1)
  const [width, height] = [design.width * camera.zoom, design.height * camera.zoom]
  return {
    x: covered.left + visibleWidth / 2 - width / 2 - camera.x * camera.zoom,
    y: viewport.height / 2 - height / 2 - camera.y * camera.zoom,
    width,
    height,
  }
}

/** `stage` is where the stage lies in the window now, so the camera is in it already. */
export const clientToDesign = (
  clientX: number,
  clientY: number,
  stage: { left: number; top: number },
  zoom: number,
): Point => ({
  x: (clientX - stage.left) / zoom,
  y: (clientY - stage.top) / zoom,
})

/** A layer's box as it stands on the slide, turned by `rotation` degrees about its origin. */
export interface LayerFrame {
  left: number
  top: number
  width: number
  height: number
  rotation: number
  originX: number
  originY: number
}

/** A layer list as it is drawn: with the places that frames give to what they hold. */
export interface Placement {
  tree: LayerTree
  /** What is drawn last comes first. */
  topDown: readonly Layer[]
  /** The layer with the place and size that it takes in its holder. */
  laidOut(layer: Layer): Layer
  /** From the space in which the layer's own `x` and `y` count onto the slide. */
  holderMatrix(layer: Layer): Matrix
}

const identity: Matrix = [1, 0, 0, 1, 0, 0]

function place(layers: readonly Layer[]): Placement {
  const tree = createLayerTree(layers)
  const changed = layOutFrames(layers, tree)
  const laidOut = (layer: Layer) => changed.get(layer.id) ?? layer
  const holderMatrix = (layer: Layer): Matrix => {
    const seen = new Set([layer.id])
    let matrix = identity
    for (let holder = tree.parentOf(layer); holder && !seen.has(holder.id); holder = tree.parentOf(holder)) {
      seen.add(holder.id)
      // What lies in a group stands on the slide by itself.
      if (holder.type === 'frame') matrix = combineMatrices(getLayerMatrix(laidOut(holder)), matrix)
    }
    return matrix
  }
  return { tree, topDown: tree.parentsFirst.toReversed(), laidOut, holderMatrix }
}

const placements = new WeakMap<readonly Layer[], Placement>()

/** Worked out once for each list. */
export function placeLayers(layers: readonly Layer[]): Placement {
  const known = placements.get(layers)
  if (known) return known
  const placement = place(layers)
  placements.set(layers, placement)
  return placement
}

const upright = ({ x, y, width, height }: Rect): LayerFrame => ({
  left: x,
  top: y,
  width,
  height,
  rotation: 0,
  originX: x + width / 2,
  originY: y + height / 2,
})

/** The upright box around a frame. */
export function rotatedLayerBounds({ left, top, width, height, rotation, originX, originY }: LayerFrame): Rect {
  const angle = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const turn: Matrix = [
    cos,
    sin,
    -sin,
    cos,
    originX - cos * originX + sin * originY,
    originY - sin * originX - cos * originY,
  ]
  return boundsOfPoints(cornersOf({ x: left, y: top, width, height }).map((corner) => applyMatrix(turn, corner)))
}

/** A group has no picture of its own: it is as large as what it holds. */
function groupFrame(group: Layer, layers: readonly Layer[], { tree }: Placement): LayerFrame | null {
  if (isInteractiveQuestionGroup(group)) return null
  const members = tree.childrenOf(group.id).filter((child) => child.visible && child.type !== 'adjustment')
  if (!members.length) return null
  return upright(unionOfRects(members.map((member) => rotatedLayerBounds(getLayerFrame(member, layers)))))
}

export function getLayerFrame(layer: Layer, layers: readonly Layer[]): LayerFrame {
  const placement = placeLayers(layers)
  const ofGroup = layer.type === 'group' ? groupFrame(layer, layers, placement) : null
  if (ofGroup) return ofGroup
  const laid = placement.laidOut(layer)
  const holder = placement.holderMatrix(layer)
  const { inBox, onCanvas } = layerPivot(laid)
  const origin = applyMatrix(holder, onCanvas)
  const isMirrored = holder[0] * holder[3] - holder[1] * holder[2] < 0
  const scaleX = Math.hypot(holder[0], holder[1]) * Math.abs(laid.scaleX ?? 1)
  const scaleY = Math.hypot(holder[2], holder[3]) * Math.abs(laid.scaleY ?? 1)
  const holderTurn = (Math.atan2(holder[1], holder[0]) * 180) / Math.PI
  // A mirrored box shows the other side of its pivot.
  const before = laid.flipX ? laid.width - inBox.x : inBox.x
  const above = laid.flipY ? laid.height - inBox.y : inBox.y
  return {
    left: origin.x - before * scaleX,
    top: origin.y - above * scaleY,
    width: laid.width * scaleX,
    height: laid.height * scaleY,
    rotation: holderTurn + (isMirrored ? -1 : 1) * (laid.rotation || 0),
    originX: origin.x,
    originY: origin.y,
  }
}

/** As if it weren't turned. What lies in a frame counts its own place from there. */
export function boxOnSlide(layer: Layer, layers: readonly Layer[]): Rect {
  const { left: x, top: y, width, height } = getLayerFrame(layer, layers)
  return { x, y, width, height }
}

/** A point of the slide in the space in which the layer's own `x` and `y` count; null where that space is flat. */
export function inHolder(layer: Layer, placement: Placement, point: Point): Point | null {
  const back = invertMatrix(placement.holderMatrix(layer))
  return back && applyMatrix(back, point)
}

/** From a layer's box into its holder as it is drawn, skew included. */
export function drawnMatrix(layer: Layer): Matrix {
  if (!layer.skewX && !layer.skewY) return getLayerMatrix(layer)
  const slope = (degrees = 0) => Math.tan((degrees * Math.PI) / 180)
  const { x, y } = layerPivot(layer).inBox
  const [across, down] = [slope(layer.skewX), slope(layer.skewY)]
  const turned = getLayerMatrix({ ...layer, scaleX: 1, scaleY: 1, flipX: false, flipY: false })
  const stretched = getLayerMatrix({
    ...layer,
    x: layer.pivotOverride?.x ?? 0,
    y: layer.pivotOverride?.y ?? 0,
    rotation: 0,
  })
  return combineMatrices(turned, combineMatrices([1, down, across, 1, -across * y, -down * x], stretched))
}

/** A point of the layer's box on the slide. */
export function pointOnSlide(layer: Layer, layers: readonly Layer[], point: Point): Point {
  const placement = placeLayers(layers)
  return applyMatrix(placement.holderMatrix(layer), applyMatrix(drawnMatrix(placement.laidOut(layer)), point))
}

/** A point of the slide, counted from the corner of the layer's box. */
export function pointInBox(layer: Layer, layers: readonly Layer[], point: Point): Point | null {
  const placement = placeLayers(layers)
  const laid = placement.laidOut(layer)
  const at = inHolder(laid, placement, point)
  const back = invertMatrix(drawnMatrix(laid))
  return at && back && applyMatrix(back, at)
}

/** A move on the slide as a move of the layer's own `x` and `y`. */
export function moveInHolder(layer: Layer, placement: Placement, { x, y }: Point): Point {
  const [a, b, c, d] = placement.holderMatrix(layer)
  const back = invertMatrix([a, b, c, d, 0, 0])
  return back ? applyMatrix(back, { x, y }) : { x, y }
}
