import { isPaintFill, type Fill, type VideoFill } from '../../../fills/fill.ts'
import { slideBuildStepCount } from '../../../layers/buildSteps.ts'
import { fillsOfLayer } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { ReceiverKind } from './records.ts'

export interface FidelityReason {
  code: string
  count?: number
}
export interface FidelityAssessment {
  faithful: boolean
  /** It must stay a layer of its own on the receiver. */
  live: boolean
  bakeable: boolean
  reasons: FidelityReason[]
}

interface Shadow {
  enabled?: boolean
  scope?: string
  transform?: { kind?: string }
  paint?: { effect?: { kind?: string; type?: string } }
}
type Strokes = { enabled?: boolean; width?: number; scope?: string }[] | undefined

export const shown = (fills: readonly Fill[] | undefined): Fill[] =>
  (fills ?? []).filter(({ visible }) => visible !== false)
export const drawnStrokes = (strokes: Strokes) =>
  (strokes ?? []).filter(({ enabled, width = 0 }) => enabled !== false && width > 0)
const isOfGlyphs = ({ scope }: { scope?: string }) => !scope || scope === 'glyph'
export const blends = (mode: unknown): boolean => typeof mode === 'string' && !['normal', 'source-over'].includes(mode)

/** The clips that a layer plays, as its own records. */
export const videoRefsOnLayer = (layer: Layer): VideoFill[] =>
  shown(fillsOfLayer(layer)).flatMap(({ type, video }) => (type === 'video' && video ? [video] : []))
export const isInteractive = ({ action, input }: Layer): boolean => Boolean(action?.actionId || input?.['fieldName'])

export function shadowsOf({ effects }: Layer): { content: Shadow[]; box: Shadow[] } {
  const listed = (effects?.['shadows'] ?? []) as Shadow[]
  const all = listed.length ? listed : effects?.['shadowEnabled'] ? [{}] : []
  const enabled = all.filter((shadow: Shadow) => shadow.enabled !== false)
  return { content: enabled.filter(isOfGlyphs), box: enabled.filter((shadow) => !isOfGlyphs(shadow)) }
}
export function shadowStyleOf({ transform, paint }: Shadow): string {
  const pattern = paint?.effect?.kind ?? paint?.effect?.type
  if (transform?.kind === 'long') return 'long'
  return pattern === 'stripes' ? 'striped' : pattern === 'halftone' ? pattern : 'classic'
}

const counted = (code: string, count: number): FidelityReason[] => (count > 0 ? [{ code, count }] : [])
const when = (code: string, isSo: unknown): FidelityReason[] => (isSo ? [{ code }] : [])
const isText = (layer: Layer) => layer.type === 'text' || (Boolean(layer.text) && !layer.shape)

function fillReasons(layer: Layer): FidelityReason[] {
  if (layer.type === 'group' || layer.input?.['fieldName']) return []
  const own = shown(layer.fills ?? layer.shape?.fills ?? layer.vector?.fills)
  const ofText = shown(layer.text?.fills)
  if (layer.type === 'image' || layer.image) return counted('unrendered-fills', own.length + ofText.length)
  const [glyphs, boxes] = [ofText.filter(isOfGlyphs), ofText.filter((fill) => !isOfGlyphs(fill))]
  const body = isText(layer) && !layer.action ? [] : own
  const inks = glyphs.filter(isPaintFill)
  const paints = body.filter((fill) => isPaintFill(fill) && fill.type !== 'video' && fill.type !== 'repeat')
  const stacked = Math.max(paints.length, inks.length)
  const considered = [...body, ...glyphs]
  const unrendered = body.filter(({ type }) => type === 'repeat').length + (inks[0] && inks[0].type !== 'color' ? 1 : 0)
  return [
    ...counted('multi-fill', stacked > 1 ? stacked : 0),
    ...counted('effect-fill', considered.filter((fill) => !isPaintFill(fill)).length),
    ...counted('blend-mode', considered.filter(({ blendMode }) => blends(blendMode)).length),
    ...counted('unrendered-fills', unrendered + (body === own ? boxes.length : 0)),
    ...counted('box-paint', body === own ? 0 : own.length + boxes.length),
  ]
}

const plainShapes = new Set(['rect', 'rectangle', 'ellipse', 'circle', 'line', 'polygon', 'star', 'triangle'])
function shapeReasons({ type, shape, text, image, fills }: Layer): FidelityReason[] {
  if (!shape) return []
  const isPointed = shape.type === 'polygon' || shape.type === 'star'
  const strokes = drawnStrokes(shape.strokes).length
  const hasOldStroke = !shape.strokes && shape.strokeEnabled && shape.strokeWidth && shape.stroke !== 'transparent'
  const isPainted = shown(fills ?? shape.fills).some((fill) => isPaintFill(fill) && fill.type !== 'repeat')
  const isSeen = isPainted || (strokes > 0 && !isPointed) || hasOldStroke || text || image
  return [
    ...counted('poly-stroke', isPointed ? strokes : 0),
    ...when('shape-vanishes', type === 'shape' && !isSeen),
    ...when('shape-approximated', !plainShapes.has(shape.type)),
  ]
}

const isOn = (setting: unknown) => Boolean(setting) && (setting as { enabled?: boolean }).enabled !== false
const hasTextGeometry = ({ text }: Layer) => ['warp', 'path', 'area'].some((name) => isOn(text?.[name]))
const styleSwitches = [
  'innerShadowEnabled',
  'outerGlowEnabled',
  'innerGlowEnabled',
  'bevelEnabled',
  'colorOverlayEnabled',
  'gradientOverlayEnabled',
  'patternOverlayEnabled',
  'satinEnabled',
]
/** Receivers know no masks, filters or layer styles: such a layer would show what was meant to be hidden. */
const hasFinish = ({ masks, fx, effects, distort, edgeFeather }: Layer) =>
  masks?.some(({ visible }) => visible !== false) ||
  Object.keys(fx?.filters ?? {}).length > 0 ||
  [fx?.gradientMap, distort, edgeFeather].some(isOn) ||
  styleSwitches.some((name) => effects?.[name] === true)

export function groupDecorationOf(layer: Layer): { fills: number; strokes: number; shadows: number } {
  const { content, box } = shadowsOf(layer)
  const fills = shown(layer.fills ?? (layer.group?.['fills'] as Fill[] | undefined)).length
  return { fills, strokes: drawnStrokes(layer.group?.strokes).length, shadows: content.length + box.length }
}

function commonReasons(layer: Layer): FidelityReason[] {
  const { content, box } = shadowsOf(layer)
  const isStyled = content[0] && shadowStyleOf(content[0]) !== 'classic'
  const decoration = layer.type === 'group' ? Object.values(groupDecorationOf(layer)) : []
  return [
    ...fillReasons(layer),
    ...when('video', videoRefsOnLayer(layer).length),
    ...when('text-geometry', hasTextGeometry(layer)),
    ...when('layer-blend', blends(layer.blendMode)),
    ...when('adjustment', layer.type === 'adjustment' || layer.adjustment),
    ...counted('shadow-extras', box.length + Math.max(0, content.length - 1) + (isStyled ? 1 : 0)),
    ...counted(
      'group-decoration',
      decoration.reduce((sum, count) => sum + count, 0),
    ),
    ...shapeReasons(layer),
    ...when('layer-finish', hasFinish(layer)),
  ]
}

/** What a television draws less well than a phone. */
export function screenFidelityReasons(layer: Layer): FidelityReason[] {
  const strokes = layer.type === 'text' ? drawnStrokes(layer.text?.strokes) : []
  const isOutlined = layer.type === 'text' && layer.effects?.strokeEnabled && layer.effects.strokeWidth
  return [
    ...when('vector-geometry', layer.type === 'vector' || layer.type === 'drawing' || layer.vector || layer.drawing),
    ...when('group-decoration', layer.type === 'frame' && layer.frame),
    ...counted('text-stroke-stack', strokes.filter(isOfGlyphs).length + (isOutlined ? 1 : 0)),
    ...counted('box-paint', strokes.filter((stroke) => !isOfGlyphs(stroke)).length),
    ...when('shadow-primary', shadowsOf(layer).content.length),
  ]
}

/** What the audience touches, what the service fills in, and what comes with a later press can't be a picture. */
function staysLive(layer: Layer): boolean {
  const { template = '' } = (layer.text?.['dataBinding'] ?? {}) as { template?: string }
  return isInteractive(layer) || template.includes('{orvane.') || slideBuildStepCount([layer]) > 0
}

export function assessLayerFidelity(layer: Layer, receiver: ReceiverKind): FidelityAssessment {
  const reasons = [...commonReasons(layer), ...(receiver === 'tv' ? screenFidelityReasons(layer) : [])]
  const live = staysLive(layer)
  return { faithful: !reasons.length, live, bakeable: !live && layer.type !== 'group' && !layer.parentId, reasons }
}
