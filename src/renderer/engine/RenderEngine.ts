import type { Application, Rectangle, RenderTexture, Texture } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import '../video/connectLiveInputs.ts'
import '../video/connectVideo.ts'
import type { MaskStroke, Size } from '../../layers/mask.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import { prewarmScene } from '../assembly/prewarm.ts'
import { setSlideMotion } from '../assembly/sceneMotion.ts'
import { discardStagedScene } from '../assembly/staging.ts'
import * as retire from '../builds/retire.ts'
import * as builds from '../builds/targets.ts'
import { FrameClock } from '../clocks.ts'
import type { FillCompositor } from '../fills/FillCompositor.ts'
import type { RendererKind } from '../gpu/application.ts'
import { Garbage } from '../gpu/Garbage.ts'
import { previewMaskStroke } from '../masks/paintSurfaces.ts'
import * as carry from '../transitions/carry.ts'
import { captureFrameSnapshot } from '../transitions/frames.ts'
import * as overlay from '../transitions/overlay.ts'
import { setProbeText } from '../transitions/probe.ts'
import { renderDetachedToBlob, renderToResolution } from './detachedRender.ts'
import { exportToBlob, exportToDataURL } from './exports.ts'
import { destroyEngine, initEngine, resizeEngine, setRenderResolution } from './lifecycle.ts'
import { alphaAtPoint, colorAtPoint, layerBounds, sampleLayerHistograms, type LayerHistograms } from './pixelQueries.ts'
import { present } from './present.ts'
import { createRecoveryState } from './recovery.ts'
import { render } from './renderPass.ts'
import { createScene, destroyScene } from './scenes.ts'
import { countTextures, invalidateRenderCache, setBackgroundColor, setPreferProxyTextures } from './settings.ts'
import { DEFAULT_SCENE, SubScene } from './SubScene.ts'
import type {
  DetachedRenderOptions,
  InitOptions,
  MixWeights,
  OverlayOptions,
  OverlayPose,
  PrewarmOptions,
  RenderOptions,
  ResolverContext,
  ScenePose,
  SubSceneOptions,
  TextBuildRequest,
  UnitPose,
} from './types.ts'
import { GenerativeAnimator } from '../generative/GenerativeAnimator.ts'
import { GenerativeLivePool } from '../generative/GenerativeLivePool.ts'

type Layers = readonly Layer[]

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
  pendingDestroy: Promise<void> | null = null
  currentResolution = 1
  maxResolutionMultiplier: number | null = null
  /** Smaller renditions of pictures, where there are some: for editing, never for the room. */
  preferProxyTextures = false
  /** Videos stand on their poster frames until they are played: an editor's surface, not a programme's. */
  editorVideoHold = false
  surfaceLabel = ''
  /** "canvas" where the machine has neither of the others: it draws no effects. */
  rendererKind: RendererKind | 'canvas' = 'webgl'
  /** The processor does a graphics card's work: every pixel counts. */
  drawsInSoftware = false
  resolverCtx: ResolverContext = {}
  resolveScope: unknown = null
  fillCompositor: FillCompositor | null = null
  /** Counts paints at the end of a pass; hosts read it as the scene's revision. */
  sceneRenderCount = 0
  presentsPainted = 0
  /** Layers built from scratch, in all scenes and exports. */
  layerBuildCount = 0
  lastManualGcTime = performance.now()
  readonly scenes = new Map<string, SubScene>([[DEFAULT_SCENE, new SubScene(DEFAULT_SCENE)]])
  readonly deviceLostHandlers = new Set<(reason: string) => void>()
  readonly garbage = new Garbage()
  readonly recovery = createRecoveryState()
  readonly effectClock = new FrameClock()
  readonly generativeAnimator = new GenerativeAnimator()
  readonly generativeLive = new GenerativeLivePool(this.generativeAnimator)

  // start, size, end
  init = (options: InitOptions): Promise<void> => initEngine(this, options)
  resize = (width: number, height: number, resolution?: number): void => resizeEngine(this, width, height, resolution)
  setRenderResolution = (resolution: number): Promise<HTMLCanvasElement | null> => setRenderResolution(this, resolution)
  setMaxResolutionMultiplier = (limit: number | null): void => void (this.maxResolutionMultiplier = limit)
  setPreferProxyTextures = (prefers: boolean): void => setPreferProxyTextures(this, prefers)
  setEditorVideoHold = (holds: boolean): void => void (this.editorVideoHold = holds)
  setBackgroundColor = (color: string | number): void => setBackgroundColor(this, color)
  destroy = (): Promise<void> => destroyEngine(this)
  getCanvas = (): HTMLCanvasElement | null => (this.isInitialized ? (this.app?.canvas ?? null) : null)
  getTextureCacheSize = (): number => countTextures(this)
  /** The handler gets the reason, and should make a new engine. Answers its own removal. */
  onDeviceLost = (handler: (reason: string) => void): (() => void) => {
    this.deviceLostHandlers.add(handler)
    return () => void this.deviceLostHandlers.delete(handler)
  }

  // scenes
  createScene = (name: string, options?: SubSceneOptions): SubScene => createScene(this, name, options)
  destroyScene = (name: string): Promise<void> => destroyScene(this, name)
  /** A name that is not in use gives a scene that shows nothing: it must never draw over another one. */
  scene = (name: string = DEFAULT_SCENE): SubScene => this.scenes.get(name) ?? new SubScene(name)
  getSceneChildCount = (scene?: string): number => this.scene(scene).mainContainer?.children.length ?? 0

  // frames
  render = (layers: Layers, options?: RenderOptions): Promise<void> => render(this, layers, options)
  present = (): boolean => present(this)
  invalidateRenderCache = (scene?: string): void => invalidateRenderCache(this, scene)
  prewarmScene = (key: string, layers: Layers, options: PrewarmOptions): Promise<boolean> =>
    prewarmScene(this, key, layers, options)
  discardStagedScene = (scene?: string): void => discardStagedScene(this, scene)

  // what is drawn where
  alphaAtPoint = (layerId: string, x: number, y: number, radius?: number): number =>
    alphaAtPoint(this, layerId, x, y, radius)
  colorAtPoint = (x: number, y: number): string | null => colorAtPoint(this, x, y)
  sampleLayerHistograms = (layerId: string, maxSamples?: number): LayerHistograms =>
    sampleLayerHistograms(this, layerId, maxSamples)
  layerBounds = (layerId: string): Rectangle | null => layerBounds(this, layerId)
  previewMaskStroke = (layerId: string, stroke: MaskStroke, bounds: Size): boolean =>
    previewMaskStroke(this, layerId, stroke, bounds)

  // slide changes
  captureFrameSnapshot = (excluded?: ReadonlySet<string>, scene?: string): RenderTexture | null =>
    captureFrameSnapshot(this, excluded, scene)
  setTransitionOverlay = (texture: Texture | null, options?: OverlayOptions): void =>
    overlay.setTransitionOverlay(this, texture, options)
  setTransitionOverlayTtl = (ttlMs: number, scene?: string): boolean =>
    overlay.setTransitionOverlayTtl(this, ttlMs, scene)
  setTransitionOverlayState = (pose: OverlayPose, scene?: string): void =>
    overlay.setTransitionOverlayState(this, pose, scene)
  setTransitionMix = (mix: MixWeights | null, scene?: string): void => overlay.setTransitionMix(this, mix, scene)
  setSlideMotion = (pose: ScenePose | null, scene?: string): void => setSlideMotion(this, pose, scene)
  setProbeText = (text: string | null): void => setProbeText(this, text)
  persistingMediaLayerIds = (layers: Layers, scene?: string): ReadonlySet<string> =>
    carry.persistingMediaLayerIds(this, layers, scene)
  liveCarryLayerIds = (layers: Layers, options?: { keepLiveInputs?: boolean }, scene?: string): ReadonlySet<string> =>
    carry.liveCarryLayerIds(this, layers, options, scene)
  beginLiveCarry = (layerIds: ReadonlySet<string>, scene?: string): void => carry.beginLiveCarry(this, layerIds, scene)

  // texts that come and go piece by piece
  setTextBuildRequest = (request: TextBuildRequest | null, scene?: string): void =>
    builds.setTextBuildRequest(this, request, scene)
  clearTextBuildSettled = (scene?: string): void => builds.clearTextBuildSettled(this, scene)
  listTextBuildLayers = (scene?: string): string[] => builds.listTextBuildLayers(this, scene)
  getTextBuildTargets = (key: string, scene?: string): builds.TextBuildTargets | null =>
    builds.getTextBuildTargets(this, key, scene)
  setTextBuildTransform = (
    key: string,
    index: number,
    pose: UnitPose,
    scene?: string,
    motion?: readonly UnitPose[],
  ): boolean => builds.setTextBuildTransform(this, key, index, pose, scene, motion)
  resetTextBuildTransforms = (key: string, scene?: string): void => builds.resetTextBuildTransforms(this, key, scene)
  setTextBuildSettle = (key: string, mix: number, scene?: string): boolean =>
    builds.setTextBuildSettle(this, key, mix, scene)
  retireTextBuildLayers = (
    options: { bandBuild: ResolvedTextBuild; layers: Layers },
    scene?: string,
  ): retire.RetiredText | null => retire.retireTextBuildLayers(this, options, scene)
  setRetiredTextAlpha = (generation: number, alpha: number, scene?: string): void =>
    retire.setRetiredTextAlpha(this, generation, alpha, scene)
  endRetiredText = (generation: number, scene?: string): void => retire.endRetiredText(this, generation, scene)
  clearRetiredText = (scene?: string): void => retire.clearRetiredText(this, scene)

  // pictures
  exportToDataURL = (type?: string, quality?: number): Promise<string> => exportToDataURL(this, type, quality)
  exportToBlob = (type?: string, quality?: number): Promise<Blob> => exportToBlob(this, type, quality)
  renderDetachedToBlob = (layers: Layers, options: DetachedRenderOptions): Promise<Blob> =>
    renderDetachedToBlob(this, layers, options)
  renderToResolution = (
    layers: Layers,
    width: number,
    height: number,
    options?: RenderOptions & { scale?: number },
  ): Promise<HTMLCanvasElement> => renderToResolution(this, layers, width, height, options)
}
