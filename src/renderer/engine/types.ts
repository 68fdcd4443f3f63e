import type { Container, Filter } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { MaskStroke, Size } from '../../layers/mask.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { SubScene } from './SubScene.ts'

export interface InitOptions {
  width: number
  height: number
  backgroundColor?: number | string
  antialias?: boolean
  /** Device pixels per canvas unit. */
  resolution?: number
  rendererPreference?: 'webgl' | 'webgpu'
  /** Names the surface in log lines and events. */
  surface?: string
}
export interface SubSceneOptions {
  order?: number
  localBackdrop?: boolean
  backdrop?: boolean
  offset?: { x: number; y: number }
  viewport?: Size | null
}

/** What a host passes with a layer list. */
export interface RenderOptions {
  scene?: string
  buildStep?: number | null
  sourceProjectPath?: string | null
  sourceCanvasSize?: Size
  renderScale?: number
  editingLayerIds?: ReadonlySet<string>
  resizingLayerIds?: ReadonlySet<string>
  camera?: { x: number; y: number; zoom: number }
  backgroundColor?: string | null
  backgroundEnabled?: boolean
  backgroundUrl?: string | null
  embeddedMaskStroke?: boolean
  yieldBetweenLayers?: boolean
  onBeforeFirstPaint?: () => void
}
export interface PrewarmOptions extends Omit<RenderOptions, 'sourceCanvasSize'> {
  sourceCanvasSize: Size
  sliceBudgetMs?: number
  waitForSlot?: () => Promise<void>
}
export interface DetachedRenderOptions {
  width: number
  height: number
  sourceCanvasSize: Size
  mimeType?: string
  quality?: number
  backgroundColor?: string | null
  backgroundEnabled?: boolean
  backgroundUrl?: string | null
  sourceProjectPath?: string | null
  fullResolution?: boolean
  resolverCtx?: ResolverContext
  resolveScope?: unknown
  motionTimeMs?: number
  textBuild?: ResolvedTextBuild
}

/** Values behind swatch references, themes and languages while a layer list is drawn. */
export interface ResolverContext {
  activeLanguage?: string
  primaryLanguage?: string
  activeBrandId?: string | null
  activeMode?: string
  activeThemeId?: string | null
  themeSwatches?: Record<string, Record<string, { value: unknown }>>
  projectSwatches?: Record<string, { value: unknown }>
  brandSwatches?: Record<string, Record<string, { value: unknown }>>
}

/**
 * Everything that a builder may read. The live pass, a prewarm and an export each make their own, so none of them
 * swaps fields of the engine under another's feet.
 */
export interface BuildContext {
  engine: RenderEngine
  scene: SubScene
  purpose: 'live' | 'prewarm' | 'detached'
  /** The whole list of this pass. */
  layers: readonly Layer[]
  layersById: ReadonlyMap<string, Layer>
  /** Sizes that frames take after laying out their content. */
  effectiveSizes: ReadonlyMap<string, { w: number; h: number }>
  editingLayerIds: ReadonlySet<string>
  resizingLayerIds: ReadonlySet<string>
  buildStep: number | null
  resolver: ResolverContext
  resolveScope: unknown
  sourceProjectPath: string | null
  /** Device pixels per canvas unit, for what is painted into textures. */
  scale: number
  motionTimeMs?: number
  fullResolution: boolean
  suppressMaskPaintSurface: boolean
  /** Children of groups and frames are built through this; null leaves the layer out. */
  buildLayer(layer: Layer): Promise<Container | null>
}
export interface BuildResult {
  node: Container
  /** The node that carries the paint: blend mode and masks go there. */
  contentElement: Container
  /** The texture mask is already in the pixels. */
  preCompositedTextureMask?: boolean
  filters?: Filter[]
}
/** Draws one layer type. Position, opacity, masks and blend mode come afterwards, for all types alike. */
export interface LayerRenderer {
  type: Layer['type']
  build(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> | BuildResult | null
}

export interface ScenePose {
  alpha: number
  scale: number
  dx: number
  dy: number
}
export interface UnitPose {
  alpha?: number
  dx?: number
  dy?: number
  scale?: number
  rotation?: number
  skew?: number
  blurPx?: number
  reveal?: number
}
export type { MaskStroke }
