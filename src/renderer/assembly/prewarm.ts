import type { Layer } from '../../layers/layer.ts'
import { mediaKeyOf, paintFills } from '../engine/mediaContinuity.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import type { BuildContext, PrewarmOptions } from '../engine/types.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import { drawInto, ensureTarget } from '../gpu/targets.ts'
import { fontGeneration } from '../../services/fonts/fontRegistry.ts'
import { rendererPorts } from '../ports.ts'
import { readsLiveTokens, resolverStamp } from '../resolvedValues.ts'
import { createBuildContext, fitSlide } from './buildContext.ts'
import { buildInto } from './builtLayers.ts'
import { selectDrawnLayers } from './drawnLayers.ts'
import { createStagedScene, discardStaged, discardStagedScene, type StagedScene } from './staging.ts'
import { computeStructuralHash } from './structuralHash.ts'
import { isWarp } from '../fills/ownMotion.ts'

const SLICE_MS = 6
/** How long a slice gives way to a render or a transition before it goes on all the same. */
const LONGEST_WAIT_MS = 2000

/** Everything but the layers that a prepared slide depends on. */
export function stagingStamp(engine: RenderEngine, scene: SubScene, readsLive: boolean): string {
  const { request } = scene.textBuilds
  return [
    `ltr:${readsLive ? rendererPorts.values.revision() : '-'}`,
    `fg:${fontGeneration()}`,
    `tb:${request ? JSON.stringify(request) : 'none'}`,
    resolverStamp(engine.resolverCtx),
  ].join('|')
}

const idle = (): Promise<void> =>
  new Promise((resolve) => {
    if ('requestIdleCallback' in globalThis) requestIdleCallback(() => resolve(), { timeout: 100 })
    else setTimeout(resolve)
  })

const startsPlaying = (layer: Layer): boolean =>
  paintFills(layer).some(
    (fill) => fill.visible && (fill.type === 'video' || isWarp(fill) || mediaKeyOf(fill)?.startsWith('live')),
  )

/** Videos, live inputs and warps start when the slide does; inside a frame, so do layers with a motion of their own. */
const mustStartLive = ({ tree }: BuildContext, layer: Layer): boolean =>
  startsPlaying(layer) ||
  (layer.type === 'frame' && tree.descendantsOf([layer.id]).some((child) => startsPlaying(child) || !!child.motion))

async function whileCalm(scene: SubScene, isWanted: () => boolean): Promise<void> {
  const until = performance.now() + LONGEST_WAIT_MS
  while (
    (scene.isRendering || scene.transition.transitionOverlay || scene.textBuilds.isRetiring) &&
    performance.now() < until &&
    isWanted()
  )
    await idle()
}

/**
 * Builds the next slide beside the one that is shown, in slices too short to cost a frame, and draws it once out of
 * sight. True when it is ready; it never fails its caller.
 */
export async function prewarmScene(
  engine: RenderEngine,
  key: string,
  layers: readonly Layer[],
  options: PrewarmOptions,
): Promise<boolean> {
  const scene = engine.scene(options.scene)
  const { staging } = scene
  if (engine.isDestroying || engine.contextLost || !engine.isInitialized || !scene.mainContainer) return false
  if (staging.staged?.key === key && staging.staged.warmed) return true
  if (staging.prewarmInFlight) return false
  discardStagedScene(engine, options.scene)
  const { stagingGeneration: generation } = staging
  const isWanted = () => staging.stagingGeneration === generation && !engine.isDestroying && !engine.contextLost
  const readsLive = layers.some(readsLiveTokens)
  const staged = createStagedScene(key, stagingStamp(engine, scene, readsLive), readsLive)
  staging.prewarmInFlight = true
  staging.preparing.add(staged)
  try {
    return await prepare(engine, scene, staged, layers, options, isWanted)
  } catch (error) {
    console.warn('[RenderEngine] prewarmScene failed:', error)
    return false
  } finally {
    staging.preparing.delete(staged)
    if (staging.stagingGeneration === generation) staging.prewarmInFlight = false
    if (staging.staged !== staged) discardStaged(engine, staged)
  }
}

async function prepare(
  engine: RenderEngine,
  scene: SubScene,
  staged: StagedScene,
  layers: readonly Layer[],
  options: PrewarmOptions,
  isWanted: () => boolean,
): Promise<boolean> {
  const startedAt = performance.now()
  const waitForSlot = options.waitForSlot ?? idle
  const { slideSize, fit } = fitSlide(sceneViewport(engine, scene), options.sourceCanvasSize)
  const scale = engine.currentResolution * fit
  const ctx = createBuildContext(engine, scene, layers, options, { purpose: 'prewarm', slideSize, scale })
  staged.root.scale.set(fit)
  const drawn = selectDrawnLayers(ctx).filter((layer) => layer.type !== 'adjustment' && !mustStartLive(ctx, layer))
  const waiting = [...drawn]
  while (waiting.length) {
    await whileCalm(scene, isWanted)
    const builds = await withRenderLock('prewarm:slice', () =>
      isWanted() ? startSlice(ctx, staged, waiting, options.sliceBudgetMs ?? SLICE_MS) : [],
    )
    // Media may take long to load: the room's slides must not wait for that.
    await Promise.all(builds)
    if (!isWanted()) return false
    if (waiting.length) await waitForSlot()
  }
  for (const { id } of drawn) if (staged.display.has(id)) staged.root.addChild(staged.display.get(id)!.node)
  await waitForSlot()
  const warmMs = await withRenderLock('prewarm:warm', () => (isWanted() ? warm(engine, scene, staged) : 0))
  if (!isWanted()) return false
  scene.staging.staged = staged
  rendererPorts.health.record('prerender.staged', {
    key: staged.key,
    layers: staged.root.children.length,
    warmed: staged.warmed,
    ms: Math.round(performance.now() - startedAt),
    warmMs: Math.round(warmMs),
  })
  return staged.warmed
}

function startSlice(ctx: BuildContext, staged: StagedScene, waiting: Layer[], budgetMs: number): Promise<void>[] {
  const until = performance.now() + budgetMs
  const builds: Promise<void>[] = []
  do {
    const layer = waiting.shift()!
    builds.push(buildInto(staged.display, ctx, layer, computeStructuralHash(ctx, layer)))
  } while (waiting.length && performance.now() < until)
  return builds
}

/** One draw out of sight: the GPU compiles and uploads now what it would otherwise do while the room watches. */
function warm(engine: RenderEngine, scene: SubScene, staged: StagedScene): number {
  const startedAt = performance.now()
  const { renderer } = engine.app!
  const { width, height } = renderer.screen
  if (!(width > 0 && height > 0)) return 0
  try {
    const resolution = engine.currentResolution
    const options = { label: 'rt-prewarm-staging', width, height, resolution, antialias: !engine.drawsInSoftware }
    scene.staging.stagingTarget = ensureTarget(scene.staging.stagingTarget, options)
    drawInto(renderer, staged.root, scene.staging.stagingTarget)
    staged.warmed = true
  } catch (error) {
    console.warn('[RenderEngine] prewarm GPU warm pass failed:', error)
  }
  return performance.now() - startedAt
}
