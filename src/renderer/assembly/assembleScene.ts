import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { mountHoldFrame, releaseHoldFrame } from '../engine/holdFrame.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { computeLayerHash } from '../engine/renderHash.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import type { BuildContext, BuiltLayer, RenderOptions } from '../engine/types.ts'
import { decorateGroupStack, hasGroupStack } from '../layers/groupStack.ts'
import { evictAdjustments, wrapInAdjustment } from './adjustments.ts'
import { loadBackground, paintBackdrop } from './background.ts'
import { createBuildContext, fitSlide } from './buildContext.ts'
import { buildInto, canStretch, installLayer, placeBuilt, releaseLayer } from './builtLayers.ts'
import { setChildren } from './children.ts'
import { selectDrawnLayers } from './drawnLayers.ts'
import { createFrameBreaks } from './frameBreaks.ts'
import { applyMotionTransform } from './sceneMotion.ts'
import { takeStaged } from './staging.ts'
import { computeStructuralHash } from './structuralHash.ts'

export interface AssemblyCounts {
  offered: number
  adopted: number
  rejected: number
}
type BuiltLayers = Map<string, BuiltLayer>

/** Builds only what changed, out of sight, and then puts the whole slide on stage in one step. */
export async function assembleScene(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
): Promise<AssemblyCounts> {
  const viewport = sceneViewport(engine, scene)
  const { slideSize, fit } = fitSlide(viewport, options.sourceCanvasSize)
  const scale = engine.currentResolution * fit
  const ctx = createBuildContext(engine, scene, layers, options, { purpose: 'live', slideSize, scale })
  const drawn = selectDrawnLayers(ctx)
  const [fresh, counts] = await buildChanged(ctx, drawn, options.yieldBetweenLayers ?? false)
  const background = await nextBackground(ctx, options.backgroundUrl ?? null)
  // Composing groups takes time with the new slide half on stage; the last whole frame covers that.
  const groups = drawn.filter((layer) => layer.type === 'group' && hasGroupStack(layer))
  if (groups.length) mountHoldFrame(engine, scene)
  scene.isHalfBuilt = true
  try {
    placeScene(scene, slideSize, fit, options.camera)
    paintBackdrop(engine.app!.renderer, scene, options, viewport)
    swapIn(ctx, drawn, fresh)
    swapBackground(engine, scene, background)
    arrange(ctx, drawn)
    await decorateGroups(ctx, groups, scene.displayCache)
  } finally {
    scene.isHalfBuilt = false
    releaseHoldFrame(scene)
  }
  return counts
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
    if (current && !current.node.destroyed && (current.hash === hash || canStretch(ctx, layer, current))) continue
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
    const current = scene.displayCache.get(layer.id)
    if (current) placeBuilt(ctx, layer, current)
  }
}

function arrange(ctx: BuildContext, drawn: readonly Layer[]): void {
  const { engine, scene } = ctx
  const top = composeTree(ctx, drawn, scene.displayCache, scene.adjustments)
  const gone = setChildren(scene.mainContainer!, scene.backgroundSprite ? [scene.backgroundSprite, ...top] : top)
  gone.forEach((node) => engine.garbage.discard(node))
}

/** Puts children into the nearest group that is drawn, and answers what lies on the slide itself, bottom first. */
export function composeTree(
  ctx: BuildContext,
  drawn: readonly Layer[],
  built: ReadonlyMap<string, BuiltLayer>,
  adjustments: SubScene['adjustments'],
): Container[] {
  const contents = new Map<string | null, Container[]>([[null, []]])
  for (const layer of drawn) if (layer.type === 'group' && built.has(layer.id)) contents.set(layer.id, [])
  const hostOf = (layer: Layer): string | null => {
    const seen = new Set([layer.id])
    for (let one = ctx.tree.parentOf(layer); one && !seen.has(one.id); one = ctx.tree.parentOf(one)) {
      if (contents.has(one.id)) return one.id
      seen.add(one.id)
    }
    return null
  }
  for (const layer of drawn) {
    const host = hostOf(layer)
    const node = built.get(layer.id)?.node
    if (layer.type === 'adjustment') contents.set(host, wrapInAdjustment(ctx, layer, contents.get(host)!, adjustments))
    else if (node) contents.get(host)!.push(node)
  }
  for (const [id, nodes] of contents) if (id !== null) setChildren(built.get(id)!.node, nodes)
  evictAdjustments(adjustments, new Set(drawn.map((layer) => layer.id)))
  return contents.get(null)!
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
  const stays = key === scene.backgroundKey && (!url || (scene.backgroundSprite && !scene.backgroundSprite.destroyed))
  if (stays) return { key, sprite: undefined }
  return { key, sprite: url ? await loadBackground(url, slideSize) : null }
}
function swapBackground(engine: RenderEngine, scene: SubScene, { key, sprite }: NextBackground): void {
  if (sprite === undefined) return
  engine.garbage.discard(scene.backgroundSprite)
  scene.backgroundSprite = sprite
  scene.backgroundKey = sprite ? key : ''
}

/** Groups with a look of their own compose their children, where those or the group have changed. */
export async function decorateGroups(
  ctx: BuildContext,
  groups: readonly Layer[],
  built: ReadonlyMap<string, BuiltLayer>,
): Promise<void> {
  // Inner groups first: the outer ones show them.
  for (const group of groups.toReversed()) {
    const target = built.get(group.id)
    const key = contentKey(ctx, group, built)
    if (!target || target.decoratedFor === key) continue
    await decorateGroupStack(ctx, target.node, group)
    target.decoratedFor = key
  }
}

function contentKey(
  ctx: BuildContext,
  group: Layer,
  built: ReadonlyMap<string, BuiltLayer>,
  seen = new Set<string>(),
): string {
  if (seen.has(group.id)) return ''
  seen.add(group.id)
  const own = `${computeLayerHash(ctx.engine, group)}/${built.get(group.id)?.hash ?? ''}`
  return [own, ...ctx.tree.childrenOf(group.id).map((child) => contentKey(ctx, child, built, seen))].join('|')
}
