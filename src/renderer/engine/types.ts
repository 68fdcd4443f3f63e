import type { Container } from 'pixi.js'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolvedTextBuild, TextBuildRequest, UnitPose } from '../../motion/resolved.ts'
import type { EffectCache } from '../styles/effectCache.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { SubScene } from './SubScene.ts'

export type { ResolverContext, TextBuildRequest, UnitPose }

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
  buildStep?: number
}

/**
 * Everything that a builder may read. The live pass, a prewarm and an export each make their own, so none of them
 * swaps fields of the engine under another's feet.
 */
export interface BuildContext {
  engine: RenderEngine
  scene: SubScene
  /** Only a "live" build may lease live inputs, start videos or register with clocks. */
  purpose: 'live' | 'prewarm' | 'detached'
  /** The whole list of this pass, with its parents and children. */
  layers: readonly Layer[]
  tree: LayerTree
  /** Sizes that frames take after laying out their content. */
  effectiveSizes: ReadonlyMap<string, { w: number; h: number }>
  editingLayerIds: ReadonlySet<string>
  resizingLayerIds: ReadonlySet<string>
  buildStep: number | null
  resolver: ResolverContext
  resolveScope: unknown
  sourceProjectPath: string | null
  slideSize: Size
  /** Device pixels per canvas unit, for what is painted into textures. */
  scale: number
  /** The moment that an export shows; moving content stands still there. */
  detachedMotionTimeMs?: number
  fullResolution: boolean
  suppressMaskPaintSurface: boolean
  /** The slide's build; undefined where nobody plays builds, such as on an editor's canvas. */
  textBuildRequest: TextBuildRequest | null | undefined
  /** Baked textures that several builds share. */
  effects: EffectCache
  /** What the layer being built leaves behind beside its node. */
  claims: BuildClaims
  /** Children of frames are built through this; null leaves the layer out. */
  renderLayer(layer: Layer): Promise<Container | null>
}
/** Lives and ends with the built layer; a frame's claims hold those of its children too. */
export interface BuildClaims {
  textBuildTargets: Map<string, TextBuildTargetSet>
  effectKeys: Set<string>
  /** Something that it shows arrived after it was built: the next pass builds it anew. */
  isOutdated?: boolean
  /** A medium that the build did not wait for: answers whether it came after all. */
  late?: Promise<boolean>
  /** The same for the picture of one of its fills: the node was built without it. */
  latePaint?: Promise<boolean>
}
/** A layer as it was built: kept while its hash stays, handed from a prewarm to the stage, or carried off it whole. */
export interface BuiltLayer {
  node: Container
  hash: string
  builtLayerSize: Size
  claims: BuildClaims
  /** The changed content that can't be drawn yet, and what has become of its picture. */
  standsInFor?: { content: string; state: 'loading' | 'loaded' | 'failed' }
  /** For a group with a look of its own: the content that it was last composed for. */
  decoratedFor?: string
}
/**
 * What a layer renderer answers. The node owns its textures and filters (`own` in `gpu/ownership.ts`): whoever
 * destroys the node ends them, and nobody else does. Shared textures come from a cache and are never owned.
 */
export interface BuildResult {
  node: Container
  /** The node that carries the paint: blend mode and masks go there. */
  contentElement: Container
}
/** Draws one layer type. Position, opacity, masks and blend mode come afterwards, for all types alike. */
export interface LayerRenderer {
  type: Layer['type']
  build(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> | BuildResult | null
}

export interface TextBuildUnit {
  /** The nodes of one piece, moved together, and where each of them rests. */
  nodes: Container[]
  rest: NodePose[]
}
export interface NodePose {
  x: number
  y: number
  scaleX: number
  scaleY: number
  rotation: number
  skewX: number
  alpha: number
}
/** The pieces of one text layer that a build moves. */
export interface TextBuildTargetSet {
  layerId: string
  layerName: string
  units: TextBuildUnit[]
  /** Rises with every registration, so that the driver notices a rebuilt layer. */
  epoch: number
  emPx: number
  settleKey: string
  /** The strongest blur that its build asks for. */
  blurDemand?: number
  build?: ResolvedTextBuild
  claimed?: boolean
  /** The text as it is drawn at rest, beside its pieces. */
  swap?: SettleSwap
  /** Paragraphs that come click by click: how many are shown, and to which each piece belongs. */
  reveal?: { revealed: number; groups?: number[] }
  /** The last pose of each piece, for a set that takes over while the build runs. */
  poses?: UnitPose[]
}
export interface SettleSwap {
  host: Container
  split: Container
  settled: Container
  /** 0 shows the pieces, 1 the text at rest. */
  mix: number
}

export interface ScenePose {
  alpha: number
  scale: number
  dx: number
  dy: number
}
export interface OverlayPose extends ScenePose {
  dim?: number
}
export interface OverlayOptions {
  scene?: string
  ttlMs?: number
  /** Under the incoming slide, with a dim layer of its own. */
  below?: boolean
}
export interface MixWeights {
  incoming: number
  outgoing: number
  /** How far black covers both. */
  black?: number
}
