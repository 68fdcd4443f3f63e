import { Container, Graphics } from 'pixi.js'
import type { Fill, Stroke } from '../../fills/fill.ts'
import type { BuildContext } from '../engine/types.ts'
import { appendResolvedStrokes } from '../geometry/drawStrokes.ts'
import { buildStrokePasses } from '../geometry/strokePasses.ts'
import { strokeStartOffsets } from '../geometry/strokeSpec.ts'
import { createFillDisplay } from '../fills/paintFill.ts'
import { resolveColor } from '../resolveColor.ts'
import { cornerRadiusOf } from './boxPerimeter.ts'
import { stackFillRows } from './fillRows.ts'
import { textBoxRects, type Rect, type TextBoxLayout } from './textBoxRects.ts'
import type { TextLayer } from './textLayout.ts'
import { getTextStrokes } from './textStrokes.ts'

async function rectNode(ctx: BuildContext, fill: Fill, rect: Rect, cornerRadius: number): Promise<Container | null> {
  const { x, y, width, height } = rect
  const radius = cornerRadiusOf({ width, height, x, y, cornerRadius })
  const outline = (pen: Graphics) => pen.roundRect(0, 0, width, height, radius)
  const node = await createFillDisplay(ctx, fill, { width, height, outline })
  node?.position.set(x, y)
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
  const stack = await stackFillRows(
    ctx,
    fills,
    { x: 0, y: 0, width: layer.width, height: layer.height },
    async (fill) => {
      const rects = (textBoxRects(fill.scope, layout, fill.adjust) ?? []).filter(isPainted)
      const nodes = await Promise.all(rects.map((rect) => rectNode(ctx, fill, rect, cornersOf(layer))))
      const painted = nodes.filter((node) => node !== null)
      return painted.length ? new Container({ label: `box-fill-row-${fill.id}`, children: painted }) : null
    },
  )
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
