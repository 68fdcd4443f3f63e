import { applyFluidConstraints } from '../../geometry/frameResize.ts'
import type { Rect } from '../../geometry/transform.ts'
import { scaleLayers } from '../components.ts'
import { coverCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import { createLayerTree } from '../layerTree.ts'
import type { Size } from '../mask.ts'
import { scaleTextStyle } from '../scaleContent.ts'
import { boxOnCanvas, inOrderOf } from './reflowUnits.ts'

/** How layers of a role go into another canvas. */
export interface RoleRule {
  positioning: 'proportional' | 'fill-canvas' | 'center' | 'anchor-corner' | 'anchor-edge'
  /** Without it, the corner that the layer is nearest to. */
  anchor?: { horizontal: 'left' | 'center' | 'right'; vertical: 'top' | 'middle' | 'bottom' }
  sizing?: 'cover' | 'scale'
  textOptions?: { scalingMode?: string; minFontSize?: number; maxFontSize?: number }
}
const builtInRules: Partial<Record<string, RoleRule>> = {
  background: { positioning: 'fill-canvas', sizing: 'cover' },
  logo: { positioning: 'anchor-corner' },
  watermark: { positioning: 'anchor-corner' },
}
export function roleRuleOf(
  { role, inferredRole }: Layer,
  overrides?: Partial<Record<string, RoleRule>>,
): RoleRule | undefined {
  const name = role ?? inferredRole ?? ''
  return overrides?.[name] ?? builtInRules[name]
}

/** The same box with (`x`, `y`) at its corner, as all other layers have it. */
export function resolvePivotOverride(layer: Layer): Layer {
  const { pivotOverride, ...plain } = layer
  if (!pivotOverride) return layer
  const { x, y, width, height } = boxOnCanvas(layer)
  return { ...plain, x: x + (width - layer.width) / 2, y: y + (height - layer.height) / 2 }
}

const stretched = (layer: Layer, from: Size, to: Size): Rect => {
  const [across, down] = [to.width / from.width, to.height / from.height]
  return {
    x: Math.round(layer.x * across),
    y: Math.round(layer.y * down),
    width: Math.round(layer.width * across),
    height: Math.round(layer.height * down),
  }
}

/** Its box follows the canvas, its letters the canvas's width, so that it breaks where it broke. */
export function scaleTextLayerToCanvas(
  layer: Layer,
  from: Size,
  to: Size,
  { mode = 'scale-font', minFontSize = 12, maxFontSize = 500, preventCutoff = true } = {},
): Layer {
  if (!layer.text) return layer
  const [size, across, down] = [layer.text.fontSize || 24, to.width / from.width, to.height / from.height]
  const wanted = size * (mode === 'scale-font' && preventCutoff ? Math.min(across, down) : across)
  const scale = Math.min(maxFontSize, Math.max(minFontSize, Math.round(wanted))) / size
  const box = stretched(layer, from, to)
  return {
    ...layer,
    ...box,
    height: Math.max(box.height, Math.round(layer.height * scale)),
    text: scaleTextStyle(layer.text, scale),
  }
}

const cornerMarginPx = 20
export function placeByRole(given: Layer, from: Size, to: Size, rule = roleRuleOf(given)): Layer {
  const layer = resolvePivotOverride(given)
  const { scalingMode: mode, ...sizes } = rule?.textOptions ?? {}
  if (layer.text) return scaleTextLayerToCanvas(layer, from, to, { ...sizes, ...(mode && { mode }) })
  if (rule?.positioning === 'fill-canvas') return coverCanvas(layer, to)
  if (rule?.positioning !== 'center' && rule?.positioning !== 'anchor-corner')
    return { ...layer, ...stretched(layer, from, to) }
  const scale = Math.min(to.width / from.width, to.height / from.height)
  const scaled = scaleLayers([layer], { scaleX: scale, scaleY: scale })[0]!
  const sides = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 }
  const along = (start: 'x' | 'y', length: 'width' | 'height', side: keyof typeof sides | undefined) => {
    const nearest = Math.min(2, Math.max(0, Math.floor((3 * (layer[start] + layer[length] / 2)) / from[length]))) / 2
    const margin = Math.round(cornerMarginPx * scale)
    return Math.round(
      margin +
        (rule.positioning === 'center' ? 0.5 : side ? sides[side] : nearest) *
          (to[length] - scaled[length] - 2 * margin),
    )
  }
  return { ...scaled, x: along('x', 'width', rule.anchor?.horizontal), y: along('y', 'height', rule.anchor?.vertical) }
}

/** For a transform that knows nothing of frames: it gets what lies outside them, and their content follows. */
export function reflowWithFrames(
  layers: readonly Layer[],
  from: Size,
  to: Size,
  transform: (layers: Layer[], from: Size, to: Size) => Layer[],
): Layer[] {
  const tree = createLayerTree(layers)
  const inside = new Set(tree.descendantsOf(layers.filter(({ type }) => type === 'frame').map(({ id }) => id)))
  const outside = transform(
    layers.filter((layer) => !inside.has(layer)),
    from,
    to,
  )
  const children = outside
    .filter(({ frame }) => frame && (frame.layout ?? 'free') === 'free')
    .flatMap((frame) =>
      tree
        .childrenOf(frame.id)
        .map((child) => ({ ...child, ...applyFluidConstraints(child, tree.byId.get(frame.id)!, frame) })),
    )
  return inOrderOf(layers, [...outside, ...children])
}

/** One pair for each picture of the layer; `set` changes the layer itself. */
export function collectImageFitAccessors(layer: Layer): { get(): string | undefined; set(fit: string): void }[] {
  const pictures = [
    layer.image,
    layer.shape?.imageFill,
    ...[...(layer.fills ?? []), ...(layer.shape?.fills ?? [])].map((fill) =>
      fill.type === 'image' ? fill.image : undefined,
    ),
  ]
  return pictures
    .filter((picture) => picture !== undefined)
    .map((picture) => ({ get: () => picture.fit, set: (fit) => void Object.assign(picture, { fit }) }))
}
