import type { Application } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { RendererKind } from '../gpu/application.ts'
import { exportToBlob, exportToDataURL, renderDetachedToBlob } from './exports.ts'
import { destroyEngine, initEngine, resizeEngine } from './lifecycle.ts'
import { present } from './present.ts'
import { render } from './renderPass.ts'
import { createScene, destroyScene } from './scenes.ts'
import { DEFAULT_SCENE, SubScene } from './SubScene.ts'
import type { DetachedRenderOptions, InitOptions, RenderOptions, ResolverContext, SubSceneOptions } from './types.ts'

/**
 * Turns layer lists into frames on one drawing surface. It paints only when asked: `render` after a change of content,
 * `present` from the host's own frame loop. Every operation is a function of the module that owns it.
 */
export class RenderEngine {
  app: Application | null = null
  isInitialized = false
  isDestroying = false
  contextLost = false
  pendingInit: Promise<void> | null = null
  currentResolution = 1
  maxResolutionMultiplier: number | null = null
  surfaceLabel = ''
  rendererKind: RendererKind = 'webgl'
  resolverCtx: ResolverContext = {}
  /** Counts paints at the end of a pass; hosts read it as the scene's revision. */
  sceneRenderCount = 0
  presentsPainted = 0
  readonly scenes = new Map<string, SubScene>([[DEFAULT_SCENE, new SubScene(DEFAULT_SCENE)]])
  readonly deviceLostHandlers = new Set<(reason: string) => void>()

  // start, size, end
  init = (options: InitOptions): Promise<void> => initEngine(this, options)
  resize = (width: number, height: number): void => resizeEngine(this, width, height)
  destroy = (): Promise<void> => destroyEngine(this)
  getCanvas = (): HTMLCanvasElement | null => (this.isInitialized ? (this.app?.canvas ?? null) : null)
  onDeviceLost = (handler: (reason: string) => void): (() => void) => {
    this.deviceLostHandlers.add(handler)
    return () => void this.deviceLostHandlers.delete(handler)
  }

  // scenes
  createScene = (name: string, options?: SubSceneOptions): SubScene => createScene(this, name, options)
  destroyScene = (name: string): Promise<void> => destroyScene(this, name)
  scene = (name?: string): SubScene => this.scenes.get(name ?? DEFAULT_SCENE) ?? this.scenes.get(DEFAULT_SCENE)!

  // frames
  render = (layers: readonly Layer[], options?: RenderOptions): Promise<void> => render(this, layers, options)
  present = (): boolean => present(this)

  // pictures
  exportToDataURL = (type?: string, quality?: number): Promise<string> => exportToDataURL(this, type, quality)
  exportToBlob = (type?: string, quality?: number): Promise<Blob> => exportToBlob(this, type, quality)
  renderDetachedToBlob = (layers: readonly Layer[], options: DetachedRenderOptions): Promise<Blob> =>
    renderDetachedToBlob(this, layers, options)
}
