import type { Fill, MediaSource } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import { isRecord } from './equality.ts'
import { collectAssetPaints } from './mediaSpots.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant, StoreSlide, StoreVariant } from './records.ts'

/** Places that a file can name; everything else is what a running editor made of them. */
const isStoredSource = (src: unknown) => typeof src === 'string' && /^(\.\.\/|https?:)/.test(src)

/** The first one's source wins, unless both are stored sources: then they do name different media. */
function alignSource(a: MediaSource, b: MediaSource): void {
  if (a.src === b.src || (isStoredSource(a.src) && isStoredSource(b.src))) return
  if (a.src === undefined) delete b.src
  else b.src = a.src
}

/** Makes two copies of a layer agree on what only a running editor knows, in place. */
export function alignLayerSources(a: Layer, b: Layer): void {
  for (const layer of [a, b] as object[]) delete (layer as { originalManifestData?: unknown }).originalManifestData
  const others = collectAssetPaints(b)
  collectAssetPaints(a).forEach((media, index) => others[index] && alignSource(media, others[index]))
}
export const alignFillSources = (a: Fill[] | undefined, b: Fill[] | undefined): void =>
  alignLayerSources({ fills: a ?? [] } as unknown as Layer, { fills: b ?? [] } as unknown as Layer)

const byId = <T extends { id: string }>(list: readonly T[] | undefined) =>
  new Map((list ?? []).filter(isRecord).map((entry) => [entry.id as string, entry as unknown as T]))

type Slides = Pick<HeskFile, 'slides'>
export function alignFileSources(a: Slides, b: Slides): void {
  const slidesOfB = byId<HeskSlide>(b.slides)
  for (const slide of byId<HeskSlide>(a.slides).values())
    for (const [key, variant] of Object.entries(slide.variants ?? {})) {
      const layersOfB = byId<Layer>(slidesOfB.get(slide.id)?.variants?.[key]?.layers)
      for (const layer of byId<Layer>(variant?.layers).values()) {
        const other = layersOfB.get(layer.id)
        if (other) alignLayerSources(layer, other)
      }
    }
}

type AnySlide = Partial<Pick<StoreSlide, 'id' | 'designRole' | 'groupId' | 'layers'>> & {
  variants?: Record<string, HeskSlideVariant | StoreVariant>
}
const renderInputs = [
  'layers',
  'canvasSize',
  'backgroundColor',
  'backgroundUrl',
  'backgroundMedia',
  'backgroundEnabledOverride',
] as const

/** Two slides with equal signatures look the same. */
export function slideRenderSignature(slide: AnySlide | null | undefined) {
  const inputs = (variant: object) =>
    Object.fromEntries(renderInputs.map((name) => [name, (variant as Record<string, unknown>)[name] ?? null]))
  const variants = Object.entries(slide?.variants ?? {})
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, variant]) => [key, inputs(variant)] as const)
  return {
    id: slide?.id ?? null,
    role: slide?.designRole ?? null,
    groupId: slide?.groupId ?? null,
    variants,
    ...(!variants.length && slide?.layers && { layers: slide.layers }),
  }
}
