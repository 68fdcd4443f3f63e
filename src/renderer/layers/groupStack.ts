import { Container, type Filter } from 'pixi.js'
import { isPaintFill, type Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { setChildren } from '../assembly/children.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import type { BuildContext } from '../engine/types.ts'
import { blendWith, clipToCoverage } from '../fills/clipRow.ts'
import { buildFillStack, type FillStackRow } from '../fills/fillStack.ts'
import { createFillDisplay } from '../fills/paintFill.ts'
import { isStrokeShown, resolveStrokeDrawSpec, strokeStartOffsets } from '../geometry/strokeSpec.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { compositeMasks } from '../masks/compositeMasks.ts'
import { fitFilters } from '../effects/placement.ts'
import { rendererPorts } from '../ports.ts'
import { resolveColor } from '../resolveColor.ts'
import { effectOptions } from '../fills/paintJob.ts'
import { renderGroupShadow } from '../styles/groupShadow.ts'
import { aboveShadows, addFilters, buildLayerStyleFilters, buildOverlayFilters } from '../styles/layerStyles.ts'
import { storedShadows } from '../styles/storedShadows.ts'
import { renderSilhouetteRing, whitenSilhouette } from '../styles/silhouettes.ts'
import { drawnArea, pictureOf, pictureSprite, type Picture } from './flatten.ts'
import { movesInside } from './motionInside.ts'
import { stackStillTime } from '../../fills/motionFills.ts'

const shadowsOf = (group: Layer) => storedShadows(group, { inner: false, scope: 'glyph' })
const fillsOf = (group: Layer) => (group.fills ?? []).filter((fill) => fill.visible)

/** A group with strokes, shadows or fills of its own: its children are composed before they are shown. */
export const hasGroupStack = (group: Layer): boolean =>
  (group.group?.strokes ?? []).some(isStrokeShown) || shadowsOf(group).length > 0 || fillsOf(group).length > 0

const groupDecorations = new WeakMap<Container, Container>()

/** Puts a group's children back into it, in place of what was made of them. */
export function placeGroupChildren(ctx: BuildContext, container: Container, children: readonly Container[]): void {
  setChildren(container, children)
  // After that: a decoration that still moves holds the children themselves.
  ctx.engine.garbage.discard(groupDecorations.get(container))
  groupDecorations.delete(container)
}

/** The children in white, and the filters that read them: these must end first. */
interface Silhouette extends Picture {
  readers: Filter[]
}

async function fillRow(
  ctx: BuildContext,
  fill: Fill,
  silhouette: Silhouette,
  stillT?: number,
): Promise<FillStackRow | null> {
  const { area, texture, readers } = silhouette
  const { width, height } = area
  if (!isPaintFill(fill)) {
    const options = { ...effectOptions({ ctx, stillT }), area: { x: 0, y: 0, width, height } }
    return { label: fill.type, filters: rendererPorts.effects.filters(fill, options) }
  }
  const paint = await createFillDisplay(ctx, fill, { width, height }, stillT)
  if (!paint) return null
  paint.alpha *= fill.opacity ?? 1
  const { row, filter } = clipToCoverage(paint, texture)
  readers.push(filter)
  blendWith(row, toRendererBlendMode(fill.blendMode))
  return { display: row }
}

/** The group's fills over its children, each only where the children are. */
async function buildGroupContent(
  ctx: BuildContext,
  group: Layer,
  content: Container,
  silhouette: Silhouette,
): Promise<Container> {
  const fills = fillsOf(group)
  if (!fills.length) return content
  const { x, y } = silhouette.area
  const rows = await Promise.all(fills.map((fill) => fillRow(ctx, fill, silhouette, stackStillTime(fills))))
  // The rows count from the picture's corner, the children from the slide's.
  const shifted = new Container({ position: { x: -x, y: -y }, children: [content] })
  const stack = buildFillStack([{ display: shifted }, ...rows.filter((row) => row !== null)])
  stack.position.set(x, y)
  return stack
}

function addStrokes(ctx: BuildContext, group: Layer, stack: Container, { texture, area }: Picture): void {
  const { strokes = [], strokeStacking } = group.group ?? {}
  const starts = strokeStartOffsets(strokes, strokeStacking)
  let behind = 0
  strokes.forEach((stroke, index) => {
    const spec = resolveStrokeDrawSpec(stroke, (reference, color) => resolveColor(ctx, reference, color), starts[index])
    if (!spec) return
    const { width, gap: offset, placement, color, opacity: alpha } = spec
    const ring = renderSilhouetteRing(ctx, { silhouette: texture, width, offset, placement, color, alpha })
    if (!ring) return
    ring.position.set(ring.x + area.x + spec.dx, ring.y + area.y + spec.dy)
    if (placement === 'behind') stack.addChildAt(ring, behind++)
    else stack.addChild(ring)
  })
}

/** Thrown by the group with its strokes; the first of the list lies lowest. */
function addShadows(ctx: BuildContext, group: Layer, stack: Container, room: number): void {
  const shadows = shadowsOf(group)
  if (!shadows.length) return
  const picture = pictureOf(ctx, stack, drawnArea(stack, room), `group-shadow-source-${group.id}`)
  const silhouette = whitenSilhouette(ctx, picture.texture)
  const nodes = shadows.flatMap((shadow) => renderGroupShadow(ctx, shadow, silhouette) ?? [])
  nodes.forEach((node, index) => {
    node.position.set(node.x + picture.area.x, node.y + picture.area.y)
    stack.addChildAt(node, index)
  })
  own(stack, silhouette)
  ctx.engine.garbage.discard(picture.texture)
}

/** Runs once the children are in place: gives the group its look as a whole. */
export async function decorateGroupStack(ctx: BuildContext, container: Container, group: Layer): Promise<void> {
  const children = container.children.filter((child) => child !== container.mask)
  placeGroupChildren(ctx, container, children)
  if (!children.length) return
  const masked = new Container({ label: `group-children-${group.id}`, children })
  const mask = await compositeMasks(ctx, group)
  if (mask) {
    masked.addChild(mask)
    masked.mask = mask
  }
  const content = new Container({ children: [masked] })
  const picture = pictureOf(ctx, content, drawnArea(content), `group-composite-${group.id}`)
  const silhouette: Silhouette = { ...picture, texture: whitenSilhouette(ctx, picture.texture), readers: [] }
  const isLive = movesInside(ctx, group)
  if (isLive) ctx.engine.garbage.discard(picture.texture)
  else {
    // They stay built: the next change composes them anew.
    masked.removeChild(...children)
    destroyNode(content)
  }
  const shown = isLive ? content : pictureSprite(picture, `group-composite-${group.id}`)
  const stack = new Container({ label: `group-stack-${group.id}` })
  const filled = await buildGroupContent(ctx, group, shown, silhouette)
  stack.addChild(filled)
  own(stack, ...silhouette.readers, silhouette.texture)
  // Glows and bevels follow the children alone: on the whole group they would light its shadows and strokes too.
  addFilters(filled, buildLayerStyleFilters(ctx, group))
  addStrokes(ctx, group, stack, silhouette)
  addShadows(ctx, group, stack, fitFilters(filled))
  const overlays = buildOverlayFilters(ctx, group)
  if (overlays.length) addFilters(aboveShadows(stack), overlays)
  container.addChild(stack)
  groupDecorations.set(container, stack)
}
