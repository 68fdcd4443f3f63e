import { createFill } from '../../fills/createFill.ts'
import type { Rect } from '../../geometry/transform.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import type { FrameRecord, Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { gridRoles } from '../pour/repeatUnits.ts'
import { baseLayer, createMediaPlaceholderLayer, rectLayer, type LayerSpec } from './defaultLayers.ts'
import { familyMetrics, layoutTuning, tokenRef, type ColorToken, type LayoutContext } from './style.ts'
import { plateMetrics, tokenFill } from './styledText.ts'

/** A box that is given in shares of the canvas. */
export const shareOf = (size: Size, x: number, y: number, width: number, height: number): Rect => ({
  x: x * size.width,
  y: y * size.height,
  width: width * size.width,
  height: height * size.height,
})
export const grown = ({ x, y, width, height }: Rect, byX: number, byY = byX): Rect => ({
  x: x - byX,
  y: y - byY,
  width: width + 2 * byX,
  height: height + 2 * byY,
})
/** A line is never thinner than a projector shows. */
export const thickness = (length: number, least = 2): number => Math.max(least, Math.round(length))

export interface ScrimSpec extends LayerSpec {
  token: ColorToken
  opacity: number
  radius?: number
}
export const createScrimRect = (context: LayoutContext, spec: ScrimSpec): Layer =>
  rectLayer(spec, 'scrim', [tokenFill(context, spec.token, { opacity: spec.opacity })], spec.radius)
export const createAccentBar = (context: LayoutContext, name: string, rect: Rect, zIndex = 2): Layer =>
  createScrimRect(context, {
    ...rect,
    name,
    zIndex,
    token: 'accent',
    opacity: 1,
    radius: Math.min(rect.width, rect.height) / 2,
  })
export const createHairline = (context: LayoutContext, rect: Rect, name = 'Hairline'): Layer =>
  createScrimRect(context, { ...rect, name, zIndex: 1, token: 'text', opacity: 0.14 })

/** The accent colour as light from a corner. It hides nothing: a video behind the slide shows through. */
export function createScreenWash(context: LayoutContext): Layer {
  const { accentColor: color, washOpacity = 0.16 } = context.style
  const colorRef = tokenRef(context, 'accent')
  const colorStops = [1, 0.42, 0.1, 0].map((share, at) => ({
    offset: at / 3,
    color,
    opacity: share * washOpacity,
    ...(colorRef && { colorRef }),
  }))
  const fill = createFill('gradient', {
    gradient: { enabled: true, type: 'radial', centerX: 0.12, centerY: 1, radius: 1.1, colorStops },
  })
  return {
    ...rectLayer({ name: 'Screen Wash', ...shareOf(context.size, 0, 0, 1, 1), zIndex: 0 }, 'scrim', [fill]),
    locked: true,
  }
}

export function buildCornerBrackets(context: LayoutContext, { x, y, width, height }: Rect, unit: number): Layer[] {
  const [arm, line] = [Math.round(unit * 0.05), thickness(unit * 0.003)]
  const bar = (isRight: number, isLow: number, size: Size) => {
    const place = { x: x + isRight * (width - size.width), y: y + isLow * (height - size.height) }
    return createScrimRect(context, { name: 'Bracket', ...place, ...size, zIndex: 1, token: 'accent', opacity: 0.8 })
  }
  const arms = [
    { width: arm, height: line },
    { width: line, height: arm },
  ]
  return [0, 1].flatMap((isLow) => [0, 1].flatMap((isRight) => arms.map((size) => bar(isRight, isLow, size))))
}

export function buildSafeFrame(context: LayoutContext): Layer[] {
  const { safeInset: inset, hairline } = layoutTuning
  const safe = shareOf(context.size, inset, inset, 1 - 2 * inset, 1 - 2 * inset)
  const line = thickness(context.size.height * hairline)
  const sides = [
    { height: line },
    { y: safe.y + safe.height - line, height: line },
    { width: line },
    { x: safe.x + safe.width - line, width: line },
  ]
  return sides.map((side) =>
    createScrimRect(context, { name: 'Safe Frame', ...safe, ...side, zIndex: 0, token: 'accent', opacity: 0.08 }),
  )
}

/** What words stand on when a camera's picture is behind them. */
export function buildCard(context: LayoutContext, rect: Rect, opacity = 0.78): Layer[] {
  const { radius } = plateMetrics(familyMetrics(context).unit)
  return [
    createScrimRect(context, { name: 'Card', ...rect, radius, zIndex: 1, token: 'background', opacity }),
    createScrimRect(context, { name: 'Card Tint', ...rect, radius, zIndex: 2, token: 'accent', opacity: 0.1 }),
  ]
}

const cardMargin = (context: LayoutContext) => Math.round(familyMetrics(context).unit * 0.026)
/** Where a block of this height stands: low on a broadcast, else about the middle. */
export function placeBlock(context: LayoutContext, height: number): Rect {
  const { left, width, centre } = familyMetrics(context)
  const lowest = context.size.height * (1 - layoutTuning.safeInset) - cardMargin(context)
  const top = context.family === 'broadcast' ? lowest - height : context.size.height * centre - height / 2
  return { x: left, y: Math.round(top), width, height }
}
/** What lies behind such a block. */
export function buildBackdrop(context: LayoutContext, block: Rect): Layer[] {
  if (context.family === 'broadcast')
    return [...buildCard(context, grown(block, cardMargin(context))), ...buildSafeFrame(context)]
  return context.family === 'stage' ? [] : [createScreenWash(context)]
}

export const createPhotoLayer = (spec: LayerSpec, placeholderColor: string): Layer =>
  createMediaPlaceholderLayer(spec, { color: placeholderColor, fit: 'cover' })
/** Its picture comes from a live value, as the code for joining does. */
export function createBoundImageLayer(
  spec: LayerSpec & { roleId: string; providerId: string; variableId: string },
): Layer {
  const { providerId, variableId } = spec
  const image = { src: '', fit: 'contain', assetRef: { binding: { providerId, variableId } } }
  return rectLayer(spec, spec.roleId, [createFill('image', { image })])
}

function frameLayer(spec: LayerSpec, role: string, frame: Partial<FrameRecord> = {}): Layer {
  const plain = createFrameLayer({ ...spec, clipChildren: false, existingLayers: [] })
  return { ...plain, ...baseLayer('frame', spec), role, frame: { ...plain.frame!, clipContent: false, ...frame } }
}
export function createAutoGridFrame(spec: LayerSpec & { role: string; gap: number }): Layer {
  const alignment = { primary: 'center', cross: 'start' }
  return frameLayer(spec, spec.role, { layoutMode: 'grid', layout: 'auto-grid', gap: spec.gap, alignment })
}

export interface GridUnit extends Rect {
  name: string
  layers: Layer[]
}
/** Units whose number can be changed when content is poured in. All boxes are given on the canvas. */
export function buildGridGroup(
  spec: LayerSpec & { columns: number; gap: number; units: readonly GridUnit[] },
): Layer[] {
  const grid = frameLayer(spec, gridRoles.container, { layoutMode: 'grid', gridColumns: spec.columns, gap: spec.gap })
  const within = (parent: Layer, layer: Layer): Layer => ({
    ...layer,
    parentId: parent.id,
    x: layer.x - parent.x,
    y: layer.y - parent.y,
  })
  const units = spec.units.flatMap((unit, zIndex) => {
    const frame = frameLayer({ ...unit, zIndex }, gridRoles.unit)
    return [within(grid, frame), ...unit.layers.map((layer) => within(frame, layer))]
  })
  return [grid, ...units]
}
