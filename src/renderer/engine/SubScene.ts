import { Container, type Graphics, type RenderTexture, type Sprite } from 'pixi.js'
import type { Size } from '../../layers/mask.ts'
import { createAdjustmentCache, type AdjustmentCache } from '../assembly/adjustments.ts'
import { createStagingState, type StagingState } from '../assembly/staging.ts'
import { createTextBuildState, type TextBuildState } from '../builds/state.ts'
import type { EffectCache } from '../styles/effectCache.ts'
import { createTransitionState, type TransitionState } from '../transitions/state.ts'
import { createMediaState, type MediaState } from './mediaContinuity.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { createRenderQueue, type RenderQueue } from './renderQueue.ts'
import type { BuiltLayer, ScenePose, SubSceneOptions } from './types.ts'

export const DEFAULT_SCENE = 'default'

/** A named layer of an engine's stage that is rebuilt on its own. What one module alone keeps of a scene, it keeps. */
export class SubScene {
  readonly name: string
  readonly order: number
  readonly localBackdrop: boolean
  /** Sets the renderer's clear colour. */
  readonly backdrop: boolean
  readonly offset: { x: number; y: number }
  viewport: Size | null
  /** Under which the scene keeps its videos loaded. */
  readonly videoPinOwner: symbol

  /** root > bandGroup > mainContainer; the built layers live in the last. */
  root: Container | null = null
  bandGroup: Container | null = null
  mainContainer: Container | null = null
  backdropRect: Graphics | null = null
  backgroundSprite: Container | null = null
  backgroundKey = ''
  /** The last whole frame, shown while a rebuild is half done. */
  holdSprite: Sprite | null = null
  holdTexture: RenderTexture | null = null

  isRendering = false
  /** The new slide is partly on stage: only a hold frame may be painted. */
  isHalfBuilt = false
  lastRenderHash = ''
  readonly queue: RenderQueue = createRenderQueue()
  /** Layers on stage by id, with what they were built from. */
  readonly displayCache = new Map<string, BuiltLayer>()
  readonly adjustments: AdjustmentCache = createAdjustmentCache()
  readonly effects: EffectCache = new Map()

  /** Written by whoever drives a transition; `motionWriteSeq` tells a later writer's pose from one saved earlier. */
  motionState: ScenePose | null = null
  motionWriteSeq = 0
  lastFitScaleFactor = 1
  currentSlideSize: Size = { width: 0, height: 0 }
  buildStep: number | null = null

  readonly media: MediaState = createMediaState()
  readonly staging: StagingState = createStagingState()
  readonly transition: TransitionState = createTransitionState()
  readonly textBuilds: TextBuildState = createTextBuildState()

  constructor(name: string, options: SubSceneOptions = {}) {
    this.name = name
    this.order = options.order ?? 0
    this.localBackdrop = options.localBackdrop ?? false
    this.backdrop = !this.localBackdrop && (options.backdrop ?? name === DEFAULT_SCENE)
    this.offset = options.offset ?? { x: 0, y: 0 }
    this.viewport = options.viewport ?? null
    this.videoPinOwner = Symbol(`RenderEngine:${name}`)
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

export const sceneViewport = (engine: RenderEngine, scene: SubScene): Size =>
  scene.viewport ?? engine.app!.renderer.screen
