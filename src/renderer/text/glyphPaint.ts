import { Container, Sprite } from 'pixi.js'
import type { Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { resolveColor } from '../resolveColor.ts'
import { createFillDisplay } from '../fills/paintFill.ts'
import { stackFillRows } from './fillRows.ts'
import { paintShadow } from '../canvas2d/outlineShadow.ts'
import { addFilters, buildOverlayFilters } from '../styles/layerStyles.ts'
import { dropShadows, placeShadow, shadowReach, type ResolvedShadow } from '../styles/shadows.ts'
import {
  paintBoxOf,
  renderMixedRunFill,
  renderTextStroke,
  type GlyphFill,
  type GlyphPaint,
  type GlyphStroke,
} from './glyphRaster.ts'
import type { PlacedSheet } from './glyphSheet.ts'
import { gradientPaint } from './gradientPaint.ts'
import { resolveGlyphStrokes, type ResolvedTextStroke } from './textStrokes.ts'
import type { Rect } from '../../geometry/transform.ts'
import { isWarp } from '../fills/ownMotion.ts'

/** A picture of letters, with its box's corner at the sheet's place. */
function spriteOf(sheet: PlacedSheet, { texture }: { texture: Sprite['texture'] }, padding: number): Sprite {
  // The padding was rounded up to whole pixels of the texture.
  const { resolution } = texture.source
  const pad = Math.ceil(padding * resolution) / resolution
  const sprite = new Sprite({ texture, position: { x: sheet.origin.x - pad, y: sheet.origin.y - pad } })
  own(sprite, texture)
  return sprite
}

export function buildMixedRunFillSprite(
  ctx: Pick<BuildContext, 'scale'>,
  sheet: PlacedSheet,
  color: GlyphPaint,
  options: Partial<GlyphFill> = {},
): Sprite {
  const padding = options.padding ?? sheet.padding
  return spriteOf(sheet, renderMixedRunFill({ ...sheet, ...options, padding, color }, ctx.scale), padding)
}

export function buildTextStrokeSprite(
  ctx: Pick<BuildContext, 'scale'>,
  sheet: PlacedSheet,
  stroke: GlyphStroke,
): Sprite {
  const reach = stroke.position === 'inside' ? 0 : Math.ceil(stroke.width + Math.max(0, stroke.gap ?? 0))
  const padding = sheet.padding + reach
  return spriteOf(sheet, renderTextStroke({ ...sheet, padding }, stroke, ctx.scale), padding)
}

function strokeNodes(ctx: BuildContext, sheet: PlacedSheet, strokes: readonly ResolvedTextStroke[]): Sprite[] {
  return strokes.map((stroke) => {
    const sprite = buildTextStrokeSprite(ctx, sheet, stroke)
    sprite.position.set(sprite.x + stroke.dx, sprite.y + stroke.dy)
    return sprite
  })
}

function shadowNode(ctx: BuildContext, sheet: PlacedSheet, shadow: ResolvedShadow): Container {
  const { blurPx, spreadPx, color, id } = shadow
  const padding = sheet.padding + shadowReach(shadow)
  const sprite = buildMixedRunFillSprite(ctx, sheet, color, { padding, blurPx, spreadPx, overridesRuns: true })
  const { texture } = sprite
  const { resolution } = texture.source
  const pen = (texture.source.resource as OffscreenCanvas).getContext('2d')!
  paintShadow(pen, shadow, padding * resolution, resolution)
  const corner = { x: sprite.x - sheet.origin.x, y: sprite.y - sheet.origin.y }
  const box = { width: sheet.boxWidth, height: sheet.boxHeight }
  const node = placeShadow(shadow, texture, corner, box, `shadow-text-${id}`)
  node.position.copyFrom(sheet.origin)
  own(node, sprite)
  return node
}

async function fillNode(
  ctx: BuildContext,
  sheet: PlacedSheet,
  fill: Fill,
  { isPlate, stillT }: { isPlate: boolean; stillT: number | undefined },
): Promise<Container | null> {
  const color = (reference: unknown, literal: string) => resolveColor(ctx, reference, literal)
  if (!isPlate && fill.type === 'color')
    return buildMixedRunFillSprite(ctx, sheet, color(fill.colorRef, fill.color ?? '#000000'))
  if (!isPlate && fill.type === 'gradient')
    return fill.gradient?.colorStops.length
      ? buildMixedRunFillSprite(ctx, sheet, gradientPaint(fill.gradient, color))
      : null
  const { x, y, ...box } = paintBoxOf(sheet)
  const paint = await createFillDisplay(ctx, fill, box, stillT)
  if (!paint) return null
  paint.position.set(paint.x + sheet.origin.x + x, paint.y + sheet.origin.y + y)
  const node = new Container({ children: [paint] })
  if (isPlate) return node
  const mask = buildMixedRunFillSprite(ctx, sheet, '#ffffff', { overridesRuns: true })
  node.addChild(mask)
  node.mask = mask
  return node
}

/** Where the letters lie in the layer. A warp shows nothing outside, so it gets room for their tails and its glow. */
function rowArea(sheet: PlacedSheet, fills: readonly Fill[]): Rect {
  const { x, y, width, height } = paintBoxOf(sheet)
  const room = fills.some((fill) => fill.visible && isWarp(fill)) ? sheet.padding : 0
  return {
    x: sheet.origin.x + x - room,
    y: sheet.origin.y + y - room,
    width: width + 2 * room,
    height: height + 2 * room,
  }
}

/**
 * Shadows, strokes and fills of some letters, in their order. Text builds call it for single lines, words or letters:
 * every sheet is painted alike.
 */
export async function paintGlyphs(ctx: BuildContext, layer: Layer, sheet: PlacedSheet, into: Container): Promise<void> {
  const color = (reference: unknown, literal: string) => resolveColor(ctx, reference, literal)
  const fills = (layer.text?.fills ?? []).filter((fill) => (fill.scope ?? 'glyph') === 'glyph')
  const isPlate = layer.text?.['fillPlate'] === true
  const strokes = isPlate ? [] : resolveGlyphStrokes(layer, color)
  for (const shadow of dropShadows(ctx, layer, 'glyph')) into.addChild(shadowNode(ctx, sheet, shadow))
  const above = into.children.length
  const placed = (placement: string) => strokes.filter((stroke) => stroke.placement === placement)
  const front = placed('front')
  // A stroke around the letters reaches a little under their edge: in front of them, it would make them thinner.
  const covering = front.findIndex(({ position, gap = 0, dx, dy }) => position !== 'outside' || gap < 0 || dx || dy)
  const behind = [...placed('behind'), ...front.splice(0, covering < 0 ? front.length : covering)]
  for (const node of strokeNodes(ctx, sheet, behind)) into.addChild(node)
  const stack = await stackFillRows(ctx, fills, rowArea(sheet, fills), (fill, stillT) =>
    fillNode(ctx, sheet, fill, { isPlate, stillT }),
  )
  if (stack) into.addChild(stack)
  else if (!fills.length)
    into.addChild(buildMixedRunFillSprite(ctx, sheet, (layer.text?.['fill'] as string) || '#ffffff'))
  for (const node of strokeNodes(ctx, sheet, front)) into.addChild(node)
  const { x, y, width, height } = paintBoxOf(sheet)
  const frame = { x: sheet.origin.x + x, y: sheet.origin.y + y, width, height }
  for (const node of into.children.slice(above)) addFilters(node, buildOverlayFilters(ctx, layer, frame))
}
