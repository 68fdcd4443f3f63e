import { Texture, TextureSource } from 'pixi.js'
import { videoFillClock } from '../clocks.ts'
import { hasPicture } from '../video/loadVideo.ts'

/** A page spends on the frames of one clip. */
const mostOfTheTime = 1 / 2

/**
 * The picture of a playing element. Unlike the renderer's own video texture it leaves the element alone when it ends:
 * players share their elements between slides.
 */
class FrameSource extends TextureSource<HTMLVideoElement> {
  override uploadMethodId = 'video'
  users = 0
  private callback = 0
  private timer: ReturnType<typeof setTimeout> | undefined
  private restsUntil = 0

  constructor(resource: HTMLVideoElement) {
    super({ resource, alphaMode: 'premultiply-alpha-on-upload', autoGarbageCollect: false })
    resource.addEventListener('seeked', this.show)
    this.watch()
  }
  get isValid(): boolean {
    return hasPicture(this.resource)
  }
  /** Without a picture, as while it seeks, the texture would turn black: it keeps the last one. */
  override update(): void {
    if (this.isValid) super.update()
  }
  /** Its frame may have been told of while the element still had no picture; one that stands tells of no other. */
  private show = (): void => {
    this.update()
    videoFillClock.advance()
  }
  private watch(): void {
    this.callback = this.resource.requestVideoFrameCallback(() => {
      const restsMs = this.restsUntil - performance.now()
      if (restsMs > 0) this.timer = setTimeout(this.take, restsMs)
      else this.take()
    })
  }
  /** Each waits for the graphics process, on a busy machine for long: clicks need their time between two of them. */
  private take = (): void => {
    const startedAt = performance.now()
    this.show()
    this.restsUntil = startedAt + (performance.now() - startedAt) / mostOfTheTime
    this.watch()
  }
  override destroy(): void {
    this.resource.removeEventListener('seeked', this.show)
    this.resource.cancelVideoFrameCallback(this.callback)
    clearTimeout(this.timer)
    super.destroy()
  }
}

const videoTextureCache = new WeakMap<HTMLVideoElement, FrameSource>()

/** A texture on the element's current frame, which follows it. Ends with its last user. */
export function videoTexture(element: HTMLVideoElement): { texture: Texture; release: () => void } {
  let source = videoTextureCache.get(element)
  if (!source || source.destroyed) videoTextureCache.set(element, (source = new FrameSource(element)))
  source.users++
  // A paused element reports no new frame.
  source.update()
  const texture = new Texture({ source, dynamic: true })
  const release = () => {
    texture.destroy(false)
    if (--source.users === 0) source.destroy()
  }
  return { texture, release }
}

const videoTaintVerdicts = new WeakMap<HTMLVideoElement, { src: string; tainted: boolean }>()

/** Whether the browser keeps the element's pixels from us; one such texture would end every paint with an error. */
export function isTaintedVideoElement(element: HTMLVideoElement, report: (src: string) => void): boolean {
  // A camera's or a guest's stream is the program's own. To ask costs seconds on a busy machine.
  if (element.srcObject) return false
  const src = element.currentSrc || element.src
  const known = videoTaintVerdicts.get(element)
  if (known?.src === src) return known.tainted
  let tainted = false
  try {
    const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
    pen.drawImage(element, 0, 0, 1, 1)
    pen.getImageData(0, 0, 1, 1)
  } catch {
    tainted = true
    console.warn(
      `[FillCompositor] video element is CORS-tainted — skipping its fill so the rest of the output keeps rendering (src: ${src.slice(0, 120)}). Serve it with Access-Control-Allow-Origin and load with crossOrigin="anonymous".`,
    )
    report(src.slice(-80))
  }
  videoTaintVerdicts.set(element, { src, tainted })
  return tainted
}
