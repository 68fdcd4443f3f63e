import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { mapMediaSpots, visitMediaSpots } from '../../../model/mediaSpots.ts'
import type { AssetService } from './AssetService.ts'
import { decodeName } from './assetSources.ts'

export interface ImageImportProgress {
  /** From 1. */
  current: number
  total: number
  currentUrl: string
  message: string
}
export interface ImageImportResult {
  success: boolean
  imported: number
  deduplicated: number
  failed: number
  urlToHashMap: Map<string, string>
  errors: string[]
}
type OnProgress = (progress: ImageImportProgress) => void
type Images = Pick<AssetService, 'importFromUrl' | 'getAssetUrl'>

const pictures = { video: false, masks: false, children: false }

export function collectExternalImageUrls(layer: Layer, urls: Set<string>): void {
  const collect = ({ src, assetHash }: MediaSource) => src && !assetHash && /^https?:/i.test(src) && urls.add(src)
  visitMediaSpots(layer, collect, pictures)
}

/** Every layer of a file, of slides, of variants or of a plain list. */
function* layersIn(content: unknown): Generator<Layer> {
  if (!content || typeof content !== 'object') return
  if (Array.isArray(content)) {
    for (const entry of content) yield* layersIn(entry)
    return
  }
  const { slides, variants, layers, type } = content as Record<string, unknown>
  if (slides || variants || layers) {
    for (const below of [slides, layers, Object.values(variants ?? {})]) yield* layersIn(below)
  } else if (typeof type === 'string') yield content as Layer
}

async function importAll(
  content: unknown,
  assets: Images,
  nameOf: (url: string) => string,
  options: { onProgress?: OnProgress; shownLength?: number },
): Promise<ImageImportResult> {
  const urls = new Set<string>()
  for (const layer of layersIn(content)) collectExternalImageUrls(layer, urls)
  const result: ImageImportResult = {
    success: true,
    imported: 0,
    deduplicated: 0,
    failed: 0,
    urlToHashMap: new Map(),
    errors: [],
  }
  let current = 0
  for (const url of urls) {
    current++
    const message = `Importing image ${current}/${urls.size}...`
    options.onProgress?.({ current, total: urls.size, currentUrl: url, message })
    try {
      const { hash, isDuplicate } = await assets.importFromUrl(url, nameOf(url))
      result.urlToHashMap.set(url, hash)
      result[isDuplicate ? 'deduplicated' : 'imported']++
    } catch (error) {
      const text = `Failed to import ${url.slice(0, options.shownLength)}: ${String(error)}`
      console.error(`[ImageProcessor] ${text}`)
      result.errors.push(text)
      result.failed++
    }
  }
  return { ...result, success: result.failed === 0 }
}

const lastPart = (url: string) => url.slice(url.lastIndexOf('/') + 1)

/** Brings pictures from the web into the project. `context` is the caller's own note and changes nothing. */
export const importExternalImages = (
  content: unknown,
  _context: unknown,
  assets: Images,
  onProgress?: OnProgress,
): Promise<ImageImportResult> => importAll(content, assets, (url) => lastPart(url) || 'image.jpg', { onProgress })

/** The same for a service that names the layer in its addresses. */
export const importExternalImagesByLayerId = (
  content: unknown,
  assets: Images,
  onProgress?: OnProgress,
): Promise<ImageImportResult> => {
  const nameOf = (url: string) => {
    const layerId = /[?&]layer_id=([^&#]*)/.exec(url)?.[1]
    return layerId ? `${decodeName(layerId)}.png` : lastPart(url) || 'image.png'
  }
  return importAll(content, assets, nameOf, { onProgress, shownLength: 80 })
}

/** A copy of the layer that shows the stored pictures; parts without a change stay the same objects. */
async function withStoredImages(layer: Layer, hashes: ReadonlyMap<string, string>, assets: Images): Promise<Layer> {
  const wanted = new Set<string>()
  visitMediaSpots(layer, ({ src }) => src && hashes.has(src) && wanted.add(hashes.get(src)!), pictures)
  const urls = new Map(
    await Promise.all([...wanted].map(async (hash) => [hash, await assets.getAssetUrl(hash)] as const)),
  )
  const rewrite = (media: MediaSource): MediaSource => {
    const hash = hashes.get(media.src ?? '')
    const url = hash && urls.get(hash)
    return url ? { ...media, src: url, assetHash: hash } : media
  }
  return mapMediaSpots(layer, rewrite, pictures)
}
export const rewriteLayerImageSources = (layer: Layer, hashes: ReadonlyMap<string, string>, assets: Images) =>
  withStoredImages(JSON.parse(JSON.stringify(layer)) as Layer, hashes, assets)

/** Only the changed parts of the layer, or null. */
export async function buildLayerImageSourcePatch(
  layer: Layer,
  hashes: ReadonlyMap<string, string>,
  assets: Images,
): Promise<Partial<Layer> | null> {
  const changed = await withStoredImages(layer, hashes, assets)
  const parts = Object.entries(changed).filter(([name, value]) => value !== layer[name as keyof Layer])
  return parts.length ? Object.fromEntries(parts) : null
}
