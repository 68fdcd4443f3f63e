import { layersAtStep } from '../../layers/buildSteps.ts'
import type { Layer } from '../../layers/layer.ts'
import {
  discardPrepared,
  prepareScene,
  showScene,
  type AssemblyCounts,
  type PreparedScene,
} from '../assembly/assembleScene.ts'
import { forgetBuiltLayers } from '../assembly/builtLayers.ts'
import { discardStagedScene } from '../assembly/staging.ts'
import { stagingStamp } from '../assembly/prewarm.ts'
import { withRenderLock, type LockWait } from '../gpu/renderLock.ts'
import { keepMaskSurfaces } from '../masks/paintSurfaces.ts'
import { rendererPorts } from '../ports.ts'
import { leavingLayers } from '../transitions/leavingLayers.ts'
import { evictStaleEffectCache } from '../styles/effectCache.ts'
import { noteRequest } from './fontArrivals.ts'
import { continueMedia, startShownMedia } from './mediaContinuity.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { computeRenderHash, passResolution } from './renderHash.ts'
import { enqueue } from './renderQueue.ts'
import type { SubScene } from './SubScene.ts'
import type { RenderOptions } from './types.ts'
import { paintStage } from './present.ts'

/** Beyond these a pass is worth a line in the health log. */
const NOTABLE_MS = { lockWait: 8, assembly: 40, pass: 80 }
const COLLECTION_INTERVAL_MS = 15_000

/**
 * Shows a layer list in a scene: rebuilds what changed and paints once. An unchanged request costs a comparison.
 * Requests that come while the scene renders become one, the newest.
 */
export async function render(
  engine: RenderEngine,
  layers: readonly Layer[],
  options: RenderOptions = {},
): Promise<void> {
  if (engine.isDestroying || engine.contextLost) return
  const scene = engine.scene(options.scene)
  noteRequest(scene, layers, options)
  // Also between two passes: the request that waits there is older, and would be drawn over this one.
  if (scene.isRendering || scene.queue.pendingRender) return enqueue(scene.queue, layers, options)
  const shown = layersAtStep(layers, options.buildStep)
  if (isUnchanged(engine, scene, shown, options)) return
  scene.isRendering = true
  try {
    await runPass(engine, scene, shown, options)
  } finally {
    scene.isRendering = false
    if (scene.queue.pendingRender) setTimeout(() => renderNext(engine, scene))
  }
}

/** Callers that fit a canvas into the surface wait for the paint itself, so theirs always runs. */
const isUnchanged = (
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
): boolean =>
  !options.sourceCanvasSize && !!engine.app && computeRenderHash(engine, layers, options) === scene.lastRenderHash

function renderNext(engine: RenderEngine, scene: SubScene): void {
  const { pendingRender, pendingRenderWaiters } = scene.queue
  if (!pendingRender) return
  // The scene was made anew meanwhile, and renders already; the end of that comes back here.
  if (scene.isRendering) return
  const released = pendingRenderWaiters.splice(0)
  scene.queue.pendingRender = null
  const settle = () => released.forEach((release) => release())
  if (!engine.isInitialized) return settle()
  // The error was logged, and belongs to nobody who waits here.
  render(engine, pendingRender.layers, pendingRender.options).then(settle, settle)
}

async function runPass(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
): Promise<void> {
  const { app } = engine
  if (!app || !scene.mainContainer) return console.warn('RenderEngine not initialized')
  const startedAt = performance.now()
  try {
    await engine.garbage.flush(app, () => !engine.isDestroying)
    scene.buildStep = options.buildStep ?? null
    dropStaleStaging(engine, scene)
    // Before building: whoever invalidates the scene meanwhile must be heard.
    scene.lastRenderHash = computeRenderHash(engine, layers, options)
    continueMedia(scene, layers)
    keepMaskSurfaces(engine, new Set([...layers, ...leavingLayers(scene)].map((layer) => layer.id)))
    let isShown = false
    while (!isShown && isUsable(engine, scene)) {
      const prepared = await prepareScene(engine, scene, layers, options)
      isShown = await withRenderLock(`render:${scene.name}`, (wait) => showAndPaint(prepared, options, startedAt, wait))
    }
  } catch (error) {
    console.error('[RenderEngine] Render failed:', error)
    forgetBuiltLayers(engine, scene)
    keepMaskSurfaces(engine, new Set())
    throw error
  } finally {
    const ms = Math.round(performance.now() - startedAt)
    if (ms > NOTABLE_MS.pass) rendererPorts.health.record('render.slow', { ms, layerCount: layers.length })
  }
}

const isUsable = (engine: RenderEngine, scene: SubScene): boolean =>
  !!scene.mainContainer && engine.isInitialized && !engine.isDestroying && !engine.contextLost

async function showAndPaint(
  prepared: PreparedScene,
  options: RenderOptions,
  startedAt: number,
  { waitedMs, heldBy }: LockWait,
): Promise<boolean> {
  const { engine, scene, layers } = prepared.ctx
  const layerCount = layers.length
  if (waitedMs > NOTABLE_MS.lockWait)
    rendererPorts.health.record('render.lockWait', { ms: Math.round(waitedMs), heldBy, layerCount })
  // Another renderer may have taken over while the slide was built, and it lacks what was painted for this one.
  if (engine.app !== prepared.app || !isUsable(engine, scene)) {
    discardPrepared(prepared)
    return false
  }
  await showScene(prepared, options)
  reportAssembly(performance.now() - startedAt - waitedMs, layerCount, prepared.counts)
  // Not earlier: a surface that changes its resolution is empty until the next paint.
  applyResolution(engine, passResolution(engine, options.renderScale))
  paintPass(engine, scene, options)
  startShownMedia(scene)
  return true
}

function dropStaleStaging(engine: RenderEngine, scene: SubScene): void {
  const { staged } = scene.staging
  if (!staged || staged.stamp === stagingStamp(engine, scene, staged.readsLiveTokens)) return
  rendererPorts.health.record('prerender.stale', { key: staged.key })
  discardStagedScene(engine, scene.name)
}

function applyResolution(engine: RenderEngine, resolution: number): void {
  if (resolution === engine.currentResolution) return
  engine.app!.renderer.resolution = resolution
  engine.currentResolution = resolution
}

function reportAssembly(tookMs: number, layerCount: number, counts: AssemblyCounts): void {
  const ms = Math.round(tookMs)
  if (ms > NOTABLE_MS.assembly || counts.adopted || counts.offered)
    rendererPorts.health.record('render.assemble', { ms, layerCount, ...counts })
}

function paintPass(engine: RenderEngine, scene: SubScene, options: RenderOptions): void {
  try {
    options.onBeforeFirstPaint?.()
  } catch (error) {
    console.error('[RenderEngine] onBeforeFirstPaint threw — painting the scene anyway:', error)
  }
  paintStage(engine)
  engine.presentsPainted++
  engine.sceneRenderCount++
  evictStaleEffectCache(scene)
  collectTextures(engine)
}

/** The renderer frees by hand what no frame has used for a while: never in the middle of a transition. */
function collectTextures(engine: RenderEngine): void {
  const now = performance.now()
  if (now - engine.lastManualGcTime < COLLECTION_INTERVAL_MS) return
  engine.lastManualGcTime = now
  try {
    engine.app!.renderer.gc.run()
  } catch (error) {
    console.warn('[RenderEngine] manual texture GC failed:', error)
  }
}
