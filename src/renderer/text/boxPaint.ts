import { CanvasSource, Container, Graphics, Sprite, Texture } from 'pixi.js'
import type { Fill, Stroke } from '../../fills/fill.ts'
import type { BuildContext } from '../engine/types.ts'
import { appendResolvedStrokes } from '../geometry/drawStrokes.ts'
import { buildStrokePasses } from '../geometry/strokePasses.ts'
import { strokeStartOffsets } from '../geometry/strokeSpec.ts'
import { own } from '../gpu/ownership.ts'
import { resolveColor } from '../resolveColor.ts'
import { cornerRadiusOf } from './boxPerimeter.ts'
import { stackFillRows, textFillPort } from './fillRows.ts'
import { gradientPaint } from './gradientPaint.ts'
import { textBoxRects, type Rect, type TextBoxLayout } from './textBoxRects.ts'
import type { TextLayer } from './textLayout.ts'
import { getTextStrokes } from './textStrokes.ts'

const largestSide = 8192

function gradientNode(ctx: BuildContext, fill: Fill, rect: Rect, radius: number): Container | null {
  if (!fill.gradient?.colorStops.length) return null
  const scale = Math.min(ctx.scale, largestSide / Math.max(rect.width, rect.height))
  const canvas = new OffscreenCanvas(Math.ceil(rect.width * scale), Math.ceil(rect.height * scale))
  const pen = canvas.getContext('2d')!
  const paint = gradientPaint(fill.gradient, (reference, color) => resolveColor(ctx, reference, color))
  pen.fillStyle = typeof paint === 'string' ? paint : paint(pen, rect.width * scale, rect.height * scale)
  pen.roundRect(0, 0, rect.width * scale, rect.height * scale, radius * scale)
  pen.fill()
  const texture = new Texture({ source: new CanvasSource({ resource: canvas, resolution: scale }) })
  const sprite = new Sprite({ texture, position: rect })
  own(sprite, texture)
  return sprite
}

const roundedRect = (rect: Rect, radius: number): Graphics =>
  new Graphics().roundRect(rect.x, rect.y, rect.width, rect.height, radius)

async function rectNode(ctx: BuildContext, fill: Fill, rect: Rect, cornerRadius: number): Promise<Container | null> {
  const radius = cornerRadiusOf({ ...rect, cornerRadius })
  if (fill.type === 'color')
    return roundedRect(rect, radius).fill(resolveColor(ctx, fill.colorRef, fill.color ?? '#ffffff'))
  if (fill.type === 'gradient') return gradientNode(ctx, fill, rect, radius)
  const paint = await textFillPort.paint(ctx, fill, rect)
  if (!paint) return null
  paint.position.set(paint.x + rect.x, paint.y + rect.y)
  const mask = roundedRect(rect, radius).fill('#ffffff')
  const node = new Container({ children: [paint, mask] })
  node.mask = mask
  return node
}

const cornersOf = ({ text }: TextLayer): number => text.backgroundCornerRadius ?? 0
const isPainted = ({ width, height }: Rect): boolean => width > 0 && height > 0

/** The fills behind the letters, in one stack. Nothing is added when nothing is painted. */
export async function appendTextBoxPaint(
  ctx: BuildContext,
  layer: TextLayer,
  layout: TextBoxLayout,
  parent: Container,
): Promise<void> {
  const fills = (layer.text.fills ?? []).filter((fill) => (fill.scope ?? 'glyph') !== 'glyph')
  const stack = await stackFillRows(ctx, fills, async (fill) => {
    const rects = (textBoxRects(fill.scope, layout, fill.adjust) ?? []).filter(isPainted)
    const nodes = await Promise.all(rects.map((rect) => rectNode(ctx, fill, rect, cornersOf(layer))))
    const painted = nodes.filter((node) => node !== null)
    return painted.length ? new Container({ label: `box-fill-row-${fill.id}`, children: painted }) : null
  })
  if (stack) parent.addChild(stack)
}

/** Strokes around the text's box or lines, on one side of the letters. */
export function appendScopedTextBorders(
  ctx: BuildContext,
  layer: TextLayer,
  layout: TextBoxLayout,
  placement: 'behind' | 'front',
  parent: Container,
): void {
  const strokes = getTextStrokes(layer)
  const starts = strokeStartOffsets(strokes, layer.text.strokeStacking)
  strokes.forEach((stroke: Stroke, index) => {
    if ((stroke.placement === 'behind') !== (placement === 'behind')) return
    for (const { x, y, width, height } of (textBoxRects(stroke.scope, layout, stroke.adjust) ?? []).filter(isPainted)) {
      const box = { type: 'rect', width, height, cornerRadius: cornersOf(layer) }
      // In front of what is there by now: the text adds its parts in their order.
      const placed = { ...stroke, offset: starts[index]!, placement: 'front' }
      const passes = buildStrokePasses(box, [placed], (reference, color) => resolveColor(ctx, reference, color))
      const options = { label: `text-border-${layer.id}`, gradW: width, gradH: height, tx: x, ty: y }
      appendResolvedStrokes(ctx, parent, passes, options)
    }
  })
}
