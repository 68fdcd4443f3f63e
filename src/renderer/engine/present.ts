import type { RenderEngine } from './RenderEngine.ts'

/** Paints what the scenes show now. False when nothing was painted. */
export function present(engine: RenderEngine): boolean {
  if (!engine.app || !engine.isInitialized || engine.isDestroying || engine.contextLost) return false
  if ([...engine.scenes.values()].some((scene) => scene.isRendering)) return false
  engine.app.render()
  engine.presentsPainted++
  return true
}
