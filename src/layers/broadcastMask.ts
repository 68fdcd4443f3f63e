import { unionOfRects, type Rect } from '../geometry/transform.ts'
import { resolveTextContent } from '../text/resolveText.ts'
import type { Layer } from './layer.ts'
import { createLayerTree } from './layerTree.ts'
import type { Size } from './mask.ts'
import { scaleTextStyle } from './scaleContent.ts'
import { stackTexts, type TextHeight } from './stackTexts.ts'

/** The window of a video picture in which a slide is shown. */
export interface MaskShape extends Rect {
  name: string
  rotation: number
  shapeType: string
  fill: string
  cornerRadius: number
  feather: number
}

export function readMaskShape(layer: Layer, canvas: Size, name: string): MaskShape {
  const {
    x = 0,
    y = 0,
    width = canvas.width,
    height = canvas.height,
    rotation = 0,
    frame,
    shape,
  } = layer as Partial<Layer>
  const place = { name, x, y, width, height, rotation }
  if (layer.type === 'frame') {
    const feather = Math.max(0, Number(frame?.['clipFeather']) || 0)
    return { ...place, shapeType: 'rect', fill: '#888888', cornerRadius: frame?.cornerRadius ?? 0, feather }
  }
  const kind = shape?.['shapeType'] ?? shape?.type
  return {
    ...place,
    shapeType: typeof kind === 'string' ? kind : 'rect',
    fill: typeof shape?.fill === 'string' ? shape.fill : '#888888',
    cornerRadius: shape?.cornerRadius ?? 0,
    feather: 0,
  }
}

const groupPrefix = 'broadcast-group-'
export const hasBroadcastMask = (layers: readonly Layer[]): boolean =>
  layers.some((layer) => layer.type === 'group' && layer.id.startsWith(groupPrefix))

const shortRoles = new Set(['heading', 'subtitle', 'information'])
const longRoles = new Set(['scripture', 'quote', 'bullets'])
const longTextShare = 0.85
const defaultFontSize = 24
const longFontSizes = { least: 12, most: 72 }
const leastShortFontSize = 8

function isLongText(layer: Layer): boolean {
  const role = layer.role ?? layer.inferredRole ?? ''
  if (shortRoles.has(role) || longRoles.has(role)) return longRoles.has(role)
  const text = resolveTextContent(layer.text?.content)
  return text.length > 100 || text.split('\n').length > 2
}

const boxOf = ({ x = 0, y = 0, width, height }: Partial<Layer>): Rect => ({
  x,
  y,
  width: width || 100,
  height: height || 100,
})

/** Fills most of the window, with letters as large as the new area allows. */
function placeLongText(layer: Layer, mask: MaskShape): Layer {
  const [width, height] = [mask.width * longTextShare, mask.height * longTextShare]
  const old = boxOf(layer)
  const fontSize = layer.text?.fontSize || defaultFontSize
  const wanted = Math.round(fontSize * Math.sqrt((width * height) / (old.width * old.height)))
  const size = Math.min(longFontSizes.most, Math.max(longFontSizes.least, wanted))
  return {
    ...layer,
    x: mask.x + (mask.width - width) / 2,
    y: mask.y + (mask.height - height) / 2,
    width,
    height,
    ...(layer.text && { text: scaleTextStyle(layer.text, size / fontSize) }),
  }
}

/** Short texts keep their arrangement: they shrink and move as one block. */
function shortTextPlacer(texts: readonly Layer[], mask: MaskShape): (layer: Layer) => Layer {
  const block = unionOfRects(texts.map(boxOf))
  const scale = Math.min(mask.width / (block.width || mask.width), mask.height / (block.height || mask.height), 1)
  const left = mask.x + (mask.width - block.width * scale) / 2 - block.x * scale
  const top = mask.y + (mask.height - block.height * scale) / 2 - block.y * scale
  return (layer) => {
    const { x, y, width, height } = boxOf(layer)
    const fontSize = layer.text?.fontSize || defaultFontSize
    const size = Math.max(leastShortFontSize, Math.round(fontSize * scale))
    return {
      ...layer,
      x: x * scale + left,
      y: y * scale + top,
      width: width * scale,
      height: height * scale,
      ...(layer.text && { text: scaleTextStyle(layer.text, size / fontSize) }),
    }
  }
}

const saysSomething = ({ text }: Layer) => resolveTextContent(text?.content).trim() !== ''
const standSideBySide = (a: Rect, b: Rect) =>
  (a.x + a.width <= b.x || b.x + b.width <= a.x) && a.y < b.y + b.height && b.y < a.y + a.height

/** Where the texts go. Boxes without words take no room from the others. */
function placeTexts(texts: readonly Layer[], mask: MaskShape, heightOf: TextHeight): Map<string, Layer> {
  const full = texts.filter(saysSomething)
  const [long, short] = [full.filter(isLongText), full.filter((layer) => !isLongText(layer))]
  const placeShortText = shortTextPlacer(short.length ? short : texts, mask)
  const block = unionOfRects(short.map(boxOf))
  const isTight = long.length > 0 || block.height > mask.height || block.width > mask.width
  const boxes = full.map(boxOf)
  const hasColumns = boxes.some((one) => boxes.some((other) => standSideBySide(one, other)))
  if (full.length < 2 || !isTight || hasColumns)
    return new Map(
      texts.map((layer) => [layer.id, (long.includes(layer) ? placeLongText : placeShortText)(layer, mask)]),
    )
  const [width, height] = [mask.width * longTextShare, mask.height * longTextShare]
  const room = { x: mask.x + (mask.width - width) / 2, y: mask.y + (mask.height - height) / 2, width, height }
  const stack = stackTexts(
    full.toSorted((a, b) => a.y - b.y),
    room,
    heightOf,
  )
  const empty = texts.filter((layer) => !full.includes(layer))
  const waiting = empty.map((layer) => ({ ...layer, ...room, height: Math.min(layer.height, room.height) }))
  return new Map([...stack, ...waiting].map((layer) => [layer.id, layer]))
}

const plain = { visible: true, opacity: 1, locked: false }
function maskLayers(mask: MaskShape, format: Size & { label: string }, suffix: string): [Layer, Layer] {
  const [groupId, shapeId] = [`${groupPrefix}${suffix}`, `broadcast-mask-shape-${suffix}`]
  const { x, y, width, height, rotation, shapeType: type, fill, cornerRadius, feather } = mask
  const group: Layer = {
    ...plain,
    id: groupId,
    name: `${format.label} Content`,
    type: 'group',
    x: 0,
    y: 0,
    width: format.width,
    height: format.height,
    rotation: 0,
    zIndex: 50,
    masks: [
      {
        id: `group-mask-${groupId}`,
        name: 'Broadcast Mask',
        type: 'shape',
        visible: true,
        opacity: 1,
        blendMode: 'multiply',
        feather,
        invert: false,
        expand: 0,
        shapeSource: { layerId: shapeId, useStroke: false },
      },
    ],
  }
  const shape: Layer = {
    ...plain,
    x,
    y,
    width,
    height,
    rotation,
    id: shapeId,
    name: mask.name || 'Mask Shape',
    type: 'shape',
    visible: false,
    locked: true,
    zIndex: 1,
    parentId: groupId,
    shape: { type, fill, cornerRadius },
    isMaskSourceFor: [groupId],
  }
  return [group, shape]
}

/** The design clipped by the window, its texts moved into it. */
export function buildBroadcastMaskLayers(
  layers: readonly Layer[],
  mask: MaskShape,
  format: Size & { id: string; label: string },
  suffix: string,
  heightOf: TextHeight,
): Layer[] {
  const [group, shape] = maskLayers(mask, format, suffix)
  const tree = createLayerTree(layers)
  // What lies in a frame is placed from the frame's corner and stays with it.
  const isInFrame = (layer: Layer): boolean => {
    const parent = tree.parentOf(layer)
    return parent !== null && (parent.type === 'frame' || isInFrame(parent))
  }
  const texts = layers.filter((layer) => layer.type === 'text' && !isInFrame(layer))
  const moved = placeTexts(texts, mask, heightOf)
  const placed = layers.map((layer, index) => ({
    ...(moved.get(layer.id) ?? layer),
    zIndex: layer.zIndex ?? 100 + index,
    parentId: tree.parentOf(layer)?.id ?? group.id,
  }))
  return [group, shape, ...placed]
}
