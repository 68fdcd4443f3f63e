import type { RenderEngine } from './RenderEngine.ts'

/** The next render rebuilds what changed, even when the request looks like the last one. */
export function invalidateRenderCache(engine: RenderEngine, scene?: string): void {
  const target = engine.scene(scene)
  target.lastRenderHash = ''
  if (!target.backgroundSprite) target.backgroundKey = ''
}

export function setBackgroundColor(engine: RenderEngine, color: string | number): void {
  if (!engine.app || !engine.isInitialized) return
  const { background } = engine.app.renderer
  background.color = color
  background.alpha = color === 'transparent' ? 0 : 1
}

export function setPreferProxyTextures(engine: RenderEngine, prefers: boolean): void {
  engine.preferProxyTextures = prefers
}

/** Textures that the GPU holds for this engine. */
export function countTextures({ app, isInitialized }: RenderEngine): number {
  const system = isInitialized ? (app?.renderer.texture as { managedTextures?: readonly unknown[] }) : null
  // Freed ones leave an empty place.
  return system?.managedTextures?.filter(Boolean).length ?? 0
}
