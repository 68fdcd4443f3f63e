import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, getCanvasFormat } from '../../../model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../../model/formatLists.ts'
import { parseVariantKey } from '../../../model/variantKeys.ts'
import type { LiveSnapshot, SnapshotLayer, SnapshotSlide, SnapshotVariant } from './records.ts'

export interface VariantPlace {
  slide: SnapshotSlide
  key: string
  formatId: string
  variant: SnapshotVariant
  isOverlay: boolean
}

export const listVariants = ({ slides, overlaySlides = [] }: LiveSnapshot): VariantPlace[] =>
  [...slides, ...overlaySlides].flatMap((slide, index) =>
    Object.entries(slide.variants).map(([key, variant]) => ({
      slide,
      key,
      formatId: formatIdOfVariantKey(key),
      variant,
      isOverlay: index >= slides.length,
    })),
  )

/** What did not change stays the same object, up to the snapshot itself. */
export function mapVariants(snapshot: LiveSnapshot, change: (place: VariantPlace) => SnapshotVariant): LiveSnapshot {
  const changed = new Map<SnapshotSlide, SnapshotSlide>()
  for (const place of listVariants(snapshot)) {
    const variant = change(place)
    const slide = changed.get(place.slide) ?? place.slide
    if (variant !== place.variant)
      changed.set(place.slide, { ...slide, variants: { ...slide.variants, [place.key]: variant } })
  }
  if (!changed.size) return snapshot
  const replaced = (slides: SnapshotSlide[]) => slides.map((slide) => changed.get(slide) ?? slide)
  const { slides, overlaySlides } = snapshot
  return { ...snapshot, slides: replaced(slides), ...(overlaySlides && { overlaySlides: replaced(overlaySlides) }) }
}

/** One variant after the other. */
export async function mapVariantsInTurn(
  snapshot: LiveSnapshot,
  change: (place: VariantPlace) => Promise<SnapshotVariant>,
): Promise<LiveSnapshot> {
  const made: SnapshotVariant[] = []
  for (const place of listVariants(snapshot)) made.push(await change(place))
  return mapVariants(snapshot, () => made.shift()!)
}

/** Both lists of a variant; the variant itself when no layer changed. */
export function mapLayers(variant: SnapshotVariant, change: (layer: SnapshotLayer) => SnapshotLayer[]) {
  const mapped = (layers: SnapshotLayer[]) => {
    const next = layers.flatMap(change)
    return next.length === layers.length && next.every((layer, index) => layer === layers[index]) ? layers : next
  }
  const [layers, overlayLayers] = [mapped(variant.layers), variant.overlayLayers && mapped(variant.overlayLayers)]
  const isSame = layers === variant.layers && overlayLayers === variant.overlayLayers
  return isSame ? variant : { ...variant, layers, ...(overlayLayers && { overlayLayers }) }
}

/** With the originals that a picture carries. */
export const allLayersOf = ({ layers, overlayLayers = [] }: SnapshotVariant): SnapshotLayer[] =>
  [...layers, ...overlayLayers].flatMap((layer) => [layer, ...(layer.bakedOriginal ?? []).map((one) => one.layer)])

export const findVariant = (snapshot: LiveSnapshot | undefined, slideId: string, key: string) =>
  [...(snapshot?.slides ?? []), ...(snapshot?.overlaySlides ?? [])].find(({ id }) => id === slideId)?.variants[key]

export function canvasOf({ formats }: Pick<LiveSnapshot, 'formats'>, formatId: string): Size {
  const { width, height } = getCanvasFormat(formatId, formats) ?? DEFAULT_CANVAS_SIZE
  return { width, height }
}

/** The key that a format's receivers are pointed at: the main one of the language, as far as there is one. */
export function variantKeyFor(slide: SnapshotSlide, formatId: string, language?: string): string | undefined {
  const rank = (key: string) => {
    const parts = parseVariantKey(key)
    return (parts?.languageCode === language ? 0 : 2) + (parts?.snapshotId === 'main' ? 0 : 1)
  }
  const keys = Object.keys(slide.variants).filter((key) => formatIdOfVariantKey(key) === formatId)
  return keys.toSorted((a, b) => rank(a) - rank(b))[0]
}

export const withWarnings = (snapshot: LiveSnapshot, warnings: readonly string[]): LiveSnapshot =>
  warnings.length ? { ...snapshot, warnings: [...new Set([...(snapshot.warnings ?? []), ...warnings])] } : snapshot

export const jsonBytes = (value: unknown): number => new TextEncoder().encode(JSON.stringify(value)).length
