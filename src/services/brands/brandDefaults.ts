import { isDarkColor } from '../../fills/isDarkColor.ts'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import type { Rect } from '../../geometry/transform.ts'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer, ShapeRecord, TextRecord } from '../../layers/layer.ts'
import { mapValueSpots } from '../../layers/swatches/valueSpots.ts'
import type { BrandKitTokens, KitRef } from './brandKit.ts'
import type { DraftFont } from './brandKitDraft.ts'
import type { BrandSnapshot } from './brandRecords.ts'

interface Linked {
  color: string
  colorRef: SwatchRef
}
export interface BrandLayerDefaults {
  textFill?: Linked | undefined
  shapeFill?: Linked | undefined
  strokeColor?: string | undefined
  textFont?: { family: string; weight?: number | undefined; fontFamilyRef: SwatchRef } | undefined
  icon?: BrandKitTokens['icons'] | undefined
}
export interface BrandContext {
  activeBrandId: string | null
  brandSnapshots: readonly BrandSnapshot[]
  /** A colour that the person chose wins over the brand's. */
  userOverrodeForegroundColor?: boolean
  /** Of the slide. */
  backgroundColor?: string
}

export function resolveBrandLayerDefaults(
  brandId: string | null,
  snapshots: readonly BrandSnapshot[],
  ground?: string,
): BrandLayerDefaults | undefined {
  const brand = snapshots.find((snapshot) => snapshot.brandId === brandId)
  const kit = brand?.brandMeta?.kit
  if (!kit) return undefined
  const refOf = ({ swatchId }: KitRef): SwatchRef => ({ swatchId, source: 'brand', brandId: brand.brandId })
  const colorOf = (entry: KitRef | undefined) => {
    const color = entry && brand.swatches[entry.swatchId]?.value
    return typeof color === 'string' ? { color, colorRef: refOf(entry!) } : undefined
  }
  const canBeRead = (text: Linked | undefined) =>
    text !== undefined && (!ground || isDarkColor(text.color) !== isDarkColor(ground))
  const font = kit.fonts?.body && (brand.swatches[kit.fonts.body.swatchId]?.value as DraftFont | undefined)
  const defaults = {
    // A text that can be read nowhere on the slide keeps the colour that it came with.
    textFill: [kit.colors?.text, kit.colors?.['text-dark']].map(colorOf).find(canBeRead),
    shapeFill: colorOf(kit.colors?.primary),
    strokeColor: colorOf(kit.colors?.accent)?.color,
    textFont: font?.family ? { ...font, fontFamilyRef: refOf(kit.fonts!.body!) } : undefined,
    icon: kit.icons?.pack || kit.icons?.weight ? kit.icons : undefined,
  }
  return Object.values(defaults).some(Boolean) ? defaults : undefined
}

/** A text or shape that was just made, in the look of the default brand. */
export function withBrandDefaults(layer: Layer, context: BrandContext): Layer {
  const { textFill, shapeFill, strokeColor, textFont } =
    resolveBrandLayerDefaults(context.activeBrandId, context.brandSnapshots, context.backgroundColor) ?? {}
  const isLine = layer.shape?.type === 'line'
  const paint = context.userOverrodeForegroundColor
    ? undefined
    : layer.text
      ? textFill
      : isLine
        ? strokeColor && { color: strokeColor }
        : shapeFill
  const [first, ...others] = getLayerFills(layer)
  const painted = paint && first ? { ...layer, ...withLayerFills(layer, [{ ...first, ...paint }, ...others]) } : layer
  if (paint && isLine) return mapValueSpots({ color: () => ({ value: paint.color, ref: undefined }) })(painted)
  if (!painted.text || !textFont) return painted
  const { family: fontFamily, weight: fontWeight, fontFamilyRef } = textFont
  return { ...painted, text: { ...painted.text, fontFamily, fontFamilyRef, ...(fontWeight && { fontWeight }) } }
}

/** A new text or shape for whoever gives it its id and its depth. */
export function createLayerWithBrandDefaults(
  kind: string,
  box: Rect,
  fallbackColor: string,
  context?: BrandContext,
  more: { resize?: TextRecord['resize']; shape?: Partial<ShapeRecord> } = {},
): Omit<Layer, 'id' | 'zIndex'> {
  const plain =
    kind === 'text'
      ? createTextLayer(box.x, box.y, 'New Text', [], fallbackColor)
      : createShapeLayer(box.x, box.y, kind, [], fallbackColor)
  const { id: _id, zIndex: _zIndex, ...layer } = context ? withBrandDefaults(plain, context) : plain
  const own = layer.text
    ? { text: { ...layer.text, resize: more.resize ?? 'fixed' } }
    : { shape: { ...layer.shape!, ...more.shape } }
  return { ...layer, ...box, ...own }
}
