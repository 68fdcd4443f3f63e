import type { Size } from '../../layers/mask.ts'
import { backendBase } from '../app/makerServices.ts'
import { isProxyAvailable, markProxyUnavailable } from '../app/backendProxies.ts'
import { toDataUrl } from '../projectFolder/storage/dataUrl.ts'

type Provider = 'unsplash' | 'pexels'
export interface StockPhoto {
  id: string
  source: Provider
  thumbnailUrl: string
  fullUrl: string
  downloadUrl: string
  width: number
  height: number
  photographer: string
  photographerUrl: string
  description?: string | undefined
}
export interface StockSearchOptions {
  page?: number
  perPage?: number
  orientation?: 'all' | 'landscape' | 'portrait' | 'squarish'
}
interface UnsplashRecord extends Size {
  id: string
  urls: Record<'small' | 'regular' | 'full', string>
  user: { name: string; links: { html: string } }
  description?: string | null
  alt_description?: string | null
}
interface PexelsRecord extends Size {
  id: number
  src: Record<'medium' | 'large' | 'original', string>
  photographer: string
  photographer_url: string
  alt?: string
}

const names = { unsplash: 'Unsplash', pexels: 'Pexels' }
const plainName = (text: string) => text.replace(/[^\w-]/g, '').slice(0, 60)

/** Photos of two stock services, which the backend asks with its keys. A search that fails finds nothing. */
export class StockPhotoService {
  hasUnsplashKey = (): boolean => isProxyAvailable('unsplash')
  searchUnsplash = (query: string, options: StockSearchOptions = {}): Promise<StockPhoto[]> =>
    this.ask('unsplash', query, options, (body: { results: UnsplashRecord[] }) =>
      body.results.map(this.mapUnsplashPhoto),
    )
  getUnsplashCurated = (options: StockSearchOptions = {}): Promise<StockPhoto[]> =>
    this.ask('unsplash', null, options, (body: UnsplashRecord[]) => body.map(this.mapUnsplashPhoto))
  mapUnsplashPhoto = ({
    id,
    urls,
    user,
    width,
    height,
    description,
    alt_description: alt,
  }: UnsplashRecord): StockPhoto => ({
    id,
    source: 'unsplash',
    thumbnailUrl: urls.small,
    fullUrl: urls.regular,
    downloadUrl: urls.full,
    width,
    height,
    photographer: user.name,
    photographerUrl: user.links.html,
    description: description || alt || undefined,
  })
  matchesOrientation({ width, height }: Size, orientation: string): boolean {
    const ratio = width / height
    const own = ratio > 1.2 ? 'landscape' : ratio < 0.8 ? 'portrait' : 'squarish'
    return own === orientation || !['landscape', 'portrait', 'squarish'].includes(orientation)
  }
  searchPexels = (query: string, options: StockSearchOptions = {}): Promise<StockPhoto[]> =>
    this.ask('pexels', query, options, this.pexelsPhotos)
  getPexelsCurated = (options: StockSearchOptions = {}): Promise<StockPhoto[]> =>
    this.ask('pexels', null, options, this.pexelsPhotos)
  mapPexelsPhoto = ({
    id,
    src,
    width,
    height,
    photographer,
    photographer_url: photographerUrl,
    alt,
  }: PexelsRecord): StockPhoto => ({
    id: String(id),
    source: 'pexels',
    thumbnailUrl: src.medium,
    fullUrl: src.large,
    downloadUrl: src.original,
    width,
    height,
    photographer,
    photographerUrl,
    description: alt,
  })
  search = async (query: string, options?: StockSearchOptions): Promise<StockPhoto[]> =>
    this.interleaveResults(
      ...(await Promise.all([this.searchUnsplash(query, options), this.searchPexels(query, options)])),
    )
  getCurated = async (options?: StockSearchOptions): Promise<StockPhoto[]> =>
    this.interleaveResults(...(await Promise.all([this.getUnsplashCurated(options), this.getPexelsCurated(options)])))
  interleaveResults = <Item>(first: readonly Item[], second: readonly Item[]): Item[] =>
    Array.from({ length: Math.max(first.length, second.length) }, (_, at) => [
      ...first.slice(at, at + 1),
      ...second.slice(at, at + 1),
    ]).flat()

  async downloadImageAsFile({ downloadUrl, source, id }: StockPhoto): Promise<File> {
    const response = await fetch(downloadUrl)
    if (!response.ok) throw new Error(`Failed to download image: ${response.statusText}`)
    const type = response.headers.get('content-type')?.split(';')[0]?.trim()
    const extension = plainName(type?.split('/')[1]?.split('+')[0] ?? '') || 'jpg'
    return new File([await response.blob()], `${source}-${plainName(id)}.${extension}`, { type: type || 'image/jpeg' })
  }
  async downloadImage(photo: StockPhoto): Promise<string> {
    try {
      const file = await this.downloadImageAsFile(photo)
      return toDataUrl(new Uint8Array(await file.arrayBuffer()), file.type)
    } catch (error) {
      console.error('Image download error:', error)
      throw error
    }
  }

  private readonly pexelsPhotos = (body: { photos: PexelsRecord[] }) => body.photos.map(this.mapPexelsPhoto)

  /** Without a query, the photos that the service picked. */
  private async ask(
    provider: Provider,
    query: string | null,
    options: StockSearchOptions,
    read: (body: never) => StockPhoto[],
  ): Promise<StockPhoto[]> {
    if (!isProxyAvailable(provider)) return []
    const { page = 1, perPage = 10, orientation = 'all' } = options
    const paging = { page: `${page}`, per_page: `${perPage}` }
    const asked =
      query === null
        ? { mode: 'curated', ...paging }
        : { query, ...paging, ...(orientation !== 'all' && { orientation }) }
    try {
      const response = await fetch(`${backendBase()}/api/stock/${provider}?${new URLSearchParams(asked)}`)
      if (response.status === 503) return (markProxyUnavailable(provider), [])
      if (!response.ok) throw new Error(`${names[provider]} API error: ${response.statusText}`)
      return read((await response.json()) as never).filter(
        (photo) => query !== null || this.matchesOrientation(photo, orientation),
      )
    } catch (error) {
      console.error(`${names[provider]} ${query === null ? 'curated' : 'search'} error:`, error)
      return []
    }
  }
}
export const stockPhotoService = new StockPhotoService()

/** A page of the stock service that says who sent the visitor. Null for what is no web page. */
export function withReferral(address: string): string | null {
  const url = URL.canParse(address) ? new URL(address) : null
  if (!url || !['http:', 'https:'].includes(url.protocol)) return null
  url.searchParams.set('utm_source', 'hesk_editor')
  url.searchParams.set('utm_medium', 'referral')
  return url.href
}
