import type { Fill, MediaSource, Stroke } from '../fills/fill.ts'
import type { Layer, TextRecord } from '../layers/layer.ts'
import { createMask } from '../layers/layerMasks.ts'
import type { GradientMaskSource, LayerMask, Size, TextureMaskSource } from '../layers/mask.ts'
import { isRecord } from './equality.ts'
import { legacyTextPaintToFill, migrateOverlayFills, migrateStripesFills } from './legacyFills.ts'
import { legacyInnerShadow, legacyShadowFields, type ShadowEntry } from './layerShadows.ts'
import { mapChildLayers, mapMediaSpots } from './mediaSpots.ts'

type Records = Record<string, unknown>

/** Ids made here follow from the layer's, so that every window that opens an old file makes the same ones. */
const layerKey = (layer: Layer) => layer.id || 'layer'

interface LegacyBackgroundFill extends Partial<Fill> {
  stroke?: { enabled?: boolean; color?: string; width?: number }
}
const plainPaint = { visible: true, opacity: 1, blendMode: 'normal' }

function backgroundStroke(layer: Layer, legacy: LegacyBackgroundFill, place: Partial<Stroke>): Stroke | null {
  const { enabled, color, width } = legacy.stroke ?? {}
  if (!enabled || !color || !width || !['color', 'gradient'].includes(legacy.type ?? '')) return null
  const key = layerKey(layer)
  return {
    id: `bgstroke-${key}`,
    enabled: true,
    paint: { id: `bgstroke-paint-${key}`, type: 'color', ...plainPaint, color },
    opacity: 1,
    width,
    offset: 0,
    dash: null,
    placement: 'behind',
    ...place,
  }
}

export function migrateTextBackgroundFill(layer: Layer): boolean {
  const text = layer.text as (TextRecord & { backgroundFill?: unknown }) | undefined
  if (!isRecord(text) || !isRecord(text.backgroundFill)) return false
  const legacy = text.backgroundFill as LegacyBackgroundFill
  delete text.backgroundFill
  if (!legacy.type || (legacy.type as string) === 'none') return true
  const place = {
    scope: (text.backgroundScope ?? 'box') as NonNullable<Fill['scope']>,
    ...(text.backgroundAdjust && { adjust: text.backgroundAdjust }),
  }
  const fill: Fill = { id: `bgfill-${layerKey(layer)}`, type: legacy.type, ...plainPaint, ...place }
  for (const name of ['color', 'colorRef', 'gradient', 'image', 'video'] as const)
    if (legacy[name] !== undefined) Object.assign(fill, { [name]: legacy[name] })
  text.fills = [fill, ...(text.fills ?? [])]
  text.backgroundCornerRadius ??= 4
  const stroke = backgroundStroke(layer, legacy, place)
  if (stroke) text.strokes = [...(text.strokes ?? []), stroke]
  return true
}

export function migrateFlatShadows(layer: Layer): boolean {
  const { effects } = layer
  if (!isRecord(effects) || effects.shadows) return false
  const { enabled, ...fields } = legacyShadowFields(effects)
  const isSet = (value: unknown) => value !== undefined && value !== null
  const { colorRef: _alone, ...telling } = fields
  const shadows: ShadowEntry[] = []
  if (isSet(enabled) || Object.values(telling).some(isSet))
    shadows.push({ id: `shadow-${layerKey(layer)}`, enabled: enabled ?? false, scope: 'glyph', ...fields })
  // Only the list is drawn, and the next change of it clears the old fields.
  const inner = legacyInnerShadow(effects)
  if (inner.enabled) shadows.push({ ...inner, id: `inner-shadow-${layerKey(layer)}` })
  if (shadows.length) effects.shadows = shadows
  return shadows.length > 0
}

interface LegacyGradientMask {
  enabled?: boolean
  type?: string
  start?: { x: number; y: number }
  end?: { x: number; y: number }
  stops?: { position: number; opacity: number }[]
}
interface LegacyMask {
  enabled?: boolean
  rasterizedDataUrl?: string
  dataUrl?: string
  maskType?: string
  feather?: number
  inverted?: boolean
  gradientMask?: LegacyGradientMask
}

export function legacyGradientMaskSource(legacy: LegacyGradientMask, size: Size): GradientMaskSource {
  const width = size.width > 0 ? size.width : 1
  const height = size.height > 0 ? size.height : 1
  const { start = { x: 0, y: 0 }, end = { x: 1, y: 1 } } = legacy
  const stops = legacy.stops?.length ? legacy.stops : [{ opacity: 1 }, { opacity: 0 }]
  return {
    type: legacy.type === 'radial' ? 'radial' : 'linear',
    start: { x: start.x * width, y: start.y * height },
    end: { x: end.x * width, y: end.y * height },
    startValue: stops[0]!.opacity,
    endValue: stops.at(-1)!.opacity,
    originalBounds: { width, height },
  }
}

const legacyTextureSource = (src: string, maskType?: string): TextureMaskSource => ({
  src,
  fit: 'fill',
  channel: maskType === 'alpha' ? 'alpha' : 'luma',
  invert: false,
  levels: { black: 0, white: 255 },
  scale: 1,
  rotation: 0,
  offset: { x: 0, y: 0 },
})

export function migrateLegacyMask(layer: Layer): boolean {
  const holder = layer as Layer & { mask?: unknown }
  if (!isRecord(holder.mask)) return false
  const legacy = holder.mask as LegacyMask
  delete holder.mask
  if (!legacy.enabled) return true
  const existing = layer.masks ?? []
  const mask = (type: 'texture' | 'gradient', name: string, rest: Partial<LayerMask>): LayerMask => ({
    id: `mask-${type}-${layerKey(layer)}`,
    ...createMask(type, name, rest),
  })
  const src = legacy.rasterizedDataUrl || legacy.dataUrl
  const added: LayerMask[] = []
  if (src)
    added.push(
      mask('texture', 'Mask', {
        feather: legacy.feather ?? 0,
        invert: legacy.inverted ?? false,
        textureSource: legacyTextureSource(src, legacy.maskType),
      }),
    )
  if (legacy.gradientMask?.enabled)
    added.push(mask('gradient', 'Gradient', { gradientSource: legacyGradientMaskSource(legacy.gradientMask, layer) }))
  layer.masks = [...existing, ...added]
  return true
}

const readDash = (dash: unknown): number[] | null => {
  const lengths = typeof dash === 'string' ? dash.split(/[\s,]+/).map(Number) : Array.isArray(dash) ? dash : []
  return lengths.some((length) => length > 0) ? (lengths as number[]) : null
}

/** Old strokes carry their colour themselves. */
function normalizeStrokes(holder: unknown, owner: string): boolean {
  if (!isRecord(holder) || !Array.isArray(holder.strokes)) return false
  let changed = false
  holder.strokes = holder.strokes.map((entry: unknown, index) => {
    if (!isRecord(entry) || isRecord(entry.paint)) return entry
    changed = true
    const { color, colorRef, dashArray, ...rest } = entry
    const id = (entry.id as string) || `stroke-${owner}-${index}`
    const paint = {
      id: `${id}-paint`,
      type: 'color',
      ...plainPaint,
      color: color ?? '#000000',
      ...(colorRef ? { colorRef } : {}),
    }
    return { enabled: true, opacity: 1, width: 1, offset: 0, dash: readDash(dashArray), ...rest, id, paint }
  })
  return changed
}

function migrateFillLists(layer: Layer): boolean {
  let changed = false
  for (const holder of [layer, layer.shape, layer.text, layer.vector] as unknown[]) {
    if (!isRecord(holder) || !Array.isArray(holder.fills)) continue
    changed = migrateStripesFills(holder.fills) || changed
    const overlays = migrateOverlayFills(holder.fills)
    if (!overlays.changed) continue
    holder.fills = overlays.fills
    changed = true
  }
  return changed
}

/** The old fields stay: they say nothing once there is a fill list, even an empty one. */
function migrateTextPaint(layer: Layer): boolean {
  if (!isRecord(layer.text) || Array.isArray(layer.text.fills)) return false
  const fill = legacyTextPaintToFill(layer.text)
  if (fill) layer.text.fills = [fill]
  return fill !== undefined
}

const geometry = { x: 0, y: 0, width: 0, height: 0, rotation: 0, opacity: 1 }

/** JSON holds a number that was not finite as null. */
function replaceNullNumbers(layer: Layer): boolean {
  const record = layer as Layer & Records
  const broken = Object.entries(geometry).filter(([key]) => record[key] === null)
  for (const [key, value] of broken) Object.assign(record, { [key]: value })
  const text: Records = isRecord(layer.text) ? layer.text : {}
  const unset = ['fontSize', 'fontWeight', 'letterSpacing', 'lineHeight'].filter((key) => text[key] === null)
  for (const key of unset) delete text[key]
  return broken.length + unset.length > 0
}

const steps: ((layer: Layer) => boolean)[] = [
  (layer) =>
    [layer.shape, layer.text, layer.frame, layer.group]
      .map((holder) => normalizeStrokes(holder, layerKey(layer)))
      .includes(true),
  // Before the background: it makes a fill list, after which the old paint of the glyphs would count as replaced.
  migrateTextPaint,
  migrateTextBackgroundFill,
  migrateFlatShadows,
  migrateFillLists,
  migrateLegacyMask,
  replaceNullNumbers,
]

/** Brings layers of any version to the current shape, in place. */
export function normalizeLegacyLayers(layers: unknown): boolean {
  if (!Array.isArray(layers)) return false
  let changed = false
  for (const entry of layers) {
    if (!isRecord(entry)) continue
    const layer = entry as unknown as Layer
    for (const step of steps) changed = step(layer) || changed
    mapChildLayers(layer, (child) => {
      changed = normalizeLegacyLayers([child]) || changed
      return child
    })
  }
  return changed
}

const isRecoverable = (media: MediaSource) => Boolean(media.assetHash || media.assetRef)

/**
 * Sources that end with this window. A `data:` source is dropped only where something else leads back to the bytes:
 * for a picture whose import failed it is the only copy.
 */
function withoutRuntimeSource(media: MediaSource, isMask: boolean): MediaSource {
  const { src, ...rest } = media
  if (typeof src !== 'string') return media
  if (isMask) return media.assetHash && !src.startsWith('../') ? rest : media
  const isGone = src.startsWith('blob:') || (src.startsWith('data:') && isRecoverable(media))
  return isGone ? rest : media
}

/** The layer as a file holds it; the layer itself when it has nothing that only the running editor needs. */
export function stripRuntimeLayerFields(layer: Layer): Layer {
  const { originalManifestData, ...rest } = layer as Layer & Records
  const own = originalManifestData === undefined ? layer : (rest as unknown as Layer)
  const stripped = mapMediaSpots(own, (media, spot) => withoutRuntimeSource(media, spot.kind === 'mask'), {
    children: false,
  })
  return mapChildLayers(stripped, stripRuntimeLayerFields)
}
