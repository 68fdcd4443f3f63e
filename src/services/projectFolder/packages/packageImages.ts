/*
 * Gathers the places in a project's loosely typed data where a picture's address stands, each as a
 * key, the object that holds it and the field's name. The walkers for layers, slides and documents
 * put their prefixes before the keys on the way out, and collectProjectImages joins the results
 * and drops what has no address or can't be embedded. fetchImageBlob turns one address into a
 * blob, or into null. forgetOriginalPictures stands apart from that path: it changes the data it
 * is given and takes pictures out of what layers kept of their origin.
 */
import type { Layer } from '../../../layers/layer.ts'
import { isHostMediaUrl, isInMemorySource } from '../assets/assetSources.ts'
import { mediaKindOfName } from '../assets/mediaTypes.ts'
import { isRecord } from '../../../model/equality.ts'
import { collectAssetPaints } from '../../../model/mediaSpots.ts'

type Records = Record<string, unknown>
/** One place of a project's data that holds a picture's address. */
export interface ImagePlace {
  key: string
  /**
   * The project's own object, not a copy: writing to holder[field] changes the project.
   */
  holder: Records
  field: string
  /** Taken whatever it holds: a picture that can be made again. */
  isThumbnail?: boolean
}
export const addressAt = ({ holder, field }: ImagePlace): string | undefined =>
  typeof holder[field] === 'string' ? holder[field] : undefined

/**
 * Missing or malformed data become an empty record, so the walkers go on without a check at each
 * step.
 */
const record = (value: unknown): Records => (isRecord(value) ? value : {})
/**
 * An item that is no record becomes an empty one instead of being dropped, so the indexes in the
 * keys stay those of the data.
 */
const records = (value: unknown): Records[] => (Array.isArray(value) ? value.map(record) : [])

/** The places of one layer, each with the key that the package's map knows it by. */
export function collectLayerImageRefs(layer: Records): ImagePlace[] {
  const id = String(layer.id)
  const places: ImagePlace[] = []
  const add = (key: string, holder: unknown, field = 'src') => {
    if (isRecord(holder) && typeof holder[field] === 'string') places.push({ key, holder, field })
  }
  if (layer.type === 'image') add(id, layer.image)
  for (const mask of records(layer.masks)) {
    add(`mask_${id}_${String(mask.id)}`, mask, 'cachedDataUrl')
    add(`texture_${id}_${String(mask.id)}`, mask.textureSource)
  }
  add(`shapefill_${id}`, record(layer.shape).imageFill)
  add(`vectorfill_${id}`, record(layer.vector).imageFill)
  // The index counts all fills, not just pictures: for layer 7 with a plain fill and then an
  // image, the key is textfill_7_1.
  records(record(layer.text).fills).forEach((fill, index) => {
    if (fill.type === 'image') add(`textfill_${id}_${index}`, fill.image)
  })
  records(record(layer.shape).fills).forEach((fill, index) => {
    if (fill.type === 'image') add(`shapefills_${id}_${index}`, fill.image)
  })
  // Compared by identity, so a paint found above gets no second key. Places of cachedDataUrl don't
  // count, since they say nothing about the src of the same object.
  const named = new Set<unknown>(places.filter(({ field }) => field === 'src').map(({ holder }) => holder))
  collectAssetPaints(layer as unknown as Layer).forEach((media, index) => {
    if (!named.has(media)) add(`media_${id}_${index}`, media)
  })
  return places
}

function collectSlideImages(slides: unknown): ImagePlace[] {
  const places: ImagePlace[] = []
  for (const slide of records(slides)) {
    for (const [variantKey, variant] of Object.entries(record(slide.variants))) {
      // Layer 7 in variant en.hd.main of slide s gets the key s_en.hd.main_7, so the same layer id
      // in two variants gives two keys.
      const prefix = `${String(slide.id)}_${variantKey}`
      const own = records(record(variant).layers).flatMap(collectLayerImageRefs)
      places.push(...own.map((place) => ({ ...place, key: `${prefix}_${place.key}` })))
      places.push({ key: `thumb_${prefix}`, holder: record(variant), field: 'thumbnail', isThumbnail: true })
    }
    places.push({ key: `thumb_${String(slide.id)}`, holder: slide, field: 'thumbnail', isThumbnail: true })
  }
  return places
}

const collectDocumentImages = (node: Records, key: string): ImagePlace[] => [
  { key, holder: record(node.attrs), field: 'src' },
  ...records(node.content).flatMap((child, index) => collectDocumentImages(child, `${key}_${index}`)),
]
/**
 * Takes the pairs of Object.entries, so stored files and open documents share one way. In file f,
 * the second child of the text's first child gets the key file_f_text_0_1.
 */
const collectFileImages = ([fileId, file]: [string, unknown]): ImagePlace[] => {
  const { slides, content, languageVariants } = record(file)
  const translations = Object.entries(record(languageVariants))
  return [
    ...collectSlideImages(slides),
    ...collectDocumentImages(record(content), 'text'),
    ...translations.flatMap(([language, own]) =>
      collectDocumentImages(record(record(own).content), `text_${language}`),
    ),
  ].map((place) => ({ ...place, key: `file_${fileId}_${place.key}` }))
}

export function collectProjectImages(project: Records): ImagePlace[] {
  const places: ImagePlace[] = [
    ...records(project.layers).flatMap(collectLayerImageRefs),
    ...collectSlideImages(project.slides),
    { key: 'background', holder: project, field: 'backgroundUrl' },
    // One that was never saved stands here alone.
    ...records(project.documents).flatMap((document) => collectFileImages([String(document.id), document])),
    ...Object.entries(record(project.storedFiles)).flatMap(collectFileImages),
  ]
  // A thumbnail needs only an address that isn't empty. Other pictures must also be embeddable:
  // one on a distant web server is left out and stays a plain address.
  return places.filter((place) => {
    const address = addressAt(place)
    return Boolean(address) && (place.isThumbnail || isEmbeddable(address!))
  })
}

/**
 * The slash after host and port is needed: without it, a host whose name merely begins with
 * localhost would match too.
 */
const localAddress = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?\//
const isEmbeddable = (address: string): boolean =>
  isInMemorySource(address) || isHostMediaUrl(address) || localAddress.test(address)

/**
 * Asks the render service for PNG and drops the quality setting. A malformed address makes URL
 * throw, so this must be called inside the try of fetchImageBlob.
 */
function toRenderAddress(address: string): string {
  const url = new URL(address)
  if (!url.pathname.includes('/api/render-layer')) return address
  url.searchParams.set('format', 'png')
  url.searchParams.delete('quality')
  return url.href
}
/** An address in a received project can name any file or local service. */
const isMedia = (blob: Blob, address: string): boolean =>
  isInMemorySource(address) ||
  /^(image|video|audio)\//.test(blob.type) ||
  (isHostMediaUrl(address) && mediaKindOfName(address) !== null)

export async function fetchImageBlob(address: string): Promise<Blob | null> {
  // Thumbnails leave collectProjectImages without this check, so a distant one is stopped here.
  if (!isEmbeddable(address)) return null
  try {
    const isLocal = localAddress.test(address)
    const answer = await fetch(isLocal ? toRenderAddress(address) : address)
    if (answer.ok) {
      const blob = await answer.blob()
      // A good status is not enough: a local service that answers with a text/html page gives
      // null.
      return isMedia(blob, address) ? blob : null
    }
    console.warn(`Failed to fetch localhost URL (${answer.status}):`, address)
  } catch (error) {
    console.warn('Failed to convert URL to blob:', error)
  }
  return null
}

/** Layers from other programs keep what they were made from; its pictures are in the package already. */
export function forgetOriginalPictures(value: unknown): void {
  if (Array.isArray(value)) value.forEach(forgetOriginalPictures)
  else if (isRecord(value)) {
    const original = value.originalManifestData
    if (isRecord(original)) {
      // Deleted first, so that replacePictures finds nothing here and leaves no marker in its
      // place.
      if (isRecord(original.layerMask)) delete original.layerMask.dataUrl
      replacePictures(original)
    }
    Object.values(value).forEach(forgetOriginalPictures)
  }
}
function replacePictures(holder: Records): void {
  for (const [key, value] of Object.entries(holder)) {
    if (typeof value === 'string' && (value.startsWith('data:image') || localAddress.test(value)))
      holder[key] = '[embedded-in-assets]'
    else if (isRecord(value)) replacePictures(value)
  }
}
