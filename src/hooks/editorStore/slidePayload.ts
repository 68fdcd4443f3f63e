import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { isRecord } from '../../model/equality.ts'
import { mapMediaSpots, visitMediaSpots } from '../../model/mediaSpots.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import { lookOf } from './formatVariants.ts'

/** Beside its layers, how the variant looks and moves. */
interface PayloadVariant extends Partial<Omit<StoreVariant, 'layers' | 'canvasSize'>> {
  key: VariantKey
  layers: Layer[]
  canvasSize: Size
}
interface PayloadAsset {
  dataUrl: string
  mimeType: string
  originalName?: string
}
/** A slide as the system's clipboard carries it, as text: it can be pasted into another project or after a restart. */
export interface SlideClipboardPayload {
  type: 'hesk-slide'
  version: 1
  slide: Pick<StoreSlide, 'name' | 'slideType' | 'groupId' | 'notes'> & { variants: Record<VariantKey, PayloadVariant> }
  /** By the hash that layers carry. */
  assets: Record<string, PayloadAsset>
}
type Picture = { src?: string; originalName?: string }

/** Videos travel by their address only: they are too large for a clipboard. */
const picturesOnly = { video: false }

export function collectImageAssets(layers: readonly Layer[]): Map<string, Picture> {
  const found = new Map<string, Picture>()
  for (const layer of layers)
    visitMediaSpots(
      layer,
      ({ assetHash, src, originalName }) => {
        if (!assetHash) return
        const name = typeof originalName === 'string' ? originalName : ''
        found.set(assetHash, { ...found.get(assetHash), ...(src && { src }), ...(name && { originalName: name }) })
      },
      picturesOnly,
    )
  return found
}

async function embed({ src, originalName }: Picture): Promise<PayloadAsset> {
  const response = await fetch(src!)
  if (!response.ok) throw new Error(`The picture answered with ${response.status}`)
  const blob = await response.blob()
  const dataUrl = toDataUrl(new Uint8Array(await blob.arrayBuffer()), blob.type)
  return { dataUrl, mimeType: blob.type, ...(originalName && { originalName }) }
}

export async function buildSlidePayload(slide: StoreSlide): Promise<SlideClipboardPayload> {
  const variants = Object.entries(slide.variants).map(([key, variant]): [VariantKey, PayloadVariant] => {
    const { canvasSize, autoAdvance } = variant
    const layers = getVariantLayers(slide, key)
    return [key, { key, layers, canvasSize, ...lookOf(variant), ...(autoAdvance && { autoAdvance }) }]
  })
  const assets: Record<string, PayloadAsset> = {}
  for (const [hash, picture] of collectImageAssets(variants.flatMap(([, variant]) => variant.layers))) {
    if (!picture.src || picture.src.startsWith('data:')) continue
    try {
      assets[hash] = await embed(picture)
    } catch (error) {
      console.warn(`[copySlideToClipboard] Failed to embed asset ${hash}:`, error)
    }
  }
  const { name, slideType, groupId, notes } = slide
  const fields = { name, ...(slideType && { slideType }), ...(groupId && { groupId }), ...(notes && { notes }) }
  return { type: 'hesk-slide', version: 1, slide: { ...fields, variants: Object.fromEntries(variants) }, assets }
}

/** Null for text that holds no slide. */
export function parseSlidePayload(text: string): SlideClipboardPayload | null {
  let payload: unknown
  try {
    payload = JSON.parse(text)
  } catch {
    return null
  }
  return isRecord(payload) && payload.type === 'hesk-slide' && isRecord(payload.slide)
    ? (payload as unknown as SlideClipboardPayload)
    : null
}

/** Throws for a slide that can't be shown: another program may have written it. */
export function listPayloadVariants({ slide }: SlideClipboardPayload): PayloadVariant[] {
  const isLayer = (layer: unknown) => isRecord(layer) && typeof layer.id === 'string' && typeof layer.type === 'string'
  return Object.entries(slide.variants).map(([key, variant]) => {
    const { width, height } = variant.canvasSize
    if (!variant.layers.every(isLayer) || !(width > 0) || !(height > 0)) throw new Error(`Damaged variant ${key}`)
    return { ...variant, key }
  })
}

interface RestoredAsset {
  src: string
  assetHash?: string
}
async function restore(asset: PayloadAsset, hash: string, service: AssetService | undefined): Promise<RestoredAsset> {
  // Any page can put text on the clipboard: no other address may be fetched for it.
  if (!/^data:image\/[\w.+-]+[;,]/i.test(asset.dataUrl)) throw new Error('Not an embedded picture')
  const data = await (await fetch(asset.dataUrl)).blob()
  const type = asset.mimeType?.startsWith('image/') ? asset.mimeType : data.type
  const file = new File([data], asset.originalName || `pasted-${hash}`, { type })
  const imported = await service?.importAsset(file)
  const src = imported && (await service!.getAssetUrl(imported.hash))
  // It lives as long as the window: the slide shows it until the project has its own copy.
  return { src: src || URL.createObjectURL(file), ...(imported && { assetHash: imported.hash }) }
}

export async function restoreAssets(
  { assets }: SlideClipboardPayload,
  service: AssetService | undefined,
): Promise<Map<string, RestoredAsset>> {
  const restored = new Map<string, RestoredAsset>()
  for (const [hash, asset] of Object.entries(assets))
    try {
      restored.set(hash, await restore(asset, hash, service))
    } catch (error) {
      console.warn(`[pasteSlideFromClipboard] Failed to restore asset ${hash}:`, error)
    }
  return restored
}
export const withRestoredAssets = (layers: readonly Layer[], restored: Map<string, RestoredAsset>): Layer[] =>
  layers.map((layer) =>
    mapMediaSpots(
      layer,
      (media) => {
        const asset = restored.get(media.assetHash ?? '')
        return asset ? { ...media, ...asset } : media
      },
      picturesOnly,
    ),
  )
