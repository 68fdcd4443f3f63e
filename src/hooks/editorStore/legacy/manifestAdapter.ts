import { createFill } from '../../../fills/createFill.ts'
import type { ColorStop, Fill, GradientFill, ImageFill, Point } from '../../../fills/fill.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { generateUuid } from '../../../services/projectFolder/model/ids.ts'
import { buildEffectFills, type AdjustedLayer } from './manifestAdjustments.ts'
import { colorValueToHex, parsePostScriptFontName, type ManifestColor } from './manifestValues.ts'

/** A layer as design manifests hold it. Where `x` and `width` are there, it is one of the editor's own already. */
export interface ManifestLayer extends AdjustedLayer {
  id?: string
  name: string
  type: string
  zIndex?: number
  /** Or the parent's name. */
  parentId?: string
  isClippingImage?: boolean
  isClippingAdjustment?: boolean
  bounds?: Partial<Size & Point>
  visible?: boolean
  opacity?: number
  blendMode?: string
  rotation?: number
  content?: {
    text?: string
    font?: { family?: string; size?: number; weight?: number }
    color?: ManifestColor
    alignment?: string
  }
  /** A picture's file, below the manifest's folder. */
  file_path?: string
  color?: ManifestColor
  layerEffects?: LayerEffects
}
export interface ManifestDesign {
  id?: string
  name?: string
  dimensions?: Size
  layers: readonly (ManifestLayer | Layer)[]
  background?: { has_flattened_background?: boolean; color?: string | null; enabled?: boolean; file_path?: string }
}
export interface AdaptContext {
  assetBaseUrl?: string
  /** Addresses by the name of the file in the manifest. */
  localAssetMap?: Record<string, string>
}

const paint = (type: 'color' | 'gradient' | 'image', fields: Partial<Fill>): Fill[] => [createFill(type, fields)]
interface LegacyFill {
  type?: string
  color?: string
  gradient?: GradientFill
  image?: ImageFill
}
export function buildFillsFromLegacyFill(
  color?: string,
  fillType?: string,
  gradient?: GradientFill,
  fill?: LegacyFill,
): Fill[] | null {
  const type = fill?.type ?? fillType
  const ramp = fill?.gradient ?? gradient
  if (ramp && (type === 'gradient' || gradient?.enabled))
    return paint('gradient', { gradient: { ...ramp, enabled: true } })
  const { src, fit = 'cover' } = fill?.image ?? {}
  if (type === 'image' && src) return paint('image', { image: { src, fit } })
  const shown = fill?.color ?? color
  return shown ? paint('color', { color: shown }) : null
}
export function buildFillsFromLegacyFields(
  color?: string,
  fillType?: string,
  gradient?: GradientFill,
  image?: ImageFill,
): Fill[] | null {
  if (gradient && (fillType === 'gradient' || gradient.enabled))
    return paint('gradient', { gradient: { ...gradient, enabled: true } })
  if (fillType === 'image' && image?.src) {
    const { src, fit = 'cover', position } = image
    return paint('image', { image: { src, fit, ...(position && { position }) } })
  }
  return color ? paint('color', { color }) : null
}

interface Overlay {
  enabled?: boolean
  opacity?: number
  blend_mode?: string
}
export interface LayerEffects {
  color_overlay?: Overlay & { color?: ManifestColor }
  gradient_overlay?: Overlay & {
    gradient?: { type?: string; angle?: number; colors?: { color: ManifestColor; location: number }[] }
  }
}
export function buildLayerEffectFills(effects: LayerEffects | null | undefined): Fill[] {
  const { color_overlay: flat, gradient_overlay: ramp } = effects ?? {}
  const fills: Fill[] = []
  if (flat?.enabled && flat.color) {
    const opacity = typeof flat.opacity === 'number' ? flat.opacity / 100 : 1
    fills.push(
      createFill('color', { color: colorValueToHex(flat.color), opacity, blendMode: flat.blend_mode ?? 'normal' }),
    )
  }
  const { type, angle = 0, colors = [] } = ramp?.gradient ?? {}
  if (ramp?.enabled && colors.length) {
    const colorStops: ColorStop[] = colors.map(({ color, location }) => ({
      color: colorValueToHex(color),
      offset: location / 100,
      opacity: 1,
    }))
    const gradient: GradientFill = { enabled: true, type: type === 'radial' ? 'radial' : 'linear', angle, colorStops }
    fills.push(
      createFill('gradient', {
        gradient,
        opacity: (ramp.opacity || 100) / 100,
        blendMode: ramp.blend_mode ?? 'normal',
      }),
    )
  }
  return fills
}

/** Where a file that a manifest names can be shown; null without a name. */
export function manifestFileUrl(
  path: string | undefined,
  { assetBaseUrl = '', localAssetMap }: AdaptContext,
): string | null {
  if (!path) return null
  const known = localAssetMap?.[path] ?? localAssetMap?.[path.split('/').at(-1)!]
  if (known || /^(https?|blob|data|file):/i.test(path)) return known ?? path
  return assetBaseUrl ? `${assetBaseUrl.replace(/\/$/, '')}/${path.replace(/^\//, '')}` : path
}

function textRecord({ content = {}, layerEffects }: ManifestLayer): TextRecord {
  const { text = '', font = {}, color, alignment } = content
  const parsed = parsePostScriptFontName(font.family ?? 'Arial')
  return {
    content: text,
    fontFamily: parsed.family,
    fontSize: font.size ?? 48,
    fontWeight: font.weight ?? parsed.weight,
    fontStyle: parsed.style,
    align: alignment ?? 'left',
    lineHeight: 1.2,
    letterSpacing: 0,
    fills: [
      createFill('color', { color: colorValueToHex(color ?? '#ffffff') }),
      ...buildLayerEffectFills(layerEffects),
    ],
  }
}

function adaptLayer(layer: ManifestLayer | Layer, context: AdaptContext): Layer {
  // Projects of the editor's own keep its layers in their designs.
  if ('x' in layer && 'width' in layer) return structuredClone(layer)
  const { id, name, zIndex = 0, parentId, bounds = {}, visible = true, opacity = 1, blendMode, rotation = 0 } = layer
  const { x = 0, y = 0, width = 100, height = 100 } = bounds
  const common = {
    id: id ?? generateUuid(),
    name,
    x,
    y,
    width,
    height,
    rotation,
    visible,
    opacity,
    locked: false,
    zIndex,
  }
  const adapted = { ...common, ...(parentId && { parentId }), ...(blendMode && { blendMode }) }
  if (layer.type === 'group') return { ...adapted, type: 'group' }
  if (layer.type === 'text') return { ...adapted, type: 'text', text: textRecord(layer) }
  const effects = [...buildLayerEffectFills(layer.layerEffects), ...buildEffectFills(layer)]
  const src = manifestFileUrl(layer.file_path, context)
  const base = src
    ? createFill('image', { image: { src, fit: 'fill' } })
    : createFill('color', { color: colorValueToHex(layer.color) })
  return { ...adapted, type: 'shape', shape: { type: 'rect', fills: [base, ...effects] } }
}

/** The editor's layers for one design of a manifest, the lowest first. */
export function adaptManifestLayers(design: Pick<ManifestDesign, 'layers'>, context: AdaptContext = {}): Layer[] {
  const isClipping = (layer: ManifestLayer | Layer) =>
    Boolean((layer as ManifestLayer).isClippingImage || (layer as ManifestLayer).isClippingAdjustment)
  const layers = design.layers
    .filter((layer) => !isClipping(layer))
    .map((layer) => adaptLayer(layer, context))
    .toSorted((a, b) => a.zIndex - b.zIndex)
  const ids = new Set(layers.map((layer) => layer.id))
  const byName = new Map<string, string>()
  for (const { id, name, type } of layers) if (!byName.has(name) || type === 'group') byName.set(name, id)
  return layers.map((layer) => {
    if (!layer.parentId || ids.has(layer.parentId)) return layer
    const parentId = byName.get(layer.parentId)
    if (parentId && parentId !== layer.id) return { ...layer, parentId }
    console.warn(`[manifestAdapter] Could not resolve parentId "${layer.parentId}" for layer "${layer.name}"`)
    return layer
  })
}
