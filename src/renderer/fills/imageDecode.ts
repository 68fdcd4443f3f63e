import { ImageSource, Rectangle, Texture, type Container } from 'pixi.js'
import type { Size } from '../../layers/mask.ts'
import { notePictureSize } from '../canvas2d/pictures.ts'
import { readJpegSize, readWebpSize } from './imageHeaders.ts'
import { TexturePool } from './texturePool.ts'

/** Every GPU that the program runs on takes textures of this side. */
const TEXTURE_LIMIT = 8192
/** Far enough to pass the colour profile and preview that cameras put before the size. */
const HEADER_BYTES = 256 * 1024
/** Pictures of some thirty full screens. */
const BYTE_BUDGET = 256 * 1024 * 1024

/** The pixels of a box that the picture covers, or a share of the picture's own. */
export type DecodeBounds = Size | number

/** As large as the bounds need it, never enlarged, and no larger than the GPU takes. */
function targetSize({ width, height }: Size, bounds: DecodeBounds, canGrow = false): Size {
  const wanted = typeof bounds === 'number' ? bounds : Math.max(bounds.width / width, bounds.height / height)
  const scale = Math.min(canGrow ? wanted : Math.min(1, wanted), TEXTURE_LIMIT / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** The texture counts as large as the picture itself, however small it was decoded: placements rely on that. */
const toTexture = (resource: ImageBitmap | HTMLCanvasElement, { width, height }: Size): Texture =>
  new Texture({ source: new ImageSource({ resource }), orig: new Rectangle(0, 0, width, height) })

function drawScaled(picture: CanvasImageSource, { width, height }: Size): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const pen = canvas.getContext('2d')!
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, width, height)
  return canvas
}

function downscaleToTextureLimit(bitmap: ImageBitmap, target: Size): Texture {
  const natural = { width: bitmap.width, height: bitmap.height }
  const side = Math.max(bitmap.width, bitmap.height)
  if (side <= TEXTURE_LIMIT) return toTexture(bitmap, natural)
  const canvas = drawScaled(bitmap, target)
  bitmap.close()
  console.warn(
    `[imageDecode] ${side}px source is past the ${TEXTURE_LIMIT}px texture limit — rendering it at ${target.width}×${target.height}`,
  )
  return toTexture(canvas, natural)
}

/** For what only an image element can decode, such as SVG. */
async function decodeWithImageElement(url: string, bounds: DecodeBounds, isVector = false): Promise<Texture | null> {
  const picture = new Image()
  try {
    picture.crossOrigin = 'anonymous'
    picture.src = url
    await picture.decode()
    const natural = { width: picture.naturalWidth, height: picture.naturalHeight }
    if (!natural.width || !natural.height) return null
    return toTexture(drawScaled(picture, targetSize(natural, bounds, isVector)), natural)
  } catch {
    return null
  } finally {
    // Else it keeps its decoded pixels.
    picture.src = ''
  }
}

async function readNaturalSize(blob: Blob): Promise<Size | null> {
  const header = new Uint8Array(await blob.slice(0, HEADER_BYTES).arrayBuffer())
  return readJpegSize(header) ?? readWebpSize(header)
}

const opaque = new WeakSet<Texture>()
/** Photos have no see-through parts, so nothing above them needs to be cut to their outline. */
export const isOpaqueImage = (texture: Texture): boolean => opaque.has(texture)

async function decodeBlob(blob: Blob, url: string, bounds: DecodeBounds): Promise<Texture> {
  const known = await readNaturalSize(blob)
  const full = known ? null : await createImageBitmap(blob)
  const natural = known ?? { width: full!.width, height: full!.height }
  const target = targetSize(natural, bounds)
  if (target.width >= natural.width) return toTexture(full ?? (await createImageBitmap(blob)), natural)
  full?.close()
  const { width, height } = target
  try {
    const options = { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' } as const
    const bitmap = await createImageBitmap(blob, options)
    const saved = ((natural.width * natural.height - width * height) / 1e6).toFixed(1)
    const sizes = `${natural.width}×${natural.height} → ${width}×${height}`
    console.debug(`[imageDecode] ↓ ${sizes} (−${saved} Mpx) ${url.slice(0, 60)}`)
    return toTexture(bitmap, natural)
  } catch {
    return downscaleToTextureLimit(await createImageBitmap(blob), target)
  }
}

/** A picture as a texture, decoded no larger than the bounds ask. Null when nothing can decode it. */
export async function decodeImageUrl(
  url: string,
  bounds: DecodeBounds,
  credentials: RequestCredentials = 'same-origin',
): Promise<Texture | null> {
  let isVector = false
  try {
    const response = await fetch(url, { credentials })
    if (response.ok) {
      const blob = await response.blob()
      isVector = blob.type.startsWith('image/svg')
      if (!isVector) {
        const texture = await decodeBlob(blob, url, bounds)
        if (blob.type === 'image/jpeg') opaque.add(texture)
        return texture
      }
    } else console.warn(`[imageDecode] Fetch failed (${response.status}): ${url.slice(0, 80)}`)
  } catch {
    // The image element may still load it.
  }
  return decodeWithImageElement(url, bounds, isVector)
}

const imageCache = new TexturePool(BYTE_BUDGET)

/** In steps: else a layer that is resized would have its picture decoded at every size on the way. */
const stepped = (size: number) => 2 ** (Math.ceil(Math.log2(Math.max(1 / 64, size)) * 2) / 2)
const steppedBounds = (bounds: DecodeBounds): DecodeBounds =>
  typeof bounds === 'number'
    ? stepped(bounds)
    : { width: stepped(Math.max(64, bounds.width)), height: stepped(Math.max(64, bounds.height)) }

interface ImageOptions {
  /** Another revision of the same address is another picture. */
  revision?: number
  credentials?: RequestCredentials
}

/** A node on a picture that the whole window shares. */
export function showImage<Node extends Container>(
  url: string,
  wanted: DecodeBounds,
  draw: (texture: Texture) => Node,
  { revision = 0, credentials }: ImageOptions = {},
): Promise<Node | null> {
  const bounds = steppedBounds(wanted)
  const loadTexture = async () => {
    const texture = await decodeImageUrl(url, bounds, credentials)
    if (!texture) return null
    texture.label = `decode|${url.slice(-72)}`
    notePictureSize(url, texture.orig)
    return texture
  }
  return imageCache.use(JSON.stringify([bounds, revision, url]), loadTexture, draw)
}
