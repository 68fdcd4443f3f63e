import { Container, type Graphics } from 'pixi.js'
import type { Size } from '../../layers/mask.ts'
import type { ScenePose, SubSceneOptions } from './types.ts'

export const DEFAULT_SCENE = 'default'

/** A named layer of an engine's stage that is rebuilt on its own. What one module alone keeps of a scene, it keeps. */
export class SubScene {
  readonly name: string
  readonly order: number
  readonly localBackdrop: boolean
  /** Sets the renderer's clear colour. */
  readonly backdrop: boolean
  readonly offset: { x: number; y: number }
  readonly viewport: Size | null

  /** root > bandGroup > mainContainer; the built layers live in the last. */
  root: Container | null = null
  bandGroup: Container | null = null
  mainContainer: Container | null = null
  backdropRect: Graphics | null = null

  isRendering = false
  lastRenderHash = ''
  motionState: ScenePose | null = null
  currentSlideSize: Size = { width: 0, height: 0 }
  buildStep: number | null = null
  /** Built nodes by layer id, with what they were built from. */
  displayCache = new Map<string, Container>()
  structuralHashCache = new Map<string, string>()

  constructor(name: string, options: SubSceneOptions = {}) {
    this.name = name
    this.order = options.order ?? 0
    this.localBackdrop = options.localBackdrop ?? false
    this.backdrop = !this.localBackdrop && (options.backdrop ?? name === DEFAULT_SCENE)
    this.offset = options.offset ?? { x: 0, y: 0 }
    this.viewport = options.viewport ?? null
  }

  createTree(): Container {
    const suffix = this.name === DEFAULT_SCENE ? '' : `:${this.name}`
    this.mainContainer = new Container({ label: `main-container${suffix}`, eventMode: 'none' })
    this.bandGroup = new Container({ label: `band-group:${this.name}`, eventMode: 'none' })
    this.root = new Container({ label: `subscene:${this.name}`, position: this.offset })
    this.bandGroup.addChild(this.mainContainer)
    this.root.addChild(this.bandGroup)
    return this.root
  }
}
