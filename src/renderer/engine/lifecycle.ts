import { Application } from 'pixi.js'
import { startApplication } from '../gpu/application.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { attachSceneRoot } from './scenes.ts'
import type { InitOptions } from './types.ts'

const capped = (engine: RenderEngine, resolution: number) =>
  Math.min(resolution, engine.maxResolutionMultiplier ?? Infinity)

function adapt(engine: RenderEngine, options: InitOptions): void {
  const resolution = capped(engine, options.resolution ?? globalThis.devicePixelRatio ?? 1)
  if (resolution !== engine.currentResolution) {
    engine.app!.renderer.resolution = resolution
    engine.currentResolution = resolution
  }
  resizeEngine(engine, options.width, options.height)
}

async function start(engine: RenderEngine, options: InitOptions): Promise<void> {
  const app = new Application()
  engine.app = app
  engine.isDestroying = false
  const resolution = capped(engine, options.resolution ?? globalThis.devicePixelRatio ?? 1)
  await startApplication(app, { ...options, resolution })
  if (engine.app !== app) {
    // A newer start or a destruction overtook this one.
    app.destroy({ removeView: true }, { children: true })
    return
  }
  for (const scene of [...engine.scenes.values()].sort((a, b) => a.order - b.order)) attachSceneRoot(engine, scene)
  engine.rendererKind = app.renderer.name.toLowerCase().includes('webgpu') ? 'webgpu' : 'webgl'
  engine.currentResolution = resolution
  engine.surfaceLabel = options.surface ?? engine.surfaceLabel
  engine.contextLost = false
  engine.isInitialized = true
}

export async function initEngine(engine: RenderEngine, options: InitOptions): Promise<void> {
  await engine.pendingInit
  if (engine.isInitialized) return adapt(engine, options)
  engine.pendingInit = start(engine, options).finally(() => (engine.pendingInit = null))
  return engine.pendingInit
}

export function resizeEngine(engine: RenderEngine, width: number, height: number): void {
  engine.app?.renderer.resize(width, height)
}

export async function destroyEngine(engine: RenderEngine): Promise<void> {
  engine.isDestroying = true
  await withRenderLock('destroy', () => {
    const { app } = engine
    engine.app = null
    engine.isInitialized = false
    app?.destroy({ removeView: true }, { children: true })
  })
}
