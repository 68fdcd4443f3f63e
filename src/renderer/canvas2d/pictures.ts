import type { Size } from '../../layers/mask.ts'

/** Outputs run for hours: all lists are bounded, the least recently used going first. */
const IMAGE_CACHE_MAX = 48
const limits = { sizes: 1000, failures: 200, failureHoldMs: 10_000 }
const pictures = new Map<string, HTMLImageElement>()
const sizes = new Map<string, Size>()
const failures = new Map<string, number>()

function keep<Value>(entries: Map<string, Value>, key: string, value: Value, most: number): void {
  entries.delete(key)
  entries.set(key, value)
  if (entries.size > most) entries.delete(entries.keys().next().value!)
}

/** A picture that is loaded already. */
export function peekDecodedImage(url: string): HTMLImageElement | null {
  const picture = pictures.get(url)
  if (picture) keep(pictures, url, picture, IMAGE_CACHE_MAX)
  return picture ?? null
}
export const clearImageCache = (): void => pictures.clear()

/** Whoever decodes a picture elsewhere says how large it is. */
export const notePictureSize = (url: string, { width, height }: Size): void =>
  keep(sizes, url, { width, height }, limits.sizes)
/** In its own pixels; null for a picture that was never shown. */
export function knownPictureSize(url: string): Size | null {
  const picture = peekDecodedImage(url)
  return picture ? { width: picture.naturalWidth, height: picture.naturalHeight } : (sizes.get(url) ?? null)
}

/** For what is drawn on a canvas. A picture that just failed is not asked for again at once. */
export async function loadImageElement(url: string): Promise<HTMLImageElement> {
  const known = peekDecodedImage(url)
  if (known) return known
  const name = url.slice(0, 80)
  if (Date.now() - (failures.get(url) ?? -Infinity) < limits.failureHoldMs)
    throw new Error(`Failed to load image (cached): ${name}`)
  const picture = new Image()
  // Pictures that the render server draws are behind a login.
  picture.crossOrigin = url.includes('/api/render-layer') ? 'use-credentials' : 'anonymous'
  picture.src = url
  try {
    await picture.decode()
  } catch (cause) {
    keep(failures, url, Date.now(), limits.failures)
    throw new Error(`Failed to load image: ${name}`, { cause })
  }
  failures.delete(url)
  keep(pictures, url, picture, IMAGE_CACHE_MAX)
  return picture
}
