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
  readsLiveTokens: boolean
}
export interface StagingState {
  staged: StagedScene | null
  stagingTarget: RenderTexture | null
  /** A prewarm is under way that nobody has cancelled. */
  prewarmInFlight: boolean
  /** Being built now, cancelled ones too: these may wait for their media a while yet. */
  preparing: Set<StagedScene>
  /** Raised to cancel a prewarm that is under way. */
  stagingGeneration: number
}

export const createStagingState = (): StagingState => ({
  staged: null,
  stagingTarget: null,
  prewarmInFlight: false,
  preparing: new Set(),
  stagingGeneration: 0,
})

export const createStagedScene = (key: string, stamp: string, readsLiveTokens: boolean): StagedScene => ({
  key,
  root: new Container({ label: `staged:${key}` }),
  display: new Map(),
  warmed: false,
  stamp,
  readsLiveTokens,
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

/** Also cancels the one that is being built. */
function dropStaged(engine: RenderEngine, staging: StagingState): void {
  staging.stagingGeneration++
  staging.prewarmInFlight = false
  discardStaged(engine, staging.staged)
  staging.staged = null
}

export function disposeStaging(engine: RenderEngine, scene: SubScene): void {
  const { staging } = scene
  dropStaged(engine, staging)
  engine.garbage.discard(staging.stagingTarget)
  staging.stagingTarget = null
}

export const discardStagedScene = (engine: RenderEngine, name?: string): void =>
  dropStaged(engine, engine.scene(name).staging)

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
