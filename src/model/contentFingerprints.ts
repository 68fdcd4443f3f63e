import type { Layer } from '../layers/layer.ts'
import { sha256Hex } from './digest.ts'
import { isRecord } from './equality.ts'
import { stripRuntimeLayerFields } from './legacyLayers.ts'
import { mapMediaSpots } from './mediaSpots.ts'
import type { ContentSource, HeskSlideVariant } from './records.ts'

/** The same text for equal data, whatever the order of its keys. */
function canonicalText(value: unknown): string {
  return JSON.stringify(value, (_key, entry: unknown) =>
    isRecord(entry) ? Object.fromEntries(Object.entries(entry).sort(([a], [b]) => (a < b ? -1 : 1))) : entry,
  )
}
const fingerprint = (text: string) => sha256Hex(new TextEncoder().encode(text)).slice(0, 32)
export const fingerprintOf = (value: unknown): string => fingerprint(canonicalText(value))

/**
 * What all slides of a stream must agree on: the words and their order. Boxes are left out, as each slide has its own,
 * and so is the slice.
 */
function streamText(source: ContentSource): string {
  const { role, lang, fields, blocks, marks, flow } = source
  const { boxes: _ownBoxes, ...order } = flow ?? {}
  return canonicalText({ role, lang, fields, blocks, marks, order })
}
export const streamHashOf = (source: ContentSource): string => fingerprint(streamText(source))

/** The projector stamps this as `contentHash`; equal words give an equal one on every machine. */
export const sliceContentHash = (source: ContentSource, streamHash: string): string =>
  fingerprint(canonicalText([streamHash, source.slice ?? null]))

/** Slides of one stream carry equal sources, so most hashes are known already. */
export function createStreamHasher(hash: (source: ContentSource) => string = streamHashOf) {
  const known = new Map<string, string>()
  return {
    hashOf(source: ContentSource): string {
      const text = streamText(source)
      if (!known.has(text)) known.set(text, hash(source))
      return known.get(text)!
    },
    get count() {
      return known.size
    },
  }
}

const backgroundFields = [
  'backgroundColor',
  'backgroundColorRef',
  'backgroundUrl',
  'backgroundEnabledOverride',
] as const
/** What a slide's pictures show. */
export type PicturedVariant = Pick<HeskSlideVariant, 'canvasSize' | 'layers' | (typeof backgroundFields)[number]>

/** Media count by their content: the same picture has another address in each window. */
const withoutAddresses = (layer: Layer) =>
  mapMediaSpots(stripRuntimeLayerFields(layer), (media) => {
    if (!media.assetHash) return media
    const { src: _address, ...rest } = media
    return rest
  })
/** Equal for the stored and for the open form of the same layers. */
export const layersContentText = (layers: readonly Layer[]): string => canonicalText(layers.map(withoutAddresses))
export const canvasContentText = (variant: Omit<PicturedVariant, 'layers'>): string =>
  canonicalText([variant.canvasSize, ...backgroundFields.map((name) => variant[name] ?? null)])
export const computeVariantContentHash = (variant: PicturedVariant): string =>
  fingerprint(layersContentText(variant.layers) + canvasContentText(variant))
