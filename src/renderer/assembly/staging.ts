import { Container, type RenderTexture } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuiltLayer } from '../engine/types.ts'

/** The next slide, built out of sight. */
export interface StagedScene {
  key: string
  root: Container
  display: Map<string, BuiltLayer>
  warmed: boolean
  /** The values under which it was built. */
  stamp: string
  readsLiveValues: boolean
}
export interface StagingState {
  staged: StagedScene | null
  target: RenderTexture | null
  /** The one being built now. */
  preparing: StagedScene | null
  /** Raised to cancel a prewarm that is under way. */
  generation: number
}

export const createStagingState = (): StagingState => ({
  staged: null,
  target: null,
  preparing: null,
  generation: 0,
})

export const createStagedScene = (key: string, stamp: string, readsLiveValues: boolean): StagedScene => ({
  key,
  root: new Container({ label: `staged:${key}` }),
  display: new Map(),
  warmed: false,
  stamp,
  readsLiveValues,
})

export function discardStaged(engine: RenderEngine, staged: StagedScene | null): void {
  if (!staged) return
  // Layers of an unfinished prewarm lie in no tree yet.
  for (const { node } of staged.display.values()) engine.garbage.discard(node)
  engine.garbage.discard(staged.root)
  staged.display.clear()
  // Else nobody would end them: the renderer went while they were built.
  if (!engine.app) engine.garbage.destroyNow()
}

export function disposeStaging(engine: RenderEngine, scene: SubScene): void {
  const { staging } = scene
  staging.generation++
  discardStaged(engine, staging.staged)
  staging.staged = null
  engine.garbage.discard(staging.target)
  staging.target = null
}

export function discardStagedScene(engine: RenderEngine, name?: string): void {
  const { staging } = engine.scene(name)
  staging.generation++
  discardStaged(engine, staging.staged)
  staging.staged = null
}

export const isCurrent = (built: BuiltLayer, hash: string): boolean => built.hash === hash && !built.claims.isOutdated

/** Hands over a prepared layer that still fits; anything else is built as usual. */
export function takeStaged(scene: SubScene, layerId: string, hash: string): BuiltLayer | null {
  const { staged } = scene.staging
  const built = staged?.display.get(layerId)
  if (!built || !isCurrent(built, hash) || built.node.destroyed) return null
  staged!.display.delete(layerId)
  // Else it would end with the rest of the prepared slide.
  built.node.removeFromParent()
  return built
}
