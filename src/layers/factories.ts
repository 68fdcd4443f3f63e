import { createFill } from '../fills/createFill.ts'
import { generateUuid, randomBase36 } from '../model/ids.ts'
import type { TextValue } from '../text/textValue.ts'
import type { FrameRecord, Layer, ShapeRecord } from './layer.ts'
import type { Size } from './mask.ts'

/** One above the largest index; lists that are empty or wholly negative start at 1. */
export const nextZIndex = (layers: readonly Pick<Layer, 'zIndex'>[]): number =>
  layers.reduce((top, layer) => Math.max(top, layer.zIndex), 0) + 1

/** What the layer list shows for a text: its first words. */
export function textLayerName(content: TextValue): string {
  const literal = typeof content === 'object' && 'literal' in content ? content.literal : null
  const values = (literal && 'values' in literal ? literal.values : literal) as Record<string, string> | null
  const text = typeof content === 'string' ? content : (Object.values(values ?? {}).find(Boolean) ?? '')
  const line = text.trim().split('\n', 1)[0]!.replace(/\s+/g, ' ')
  return line.length > 40 ? `${line.slice(0, 39)}…` : line || 'Text'
}

const base = (existing: readonly Layer[]) => ({
  id: generateUuid(),
  rotation: 0,
  visible: true,
  opacity: 1,
  locked: false,
  zIndex: nextZIndex(existing),
})

export function createTextLayer(
  x: number,
  y: number,
  content: TextValue = 'New Text',
  existingLayers: readonly Layer[] = [],
  color = '#ffffff',
): Layer {
  return {
    ...base(existingLayers),
    type: 'text',
    name: textLayerName(content),
    x,
    y,
    width: 200,
    height: 50,
    text: {
      content,
      fontFamily: 'Arial',
      fontSize: 32,
      fontWeight: 400,
      fontStyle: 'normal',
      align: 'left',
      lineHeight: 1.2,
      letterSpacing: 0,
      fills: [createFill('color', { color })],
    },
  }
}

const kindAliases: Record<string, string> = { rectangle: 'rect', 'rounded-rectangle': 'rounded-rect' }
/** Kinds that lack an entry are drawn with their own defaults. */
const kindParameters: Record<string, Partial<ShapeRecord>> = {
  polygon: { numSides: 6 },
  star: { numPoints: 5, innerRadius: 0.5 },
  arrow: { arrowCorner: { x: 0.7, y: 0.25 } },
  'double-arrow': { arrowCorner: { x: 0.3, y: 0.25 } },
}
const cornerRadii: Record<string, number> = { 'rounded-rect': 20, rect: 0 }

export function createShapeLayer(
  x: number,
  y: number,
  kind: string,
  existingLayers: readonly Layer[] = [],
  color?: string,
): Layer {
  const type = kindAliases[kind] ?? kind
  const isLine = kind === 'line'
  const shape: ShapeRecord = {
    type,
    ...(isLine
      ? { strokeEnabled: true, stroke: color ?? '#333333', strokeWidth: 2, fills: [] }
      : {
          strokeEnabled: false,
          stroke: 'transparent',
          strokeWidth: 0,
          fills: [createFill('color', { color: color ?? '#cccccc' })],
        }),
    ...(kind in cornerRadii && { cornerRadius: cornerRadii[kind]! }),
    ...structuredClone(kindParameters[type]),
  }
  return {
    ...base(existingLayers),
    type: 'shape',
    name: `${kind} shape`,
    x,
    y,
    width: 150,
    height: isLine ? 2 : 150,
    shape,
  }
}

export interface FrameOptions extends Partial<
  Pick<FrameRecord, 'clipChildren' | 'layout' | 'gap' | 'padding' | 'alignment'>
> {
  x: number
  y: number
  width: number
  height: number
  name?: string
  existingLayers: readonly Layer[]
}
export function createFrameLayer(options: FrameOptions): Layer {
  const { x, y, width, height, alignment } = options
  return {
    ...base(options.existingLayers),
    type: 'frame',
    name: options.name ?? 'Frame',
    x,
    y,
    width,
    height,
    scaleX: 1,
    scaleY: 1,
    fills: [],
    masks: [],
    effects: {},
    frame: {
      clipChildren: options.clipChildren ?? true,
      layout: options.layout ?? 'free',
      gap: options.gap ?? 0,
      padding: options.padding ?? { top: 0, right: 0, bottom: 0, left: 0 },
      ...(alignment !== undefined && { alignment }),
    },
  }
}

/** A picture in the middle of the canvas, as large as it is but never larger than the canvas. */
export function createImageLayer(
  src: string,
  natural: Size,
  canvas: Size,
  existingLayers: readonly Layer[] = [],
  name?: string,
): Layer {
  const source = { width: natural.width || 1, height: natural.height || 1 }
  const scale = Math.min(canvas.width / source.width, canvas.height / source.height, 1)
  const width = Math.max(1, Math.round(source.width * scale))
  const height = Math.max(1, Math.round(source.height * scale))
  const cover = Math.max(width / source.width, height / source.height)
  const fill = createFill('image', {
    id: `fill-${Date.now()}-${randomBase36(9)}`,
    image: { src, fit: 'cover', transform: { cx: width / 2, cy: height / 2, scale: cover, rotation: 0 } },
  })
  return {
    ...base(existingLayers),
    name: name || 'Pasted Image',
    type: 'shape',
    x: Math.round((canvas.width - width) / 2),
    y: Math.round((canvas.height - height) / 2),
    width,
    height,
    originalBounds: { width, height },
    cropOrigin: { x: 0, y: 0 },
    shape: { type: 'rect', fillType: 'image', fills: [fill] },
  }
}
