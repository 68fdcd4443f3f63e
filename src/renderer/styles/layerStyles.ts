import { Container, type Filter } from 'pixi.js'
import type { Fill } from '../../fills/fill.ts'
import { adjustmentRowsOf } from '../../layers/adjustments.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { compositableMasks } from '../../layers/layerMasks.ts'
import { overlayStopsOf } from '../../layers/overlayStyles.ts'
import type { BuildContext } from '../engine/types.ts'
import { fillCategory } from '../fills/fillCategory.ts'
import { effectOptions } from '../fills/paintJob.ts'
import { own } from '../gpu/ownership.ts'
import { rendererPorts, type LayerStyleName } from '../ports.ts'
import { resolveColor } from '../resolveColor.ts'
import { shadowOffset } from '../../model/layerShadows.ts'
import { storedShadows } from './storedShadows.ts'

type Parameters = Record<string, unknown>
type Effects = Record<string, unknown>

const read = <Value>(effects: Effects, name: string, otherwise: Value): Value =>
  (effects[name] as Value | undefined) ?? otherwise

function glow(ctx: BuildContext, effects: Effects, position: 'inner' | 'outer'): Parameters[] {
  const prefix = `${position}Glow`
  if (!effects[`${prefix}Enabled`]) return []
  return [
    {
      position,
      color: resolveColor(ctx, effects[`${prefix}ColorRef`], read(effects, `${prefix}Color`, '#ffffff')),
      size: read(effects, `${prefix}Size`, 10),
      spread: read(effects, `${prefix}Spread`, 0) / 100,
      intensity: 1,
      opacity: read(effects, `${prefix}Opacity`, 0.75),
      source: position === 'inner' ? read(effects, 'innerGlowSource', 'edge') : 'edge',
      blend: read(effects, `${prefix}BlendMode`, 'screen'),
    },
  ]
}

function innerShadows(ctx: BuildContext, layer: Layer): Parameters[] {
  const scopes = ['glyph', 'background'] as const
  return scopes
    .flatMap((scope) => storedShadows(layer, { inner: true, scope }))
    .map((shadow) => {
      const { color = '#000000', colorRef, blur = 5, spread = 0, opacity = 0.5, blendMode: blend = 'multiply' } = shadow
      const { x: offsetX, y: offsetY } = shadowOffset(shadow)
      return { color: resolveColor(ctx, colorRef, color), blur, offsetX, offsetY, choke: spread / 100, opacity, blend }
    })
}

function bevel(ctx: BuildContext, effects: Effects): Parameters[] {
  if (!effects['bevelEnabled']) return []
  return [
    {
      style: read(effects, 'bevelStyle', 'inner'),
      size: read(effects, 'bevelSize', 5),
      soften: read(effects, 'bevelSoften', 0),
      depth: read(effects, 'bevelDepth', 100) / 100,
      angle: read(effects, 'bevelAngle', 120),
      altitude: read(effects, 'bevelAltitude', 30),
      direction: read(effects, 'bevelDirection', 'up'),
      highlightColor: resolveColor(
        ctx,
        effects['bevelHighlightColorRef'],
        read(effects, 'bevelHighlightColor', '#ffffff'),
      ),
      highlightOpacity: read(effects, 'bevelHighlightOpacity', 0.75),
      highlightBlend: read(effects, 'bevelHighlightBlendMode', 'screen'),
      shadowColor: resolveColor(ctx, effects['bevelShadowColorRef'], read(effects, 'bevelShadowColor', '#000000')),
      shadowOpacity: read(effects, 'bevelShadowOpacity', 0.75),
      shadowBlend: read(effects, 'bevelShadowBlendMode', 'multiply'),
    },
  ]
}

function overlay(effects: Effects, prefix: string, paint: () => Parameters): Parameters[] {
  if (!effects[`${prefix}Enabled`]) return []
  return [{ ...paint(), opacity: effects[`${prefix}Opacity`], blend: effects[`${prefix}BlendMode`] }]
}
const colorOverlay = (ctx: BuildContext, effects: Effects) =>
  overlay(effects, 'colorOverlay', () => ({
    color: resolveColor(ctx, effects['colorOverlayColorRef'], read(effects, 'colorOverlayColor', '#ff0000')),
  }))
const gradientOverlay = (ctx: BuildContext, effects: Effects, frame?: Rect) =>
  overlay(effects, 'gradientOverlay', () => ({
    frame,
    stops: overlayStopsOf(effects).map(({ color, colorRef, location }) => ({
      color: resolveColor(ctx, colorRef, color),
      position: location / 100,
    })),
    type: effects['gradientOverlayType'],
    angle: effects['gradientOverlayAngle'],
    scale: read(effects, 'gradientOverlayScale', 100) / 100,
    reverse: effects['gradientOverlayReverse'],
  }))

const filtersOf = (styles: [LayerStyleName, Parameters[]][]): Filter[] =>
  styles.flatMap(([name, list]) =>
    list.flatMap((parameters) => rendererPorts.effects.layerStyle(name, parameters) ?? []),
  )

/** A gradient spans `frame`, else what it lies on. */
export const buildOverlayFilters = (ctx: BuildContext, { effects = {} }: Layer, frame?: Rect): Filter[] =>
  filtersOf([
    ['gradientOverlay', gradientOverlay(ctx, effects, frame)],
    ['colorOverlay', colorOverlay(ctx, effects)],
  ])

export function addFilters(node: Container, filters: readonly Filter[]): void {
  if (!filters.length) return
  node.filters = [...(node.filters ?? []), ...filters]
  own(node, ...filters)
}

/** What lies on a layer's drop shadows, as a node of its own: an overlay colours only that. */
export function aboveShadows(node: Container): Container {
  const first = node.children.findLastIndex(({ label }) => /^(shadow-sprite|group-shadow)/.test(label ?? '')) + 1
  if (!first) return node
  return node.addChild(new Container({ label: 'above-shadows', children: node.children.slice(first) }))
}

/** Glows, inner shadows and bevel, in the order in which they run. */
export function buildLayerStyleFilters(ctx: BuildContext, layer: Layer): Filter[] {
  const { effects } = layer
  if (!effects) return []
  return filtersOf([
    ['glow', glow(ctx, effects, 'outer')],
    ['innerShadow', innerShadows(ctx, layer)],
    ['glow', glow(ctx, effects, 'inner')],
    ['bevel', bevel(ctx, effects)],
  ])
}

/** Blur, tones and the like, over everything that the layer shows. */
export function buildAdjustments(ctx: BuildContext, layer: Layer): Filter[] {
  // A group's node has no box of its own: its children carry canvas coordinates.
  const box = layer.type !== 'group' && { area: { x: 0, y: 0, width: layer.width, height: layer.height } }
  return adjustmentRowsOf(layer).flatMap((row) =>
    rendererPorts.effects.filters(row, { ...effectOptions({ ctx }), ...box }),
  )
}

function reachesOut({ visible, type, glow: settings }: Fill): boolean {
  if (!visible) return false
  if (type === 'outline') return true
  const { position = 'outer', size = 0 } = (settings ?? {}) as { position?: string; size?: number }
  return (type === 'glow' || type === 'outer-glow') && position === 'outer' && size > 0
}

/**
 * The effect rows of a shape or frame that act on the whole layer, after its masks. Whoever paints its fills leaves
 * them out: they would be cut off at the box, or follow an outline that a mask hides.
 */
export function liftedSilhouetteIds(layer: Layer): ReadonlySet<string> {
  const fills = layer.type === 'shape' || layer.type === 'frame' ? getLayerFills(layer) : []
  if (!compositableMasks(layer).length && !fills.some(reachesOut)) return new Set()
  return new Set(fills.filter((fill) => fill.visible && fillCategory(fill) === 'silhouette').map((fill) => fill.id))
}

export interface LayerEffectRows {
  /** Run on the masked content. */
  ordinary: Filter[]
  /** Run outside the mask, on its silhouette. */
  silhouette: Filter[]
}
/** The effect rows of a fill stack that act on the whole layer instead of on its fills. */
export function buildLayerEffectRows(ctx: BuildContext, layer: Layer): LayerEffectRows {
  const lifted = liftedSilhouetteIds(layer)
  const { width, height, type } = layer
  const area = { x: 0, y: 0, width, height }
  const options = { ...effectOptions({ ctx }), area }
  const filtersOf = (fills: readonly Fill[]) => fills.flatMap((fill) => rendererPorts.effects.filters(fill, options))
  const fills = getLayerFills(layer)
  // The picture of an image layer is no fill, so all of its rows act on the layer.
  const rows = type === 'image' ? fills.filter((fill) => fill.visible) : fills.filter((fill) => lifted.has(fill.id))
  return {
    ordinary: filtersOf(rows.filter((fill) => fillCategory(fill) !== 'silhouette')),
    silhouette: filtersOf(rows.filter((fill) => fillCategory(fill) === 'silhouette')),
  }
}
