import { Application, Container, Sprite, Ticker } from 'pixi.js'
import type { Fill } from '../../fills/fill.ts'
import { ChromaKeyFilter } from '../effects/chromaKey.ts'
import { buildEffectRowFilters } from '../effects/effectFilters.ts'
import { destroyApplication, startApplication } from '../gpu/application.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { lacksGraphicsCard } from '../gpu/driver.ts'
import { buildFillStack } from './fillStack.ts'
import { videoTexture } from './videoFrames.ts'

interface Treatment {
  effects?: readonly Fill[] | undefined
  chromaKey?: Record<string, unknown> | undefined
}

/** That of a slide, so that a blur is as wide as there; far fewer pixels are drawn. */
const size = { width: 1920, height: 1080 }
const resolution = 1 / 3
const effectOptions = {
  area: { x: 0, y: 0, ...size },
  resolveColor: (reference: unknown, fallback: string) => (reference as { literal?: string })?.literal ?? fallback,
}

/** Draws one input with its key and its effects. After a failure it never draws again. */
export class LiveInputPreviewScene {
  private app: Application | null = null
  private releaseTexture: (() => void) | null = null
  private key: ChromaKeyFilter | null = null
  private state: 'working' | 'failed' | 'destroyed' = 'working'
  private readonly ticker = new Ticker()
  private readonly ready: Promise<void>

  /** Puts its canvas into `holder`. */
  constructor(
    holder: HTMLElement,
    private readonly onFailure: (error: unknown) => void,
  ) {
    this.ready = this.setUp(holder).catch((error: unknown) => this.fail(error))
  }

  private async setUp(holder: HTMLElement): Promise<void> {
    const app = new Application()
    await startApplication(app, { ...size, resolution, antialias: false }, 'webgl')
    this.app = app
    if (this.state !== 'working') return
    holder.append(app.canvas)
    this.ticker.maxFPS = lacksGraphicsCard() ? 10 : 30
    this.ticker.add(() => this.attempt(() => app.render())).start()
  }

  private attempt(work: (app: Application) => void): boolean {
    if (!this.app || this.state !== 'working') return false
    try {
      work(this.app)
      return true
    } catch (error) {
      this.fail(error)
      return false
    }
  }

  private fail(error: unknown): void {
    if (this.state !== 'working') return
    console.warn('[LiveInputPreviewScene] processed preview failed — degrading to the raw feed', error)
    this.state = 'failed'
    // Not from within the tick that failed.
    queueMicrotask(() => this.tearDown())
    this.onFailure(error)
  }

  private unmount({ stage }: Application): void {
    stage.removeChildren().forEach(destroyNode)
    this.releaseTexture?.()
    this.releaseTexture = null
  }

  private tearDown(): void {
    const { app } = this
    this.app = null
    this.ticker.stop()
    try {
      if (!app) return
      this.unmount(app)
      this.key?.destroy()
      destroyApplication(app)
    } catch {
      // Its context may be gone already.
    }
  }

  async render(element: HTMLVideoElement, { effects = [], chromaKey }: Treatment): Promise<boolean> {
    await this.ready
    const { videoWidth, videoHeight } = element
    if (!videoWidth || !videoHeight) return false
    return this.attempt((app) => {
      // Taken before the old one is given back, so that the frames' source lives on.
      const { texture, release } = videoTexture(element)
      this.unmount(app)
      this.releaseTexture = release
      const scale = Math.max(size.width / videoWidth, size.height / videoHeight)
      const sprite = new Sprite({ texture, anchor: 0.5, x: size.width / 2, y: size.height / 2 })
      sprite.setSize(videoWidth * scale, videoHeight * scale)
      if (chromaKey) {
        this.key ??= new ChromaKeyFilter()
        this.key.update(chromaKey)
        sprite.filters = [this.key]
      }
      const rows = effects
        .filter(({ visible }) => visible !== false)
        .map((effect) => ({ label: `input-${effect.type}`, filters: buildEffectRowFilters(effect, effectOptions) }))
      const picture = { display: new Container({ children: [sprite] }) }
      app.stage.addChild(buildFillStack([picture, ...rows]))
    })
  }

  destroy(): void {
    this.state = 'destroyed'
    void this.ready.then(() => this.tearDown())
  }
}
