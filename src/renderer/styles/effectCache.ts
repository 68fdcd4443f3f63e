import type { Texture } from 'pixi.js'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildContext, BuiltLayer } from '../engine/types.ts'
import { digest } from '../hash.ts'
import { leavingLayers } from '../transitions/leavingLayers.ts'

/** Entries that no layer shows are kept up to this number, for a change that is soon undone. */
export const EFFECT_CACHE_MAX = 64

/** Baked shadows and the like by key. Only the cache ends them. */
export type EffectCache = Map<string, Texture>

/** One baked texture for the same layer, kind and parameters; it lives as long as a layer shows it. */
export function getCachedEffect(
  ctx: BuildContext,
  layerId: string,
  kind: string,
  parameters: unknown,
  makeTexture: () => Texture,
): Texture {
  const key = `${layerId}:${kind}:${digest(JSON.stringify([parameters, ctx.scale]))}`
  const { effects } = ctx
  const texture = effects.get(key) ?? makeTexture()
  // Moved to the end: the oldest unused entry goes first.
  effects.delete(key)
  effects.set(key, texture)
  ctx.claims.effectKeys.add(key)
  return texture
}

export function evictStaleEffectCache(scene: SubScene): void {
  if (scene.effects.size <= EFFECT_CACHE_MAX) return
  const { staged, preparing } = scene.staging
  // Of a prewarm under way nobody knows yet what it will show.
  if (preparing.size) return
  const leaving = leavingLayers(scene).map(({ built }) => built)
  const inUse: BuiltLayer[] = [...scene.displayCache.values(), ...(staged?.display.values() ?? []), ...leaving]
  const shown = new Set(inUse.flatMap((one) => [...one.claims.effectKeys]))
  for (const [key, texture] of scene.effects) {
    if (scene.effects.size <= EFFECT_CACHE_MAX) return
    if (shown.has(key)) continue
    scene.effects.delete(key)
    texture.destroy(true)
  }
}

export function disposeEffects(scene: SubScene): void {
  scene.effects.forEach((texture) => texture.destroy(true))
  scene.effects.clear()
}
