import { Container, Graphics } from 'pixi.js'
import { uncroppedBox } from '../../geometry/contentFrame.ts'
import { roundedRectPath } from '../../geometry/shapeKinds.ts'
import { shapeOutline } from '../../geometry/shapePaths.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { appendResolvedStrokes } from '../geometry/drawStrokes.ts'
import { drawSVGPath, resolveShape } from '../geometry/outline.ts'
import { buildStrokePasses } from '../geometry/strokePasses.ts'
import { getShapeStrokes } from '../geometry/strokeSpec.ts'
import { resolveColor } from '../resolveColor.ts'
import { liftedSilhouetteIds } from '../styles/layerStyles.ts'
import { buildOutlineShadows } from '../styles/outlineShadows.ts'
import { renderTextLayer } from '../text/textNode.ts'
import { storedFills } from './storedFills.ts'
import { isActionLayer } from '../../layers/actionLayers.ts'

/** The ground of a button whose shape has no paint of its own. */
const BUTTON_ACCENT = '#2f6fed'

/** The words on a button. Fills and effects are the shape's: the label gets none of them a second time. */
function labelOf({ id, name, x, y, width, height, text }: Layer): Layer | null {
  const plain = { rotation: 0, visible: true, opacity: 1, locked: false, zIndex: 0 }
  return text?.content ? { ...plain, id: `${id}-label`, type: 'text', name, x, y, width, height, text } : null
}

/** Puts a button's words onto its shape, and ground below them where the shape has no paint. */
async function bakeActionLayerLabel(ctx: BuildContext, node: Container, layer: Layer, ground: string | null) {
  const label = labelOf(layer)
  if (!label) return
  if (isActionLayer(layer) && ground !== null)
    node.addChild(drawSVGPath(new Graphics({ label: `action-accent-${layer.id}` }), ground).fill(BUTTON_ACCENT))
  const words = await renderTextLayer(ctx, label)
  if (words) node.addChild(words.node)
}

export async function renderShapeLayer(ctx: BuildContext, layer: Layer): Promise<BuildResult> {
  const { id, width, height } = layer
  const shape = resolveShape(ctx, layer.shape ?? { type: 'rect' })
  const node = new Container({ label: `shape-${id}` })
  const path = shapeOutline(shape, width, height)
  const isBox = path === roundedRectPath(width, height, 0)
  const media = uncroppedBox(layer)
  const paint =
    shape.type === 'line'
      ? null
      : await ctx.engine.fillCompositor!.compositeFillsLive(
          ctx,
          storedFills(shape),
          { width, height, ...(!isBox && { outline: (pen) => drawSVGPath(pen, path) }), ...(media && { media }) },
          { liftedIds: liftedSilhouetteIds(layer) },
        )
  const resolve = (reference: unknown, color: string) => resolveColor(ctx, reference, color)
  const strokes = getShapeStrokes({ shape })
  const passes = buildStrokePasses({ ...shape, width, height }, strokes, resolve, shape.strokeStacking)
  const caster = { width, height, path, isFilled: !!paint, strokes: passes }
  if (paint) node.addChild(paint)
  appendResolvedStrokes(ctx, node, passes, { label: `shape-stroke-${id}`, gradW: width, gradH: height })
  // Below the strokes that lie behind, too.
  buildOutlineShadows(ctx, layer, caster).forEach((shadow, index) => node.addChildAt(shadow, index))
  await bakeActionLayerLabel(ctx, node, layer, paint ? null : path)
  return { node, contentElement: node }
}

export default { type: 'shape', build: renderShapeLayer } satisfies LayerRenderer
