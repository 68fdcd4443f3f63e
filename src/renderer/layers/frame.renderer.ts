import { Container } from 'pixi.js'
import { applyFrameLayoutPositions, computeFrameLayout } from '../../layers/frameLayout.ts'
import type { FrameRecord, Layer } from '../../layers/layer.ts'
import type { LayerMask, Size } from '../../layers/mask.ts'
import { setChildren } from '../assembly/children.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { appendResolvedStrokes } from '../geometry/drawStrokes.ts'
import { buildStrokePasses } from '../geometry/strokePasses.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { buildChildrenAlphaMask } from '../masks/childrenMask.ts'
import { resolveColor } from '../resolveColor.ts'
import { liftedSilhouetteIds } from '../styles/layerStyles.ts'
import { drawnArea, pictureOf, pictureSprite } from './flatten.ts'
import { clipFrameChildren } from './frameClip.ts'
import { decorateGroupStack, hasGroupStack } from './groupStack.ts'
import { movesInside } from './motionInside.ts'

/** The frames and groups whose content is being built, for each pass: damaged files hold some that contain themselves. */
const renderingFrames = new WeakMap<BuildContext, Set<string>>()

async function whileOpen<T>(ctx: BuildContext, { id, name }: Layer, build: () => Promise<T>): Promise<T | null> {
  const open = renderingFrames.get(ctx) ?? new Set()
  renderingFrames.set(ctx, open)
  if (open.has(id)) {
    console.warn(`[RenderEngine] Frame "${id}" (${name}) cycle detected — skipping`)
    return null
  }
  open.add(id)
  try {
    return await build()
  } finally {
    open.delete(id)
  }
}

const isDrawn = (ctx: BuildContext, layer: Layer) => layer.visible && !ctx.editingLayerIds.has(layer.id)

/** A group in a frame is filled here: the slide places only what lies in no frame. */
async function buildChild(ctx: BuildContext, child: Layer): Promise<Container | null> {
  const node = await ctx.renderLayer(child)
  if (!node || child.type !== 'group') return node
  await whileOpen(ctx, child, async () => {
    const children = ctx.tree.childrenOf(child.id).filter((one) => isDrawn(ctx, one))
    const nodes = await Promise.all(children.map((one) => buildChild(ctx, one)))
    setChildren(
      node,
      nodes.filter((one) => one !== null),
    )
    if (hasGroupStack(child)) await decorateGroupStack(ctx, node, child)
  })
  return node
}

const childrenMaskOf = ({ masks = [] }: Layer) =>
  masks.find((mask) => mask?.visible && (mask.type as string) === 'children-alpha')

/** Shows the fills only where the children are. */
function cutToChildren(
  ctx: BuildContext,
  mask: LayerMask,
  { width, height }: Size,
  fills: Container,
  children: Container,
): Container {
  const area = { x: 0, y: 0, width: Math.ceil(width), height: Math.ceil(height) }
  const { texture } = pictureOf(ctx, new Container({ children: [children] }), area, 'frame-children')
  children.removeFromParent()
  const sprite = buildChildrenAlphaMask(ctx, texture, mask)
  ctx.engine.garbage.discard(texture)
  const cut = new Container({ children: [fills, sprite] })
  cut.mask = sprite
  return cut
}

async function composeFrame(ctx: BuildContext, frame: Layer, size: Size): Promise<Container> {
  const visible = ctx.tree.childrenOf(frame.id).filter((child) => {
    if (child.type === 'adjustment')
      console.debug(
        `[RenderEngine] Frame "${frame.name}" — skipping adjustment child "${child.name}" (not yet supported inside frames)`,
      )
    return child.type !== 'adjustment' && isDrawn(ctx, child)
  })
  const laidOut = applyFrameLayoutPositions(
    visible,
    computeFrameLayout({ ...frame, ...size }, visible, ctx.effectiveSizes),
  )
  const nodes = await Promise.all(laidOut.map((child) => buildChild(ctx, child)))
  const children = new Container({
    label: `frame-children-${frame.id}`,
    children: nodes.filter((node) => node !== null),
  })
  if (frame.frame?.clipChildren !== false) await clipFrameChildren(ctx, frame, size, laidOut, children)
  const composite = new Container({ label: `frame-composite-${frame.id}` })
  const fills = await ctx.engine.fillCompositor!.compositeFills(ctx, frame.fills ?? [], size, {
    missingFit: 'fill',
    liftedIds: liftedSilhouetteIds(frame),
    warpSource: children,
  })
  const mask = childrenMaskOf(frame)
  if (fills) composite.addChild(mask && !children.parent ? cutToChildren(ctx, mask, size, fills, children) : fills)
  // A warp among the fills has taken the children along.
  if (!children.parent) composite.addChild(children)
  return composite
}

function flattened(ctx: BuildContext, frame: Layer, composite: Container): Container {
  const picture = pictureOf(ctx, composite, drawnArea(composite), `frame-${frame.id}`)
  destroyNode(composite)
  return pictureSprite(picture, `frame-sprite-${frame.id}`)
}

function appendFrameStrokes(ctx: BuildContext, node: Container, { id, frame }: Layer, { width, height }: Size): void {
  const { cornerRadius, strokes = [], strokeStacking }: Partial<FrameRecord> = frame ?? {}
  const passes = buildStrokePasses(
    { type: 'rect', width, height, cornerRadius },
    strokes,
    (reference, color) => resolveColor(ctx, reference, color),
    strokeStacking,
  )
  appendResolvedStrokes(ctx, node, passes, { label: `frame-stroke-${id}`, gradW: width, gradH: height })
}

export async function renderFrameLayer(ctx: BuildContext, frame: Layer): Promise<BuildResult | null> {
  const { w: width, h: height } = ctx.effectiveSizes.get(frame.id) ?? { w: frame.width, h: frame.height }
  const node = new Container({ label: `frame-${frame.id}` })
  if (!(width > 0) || !(height > 0)) {
    console.debug(`[RenderEngine] Frame "${frame.name}" has zero/negative size — skipping`)
    return { node, contentElement: node }
  }
  const composite = await whileOpen(ctx, frame, () => composeFrame(ctx, frame, { width, height }))
  if (!composite) return { node, contentElement: node }
  const content = movesInside(ctx, frame) ? composite : flattened(ctx, frame, composite)
  node.addChild(content)
  appendFrameStrokes(ctx, node, frame, { width, height })
  return { node, contentElement: content }
}

export default { type: 'frame', build: renderFrameLayer } satisfies LayerRenderer
