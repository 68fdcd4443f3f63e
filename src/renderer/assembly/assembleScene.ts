import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { mountHoldFrame, releaseHoldFrame } from '../engine/holdFrame.ts'
import { lacksEffects, loadEffects } from '../effects/connectEffects.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { passResolution } from '../engine/renderHash.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import type { BuildContext, BuiltLayer, RenderOptions } from '../engine/types.ts'
import { contentDigest } from '../layerDigests.ts'
import { hasGroupStack } from '../layers/groupStack.ts'
import { renderBackgroundImage, paintBackdrop } from './background.ts'
import { createBuildContext, fitSlide } from './buildContext.ts'
import {
  buildInto,
  canStretch,
  installLayer,
  isLoading,
  isStandIn,
  applyCommonPropertiesBuilt,
  releaseLayer,
} from './builtLayers.ts'
import { setChildren } from './children.ts'
import { composeTree, decorateGroups } from './composeTree.ts'
import { selectDrawnLayers } from './drawnLayers.ts'
import { createFrameBreaks } from './frameBreaks.ts'
import { applyMotionTransform } from './sceneMotion.ts'
import { isCurrent, takeStaged } from './staging.ts'
import { computeStructuralHash } from './structuralHash.ts'

export interface AssemblyCounts {
  offered: number
  adopted: number
  rejected: number
}
type BuiltLayers = Map<string, BuiltLayer>

/** A slide that is built and waits to be shown. */
export interface PreparedScene {
  app: RenderEngine['app']
  ctx: BuildContext
  drawn: readonly Layer[]
  fresh: BuiltLayers
  background: NextBackground
  fit: number
  counts: AssemblyCounts
}

/** Builds only what changed, out of sight: what is on stage stays whole, however long a picture takes to load. */
export async function prepareScene(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
): Promise<PreparedScene> {
  const { app } = engine
  const { slideSize, fit } = fitSlide(sceneViewport(engine, scene), options.sourceCanvasSize)
  const scale = passResolution(engine, options.renderScale) * fit
  const ctx = createBuildContext(engine, scene, layers, options, { purpose: 'live', slideSize, scale })
  const drawn = selectDrawnLayers(ctx)
  if (lacksEffects(drawn)) await loadEffects()
  const [[fresh, counts], background] = await Promise.all([
    buildChanged(ctx, drawn, options.yieldBetweenLayers ?? false),
    nextBackground(ctx, options.backgroundUrl ?? null),
  ])
  return { app, ctx, drawn, fresh, background, fit, counts }
}

export function discardPrepared({ ctx: { engine }, fresh, background }: PreparedScene): void {
  for (const { node } of fresh.values()) engine.garbage.discard(node)
  engine.garbage.discard(background.sprite)
  // Else nobody would end them: the renderer went while they were built.
  if (!engine.app) engine.garbage.destroyNow()
}

/** Puts the prepared slide on stage in one step. */
export async function showScene(prepared: PreparedScene, options: RenderOptions): Promise<void> {
  const { ctx, drawn, fresh, background, fit } = prepared
  const { engine, scene } = ctx
  // Composing groups takes time with the new slide half on stage; the last whole frame covers that.
  const groups = drawn.filter((layer) => layer.type === 'group' && hasGroupStack(layer))
  if (groups.length) mountHoldFrame(engine, scene)
  scene.isHalfBuilt = true
  try {
    placeScene(scene, ctx.slideSize, fit, options.camera)
    paintBackdrop(engine.app!.renderer, scene, options, sceneViewport(engine, scene))
    swapIn(ctx, drawn, fresh)
    swapBackground(engine, scene, background)
    arrange(ctx, drawn)
    await decorateGroups(ctx, groups, scene.displayCache)
  } finally {
    scene.isHalfBuilt = false
    releaseHoldFrame(scene)
  }
}

async function buildChanged(
  ctx: BuildContext,
  drawn: readonly Layer[],
  givesWay: boolean,
): Promise<[BuiltLayers, AssemblyCounts]> {
  const { scene } = ctx
  const fresh: BuiltLayers = new Map()
  const counts = { offered: scene.staging.staged?.display.size ?? 0, adopted: 0, rejected: 0 }
  const breaks = createFrameBreaks()
  const builds: Promise<void>[] = []
  for (const layer of drawn) {
    if (layer.type === 'adjustment') continue
    if (givesWay) await breaks.whenDue()
    const hash = computeStructuralHash(ctx, layer)
    const current = scene.displayCache.get(layer.id)
    const isKept = current && (isCurrent(current, hash) || canStretch(ctx, layer, current) || isLoading(current, layer))
    if (isKept && !current.node.destroyed) continue
    const isOffered = scene.staging.staged?.display.has(layer.id)
    const staged = takeStaged(scene, layer.id, hash)
    if (isOffered) counts[staged ? 'adopted' : 'rejected']++
    if (staged) fresh.set(layer.id, staged)
    else builds.push(buildInto(fresh, ctx, layer, hash))
  }
  await Promise.all(builds)
  return [fresh, counts]
}

/** What is no longer drawn leaves, what was built anew takes its place, and everything lies where its layer says. */
function swapIn(ctx: BuildContext, drawn: readonly Layer[], fresh: BuiltLayers): void {
  const { engine, scene } = ctx
  const shown = new Set(drawn.map((layer) => layer.id))
  for (const id of scene.displayCache.keys()) if (!shown.has(id)) engine.garbage.discard(releaseLayer(scene, id)?.node)
  for (const layer of drawn) {
    const built = fresh.get(layer.id)
    if (built) installLayer(engine, scene, layer.id, built)
    else dropOutdated(ctx, layer)
    const current = scene.displayCache.get(layer.id)
    if (current) applyCommonPropertiesBuilt(ctx, layer, current)
  }
}

/** A layer that was changed and can't be drawn any more must not go on showing what it was. */
function dropOutdated(ctx: BuildContext, layer: Layer): void {
  const { engine, scene } = ctx
  const before = scene.displayCache.get(layer.id)
  if (!before || before.hash.startsWith(contentDigest(layer)) || canStretch(ctx, layer, before)) return
  if (isStandIn(before, layer)) return
  engine.garbage.discard(releaseLayer(scene, layer.id)?.node)
}

function arrange(ctx: BuildContext, drawn: readonly Layer[]): void {
  const { engine, scene } = ctx
  const top = composeTree(ctx, drawn, scene.displayCache, scene.adjustments)
  const gone = setChildren(scene.mainContainer!, scene.backgroundSprite ? [scene.backgroundSprite, ...top] : top)
  gone.forEach((node) => engine.garbage.discard(node))
}

function placeScene(
  scene: SubScene,
  slideSize: SubScene['currentSlideSize'],
  fit: number,
  camera: RenderOptions['camera'],
): void {
  const main = scene.mainContainer!
  scene.currentSlideSize = slideSize
  if (camera) {
    const { x, y, zoom } = camera
    main.scale.set(fit * zoom)
    main.position.set(-x * zoom * fit, -y * zoom * fit)
    return
  }
  main.scale.set(fit)
  main.position.set(0, 0)
  scene.lastFitScaleFactor = fit
  applyMotionTransform(scene)
}

interface NextBackground {
  key: string
  /** Undefined: the one on stage stays. */
  sprite: Container | null | undefined
}
async function nextBackground({ scene, slideSize }: BuildContext, url: string | null): Promise<NextBackground> {
  const key = url ? `${url}@${slideSize.width}x${slideSize.height}` : ''
  // One that could not be loaded is not waited for again on every slide that names it.
  if (key === scene.backgroundKey && !scene.backgroundSprite?.destroyed) return { key, sprite: undefined }
  return { key, sprite: url ? await renderBackgroundImage(url, slideSize) : null }
}
function swapBackground(engine: RenderEngine, scene: SubScene, { key, sprite }: NextBackground): void {
  if (sprite === undefined) return
  engine.garbage.discard(scene.backgroundSprite)
  scene.backgroundSprite = sprite
  scene.backgroundKey = key
}
