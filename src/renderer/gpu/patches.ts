import { CanvasPool, GlTextureSystem, GpuTextureSystem, TexturePool, Ticker, type Texture } from 'pixi.js'
import { letGoOfEndedTextures } from './bindGroups.ts'
import { batchSingleTexturesInSoftware } from './software.ts'

type Pixels = { pixels: Uint8ClampedArray; width: number; height: number }
interface TextureSystem {
  getPixels(texture: Texture): Pixels
  generateCanvas(texture: Texture): HTMLCanvasElement
}
interface Pool {
  _poolKey: Record<number, unknown>
  _poolStyle: Record<number, unknown>
  _buckets: Map<unknown, Texture[]>
  emit(event: 'evict'): void
  _getTexture(...request: unknown[]): Texture
  returnTexture(texture: Texture, resetStyle?: boolean): void
}

const TRIM_INTERVAL_MS = 15_000
const IDLE_LIMIT_MS = 30_000

/** What is read back is premultiplied, and image data is not: half-transparent edges would come out dark. */
export function unpremultiply(pixels: Uint8ClampedArray): void {
  for (let index = 0; index < pixels.length; index += 4) {
    const alpha = pixels[index + 3]!
    if (alpha === 0 || alpha === 255) continue
    for (let channel = index; channel < index + 3; channel++) pixels[channel] = (pixels[channel]! * 255) / alpha
  }
}

function patchWebGlCanvas(system: TextureSystem): void {
  system.generateCanvas = function (texture) {
    const { pixels, width, height } = this.getPixels(texture)
    unpremultiply(pixels)
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')?.putImageData(new ImageData(pixels as Uint8ClampedArray<ArrayBuffer>, width, height), 0, 0)
    return canvas
  }
}

/** Each read-back makes a canvas that holds GPU memory until it is given up. */
function patchWebGpuPixels(system: TextureSystem): void {
  system.getPixels = function (texture) {
    const generated = this.generateCanvas(texture)
    const { width, height } = generated
    const pooled = CanvasPool.getOptimalCanvasAndContext(width, height)
    try {
      const pen = pooled.context as CanvasRenderingContext2D
      pen.clearRect(0, 0, width, height)
      pen.drawImage(generated, 0, 0)
      const { data } = pen.getImageData(0, 0, width, height)
      return { pixels: new Uint8ClampedArray(data.buffer), width, height }
    } finally {
      CanvasPool.returnCanvasAndContext(pooled)
      releaseCanvas(generated)
    }
  }
}

/** Gives up a canvas's memory at once instead of at the next collection. */
export function releaseCanvas(canvas: { width: number; height: number }): void {
  canvas.width = 0
  canvas.height = 0
}

const returnedAt = new WeakMap<Texture, number>()

/** Ends pooled textures that nobody has asked for in a while, and answers the bytes freed. */
export function trimIdlePooledTextures(pool: Pool, now: number, idleLimitMs: number): number {
  let freed = 0
  // The last filter that was drawn still holds its pictures.
  pool.emit('evict')
  for (const bucket of pool._buckets.values())
    for (let index = bucket.length - 1; index >= 0; index--) {
      const texture = bucket[index]!
      const since = returnedAt.get(texture)
      if (since === undefined || now - since < idleLimitMs) continue
      bucket.splice(index, 1)
      freed += texture.source.pixelWidth * texture.source.pixelHeight * 4
      forget(pool, texture)
      texture.destroy(true)
    }
  return freed
}

function forget(pool: Pool, texture: Texture): void {
  delete pool._poolKey[texture.uid]
  delete pool._poolStyle[texture.uid]
  returnedAt.delete(texture)
}

/** A dead texture that is handed out again would break the frame that draws into it. */
function installTexturePoolGuards(pool: Pool): void {
  const returnTexture = pool.returnTexture.bind(pool)
  pool.returnTexture = (texture, resetStyle) => {
    if (!texture) return
    if (!texture.source || texture.source.destroyed) return forget(pool, texture)
    returnTexture(texture, resetStyle)
  }
}

function installTexturePoolIdleTrim(pool: Pool): void {
  const takeTexture = pool._getTexture.bind(pool)
  const returnTexture = pool.returnTexture.bind(pool)
  let trimmedAt = performance.now()
  pool._getTexture = (...request) => {
    const texture = takeTexture(...request)
    returnedAt.delete(texture)
    return texture
  }
  pool.returnTexture = (texture, resetStyle) => {
    returnTexture(texture, resetStyle)
    const now = performance.now()
    returnedAt.set(texture, now)
    if (now - trimmedAt < TRIM_INTERVAL_MS) return
    trimmedAt = now
    trimIdlePooledTextures(pool, now, IDLE_LIMIT_MS)
  }
}

/** It would ask for every frame for as long as the page lives, with nothing to do in any of them. */
function stopIdleTicker({ system }: typeof Ticker): void {
  system.autoStart = false
  system.stop()
}

let isPatched = false

/** Mends what the renderer gets wrong for pages that run for hours. Once per page. */
export function patchRenderer(): void {
  if (isPatched) return
  isPatched = true
  patchWebGlCanvas(GlTextureSystem.prototype as unknown as TextureSystem)
  patchWebGpuPixels(GpuTextureSystem.prototype as unknown as TextureSystem)
  installTexturePoolIdleTrim(TexturePool as unknown as Pool)
  installTexturePoolGuards(TexturePool as unknown as Pool)
  stopIdleTicker(Ticker)
  batchSingleTexturesInSoftware()
  letGoOfEndedTextures()
}
