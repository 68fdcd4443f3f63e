import { Application } from 'pixi.js'
import { disposeStaging } from '../assembly/staging.ts'
import { FillCompositor } from '../fills/FillCompositor.ts'
import { chooseBackend, destroyApplication, startApplication } from '../gpu/application.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import { keepMaskSurfaces } from '../masks/paintSurfaces.ts'
import { rendererPorts } from '../ports.ts'
import { watchFontArrivals } from './fontArrivals.ts'
import { watchLiveInputs } from './liveInputChanges.ts'
import { paint } from './present.ts'
import { stopWatching, watchGpu } from './recovery.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { attachSceneRoot, disposeSceneContent } from './scenes.ts'
import type { InitOptions } from './types.ts'
import { lacksGraphicsCard, webGlDriver } from '../gpu/driver.ts'

const wantedResolution = (engine: RenderEngine, { resolution }: InitOptions) =>
  Math.min(resolution ?? globalThis.devicePixelRatio ?? 1, engine.maxResolutionMultiplier ?? Infinity)

/** Starts the engine, or gives a running one another size and resolution. After a lost context it starts anew. */
export async function initEngine(engine: RenderEngine, options: InitOptions): Promise<void> {
  for (const scene of engine.scenes.values()) disposeStaging(engine, scene)
  await engine.pendingDestroy
  await engine.pendingInit?.catch(() => {})
  if (engine.isInitialized && engine.contextLost) await withRenderLock('restart', () => teardown(engine))
  if (engine.isInitialized) return adapt(engine, options)
  engine.pendingInit ??= start(engine, options).finally(() => (engine.pendingInit = null))
  return engine.pendingInit
}

const adapt = (engine: RenderEngine, options: InitOptions): void =>
  resizeEngine(engine, options.width, options.height, wantedResolution(engine, options))

async function start(engine: RenderEngine, options: InitOptions): Promise<void> {
  engine.isDestroying = false
  const app = new Application()
  engine.app = app
  const resolution = wantedResolution(engine, options)
  const preference = chooseBackend(options.rendererPreference)
  await startApplication(app, { ...options, resolution }, preference)
  if (engine.app !== app) {
    // A newer start or a destruction overtook this one.
    destroyApplication(app)
    return
  }
  for (const scene of [...engine.scenes.values()].sort((a, b) => a.order - b.order)) attachSceneRoot(engine, scene)
  engine.fillCompositor = new FillCompositor(engine)
  engine.rendererKind = app.renderer.name as RenderEngine['rendererKind']
  engine.drawsInSoftware = engine.rendererKind !== 'webgpu' && lacksGraphicsCard()
  engine.currentResolution = resolution
  engine.surfaceLabel = options.surface ?? engine.surfaceLabel
  engine.contextLost = false
  engine.isInitialized = true
  for (const state of [engine.recovery, ...[...engine.scenes.values()].map((scene) => scene.transition)])
    Object.assign(state, { mixSuppressedUntil: 0, mixSuppressionPending: false })
  watchGpu(engine, app)
  engine.recovery.stopWatching.push(watchFontArrivals(engine), watchLiveInputs(engine))
  rendererPorts.health.record('engine.init', {
    renderer: app.renderer.name,
    driver: webGlDriver(),
    preference,
    webgpuUsable: 'GPUTextureUsage' in globalThis,
    resolution,
    width: options.width,
    height: options.height,
    surface: engine.surfaceLabel,
  })
}

export function resizeEngine(
  engine: RenderEngine,
  width: number,
  height: number,
  resolution = engine.currentResolution,
): void {
  const { app } = engine
  if (!app || !engine.isInitialized) return
  const { screen } = app.renderer
  if (screen.width === width && screen.height === height && resolution === engine.currentResolution) return
  app.renderer.resize(width, height, resolution)
  // It measures the stage by whole pixels: no slide of this size would seem to fit, and none would have a transition.
  Object.assign(screen, { width, height })
  engine.currentResolution = resolution
  const scenes = [...engine.scenes.values()]
  // Their pictures were laid out for the other size, but the emptied surface must show something until they are anew.
  for (const scene of scenes) scene.lastRenderHash = ''
  if (!engine.contextLost && !scenes.some((scene) => scene.isHalfBuilt)) paint(engine)
}

/** Another renderer on another surface, which the host must put in place of the old one. */
export function setRenderResolution(engine: RenderEngine, resolution: number): Promise<HTMLCanvasElement | null> {
  return withRenderLock('setRenderResolution', async () => {
    const { app, currentResolution } = engine
    if (!app || !engine.isInitialized) return null
    if (Math.abs(resolution - currentResolution) <= 0.01) return app.canvas
    const { width, height } = app.screen
    const options: InitOptions = {
      width,
      height,
      resolution,
      antialias: app.renderer.view.antialias || engine.drawsInSoftware,
      // A page can't change its back end: the second renderer would fail.
      rendererPreference: engine.rendererKind === 'webgpu' ? 'webgpu' : 'webgl',
      surface: engine.surfaceLabel,
    }
    teardown(engine, { keepsCanvas: true })
    await initEngine(engine, options)
    return engine.getCanvas()
  })
}

export function destroyEngine(engine: RenderEngine): Promise<void> {
  engine.isDestroying = true
  engine.pendingDestroy ??= end(engine).finally(() => (engine.pendingDestroy = null))
  return engine.pendingDestroy
}

async function end(engine: RenderEngine): Promise<void> {
  await engine.pendingInit?.catch(() => {})
  engine.isDestroying = true
  await withRenderLock('destroy', ({ waitedMs }) => {
    logDestroyWait(waitedMs)
    teardown(engine)
  })
}

function logDestroyWait(waitedMs: number): void {
  try {
    if (localStorage.getItem('vtyLogDestroyLock') !== '1') return
  } catch {
    return
  }
  const averted = waitedMs > 1 ? ' — waited on an in-flight render (blackout race averted)' : ''
  console.debug(`[RenderEngine] destroy acquired teardown lock after ${waitedMs.toFixed(1)}ms${averted}`)
}

/** Each step runs whatever became of those before it: nothing may keep GPU memory because something else failed. */
function teardown(engine: RenderEngine, { keepsCanvas = false } = {}): void {
  const { app } = engine
  const steps: [name: string, run: () => void][] = [
    ['contextLossWatch', () => stopWatching(engine)],
    ['fillCompositor', () => engine.fillCompositor?.dispose()],
    ...[...engine.scenes.values()].map((scene): [string, () => void] => [
      `scene:${scene.name}`,
      () => disposeSceneContent(engine, scene),
    ]),
    ['maskSurfaces', () => keepMaskSurfaces(engine, new Set())],
    ['flushPendingDestroy', () => engine.garbage.destroyNow()],
    ['generators', () => engine.generativeLive.disposeAll()],
    ['renderer', () => app && engine.isInitialized && destroyApplication(app, { keepsCanvas })],
  ]
  for (const [name, run] of steps) {
    try {
      run()
    } catch (error) {
      console.warn(`[RenderEngine] teardown step "${name}" threw:`, error)
    }
  }
  engine.fillCompositor = null
  engine.app = null
  engine.isInitialized = false
}
