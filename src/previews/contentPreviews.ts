import type { Size } from '../layers/mask.ts'
import { resolveLayerAssetSources } from '../services/projectFolder/assets/assetRefs.ts'
import type { StoreVariant } from '../model/records.ts'
import { toDataUrl } from '../services/projectFolder/storage/dataUrl.ts'
import { loadThemeSwatches } from '../services/themes/themeContent.ts'
import { importThemeSwatches } from '../services/themes/themeSwatches.ts'
import { withPosterStills } from './posterStills.ts'
import { previewPorts } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { bytesOf } from './stillFiles.ts'

export type Pictured = Pick<StoreVariant, 'layers' | 'canvasSize' | 'backgroundColor' | 'backgroundUrl'>
export interface PreviewOptions {
  /** Of the longer side. */
  sizePx: number
  /** The project that lent the template: its pictures and swatches are not in the open one yet. */
  lender?: string | undefined
  /** Asked when its turn comes: pictures that nobody waits for any more are not drawn. */
  isWanted?: () => boolean
  timeoutMs?: number
}

const mostCached = 120
const cache = new Map<string, string>()

function sizeWithin({ width, height }: Size, sizePx: number): Size {
  const scale = sizePx / Math.max(width, height)
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** With the swatches and media of the project that lent its template. */
export async function asLent(variant: Pictured, lender: string): Promise<Pictured> {
  const swatches = await loadThemeSwatches(lender).catch(() => ({}))
  const { value } = importThemeSwatches(
    variant,
    swatches,
    previewPorts.buildResolverContextFromStore().projectSwatches ?? {},
  )
  return { ...value, layers: await resolveLayerAssetSources(value.layers, lender) }
}

async function draw(variant: Pictured, { sizePx, lender, isWanted }: PreviewOptions): Promise<string | null> {
  const shown = lender ? await asLent(variant, lender) : variant
  // Every pour makes new ids, which nobody sees.
  const key = JSON.stringify([sizePx, shown], (name, value: unknown) => (name === 'id' ? undefined : value))
  const known = cache.get(key)
  if (known) return known
  const layers = await withPosterStills(shown.layers, lender)
  const request = { ...shown, layers, backgroundEnabled: true, targetSize: sizeWithin(shown.canvasSize, sizePx) }
  const image = await enqueueThumbnailRender(async () => (isWanted?.() === false ? null : previewPorts.render(request)))
  if (!image) return null
  if (cache.size >= mostCached) cache.delete(cache.keys().next().value!)
  const url = toDataUrl(await bytesOf(image), image.type)
  cache.set(key, url)
  return url
}

/** A picture of a slide that is in no file yet, as a data URL. Null when it fails or takes too long. */
export async function renderPreviewWithTimeout(variant: Pictured, options: PreviewOptions): Promise<string | null> {
  const { layers, canvasSize, backgroundColor, backgroundUrl } = variant
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<null>((resolve) => (timer = setTimeout(resolve, options.timeoutMs ?? 8000, null)))
  const drawn = draw({ layers, canvasSize, backgroundColor, backgroundUrl }, options).catch(() => null)
  return Promise.race([drawn, late]).finally(() => clearTimeout(timer))
}
