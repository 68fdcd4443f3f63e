import type { Container } from 'pixi.js'
import { roundedRectPath } from '../../geometry/shapeKinds.ts'
import type { Layer } from '../../layers/layer.ts'
import { casterPad, createPathShadow, type ShadowCaster } from '../canvas2d/outlineShadow.ts'
import type { BuildContext } from '../engine/types.ts'
import { buildStrokePasses } from '../geometry/strokePasses.ts'
import { resolveColor } from '../resolveColor.ts'
import { textBoxRects, type TextBoxLayout } from '../text/textBoxRects.ts'
import { getCachedEffect } from './effectCache.ts'
import { dropShadows, placeShadow, type ResolvedShadow } from './shadows.ts'

interface Placed {
  label: string
  kind: string
  x?: number
  y?: number
}
function shadowNode(ctx: BuildContext, layer: Layer, caster: ShadowCaster, shadow: ResolvedShadow, place: Placed) {
  const { x = 0, y = 0, kind, label } = place
  const { steps: _places, opacity: _strength, ...look } = shadow
  const texture = getCachedEffect(ctx, layer.id, kind, [caster, look], () =>
    createPathShadow(caster, shadow, ctx.scale),
  )
  const pad = casterPad(caster, shadow)
  const node = placeShadow(shadow, texture, { x: -pad, y: -pad }, caster, label)
  node.position.set(x, y)
  return node
}

/** The drop shadows of a shape or path: put them below everything else of the layer. */
export const buildOutlineShadows = (ctx: BuildContext, layer: Layer, caster: ShadowCaster): Container[] =>
  dropShadows(ctx, layer, 'glyph').map((shadow) =>
    shadowNode(ctx, layer, caster, shadow, { label: `shadow-sprite-${layer.id}-${shadow.id}`, kind: 'pathDropShadow' }),
  )

/** The drop shadows of what lies behind a text: its box, its lines or their content. */
export function appendTextBoxShadows(
  ctx: BuildContext,
  layer: Layer,
  layout: TextBoxLayout,
  parent: Container,
): Container[] {
  const shadows = dropShadows(ctx, layer, 'background')
  if (!shadows.length) return []
  const { backgroundCornerRadius: cornerRadius = 0, backgroundAdjust, strokes = [], strokeStacking } = layer.text ?? {}
  const boxStrokes = strokes.filter(({ scope = 'glyph' }) => scope !== 'glyph')
  const resolve = (reference: unknown, color: string) => resolveColor(ctx, reference, color)
  const nodes = shadows.flatMap((shadow) => {
    const scope = shadow.scope === 'background' ? 'box' : shadow.scope
    const rects = (textBoxRects(scope, layout, backgroundAdjust) ?? []).filter(
      (rect) => rect.width > 0 && rect.height > 0,
    )
    return rects.map(({ x, y, width, height }) => {
      const passes = buildStrokePasses(
        { type: 'rect', width, height, cornerRadius },
        boxStrokes,
        resolve,
        strokeStacking,
      )
      const caster = { width, height, path: roundedRectPath(width, height, cornerRadius), strokes: passes }
      const label = `box-shadow-${layer.id}-${shadow.id}`
      return shadowNode(ctx, layer, caster, shadow, { label, kind: 'boxDropShadow', x, y })
    })
  })
  if (nodes.length) parent.addChild(...nodes)
  return nodes
}
