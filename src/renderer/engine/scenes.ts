import { disposeStaging } from '../assembly/staging.ts'
import { evictAdjustments } from '../assembly/adjustments.ts'
import { releaseLayer } from '../assembly/builtLayers.ts'
import { gpuIdle } from '../gpu/application.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import { disposeEffects } from '../styles/effectCache.ts'
import { clearRetiredText } from '../builds/retire.ts'
import { endTransition } from '../transitions/overlay.ts'
import { releaseHoldFrame } from './holdFrame.ts'
import { forgetMedia } from './mediaContinuity.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { releaseWaiters } from './renderQueue.ts'
import { DEFAULT_SCENE, SubScene } from './SubScene.ts'
import type { SubSceneOptions } from './types.ts'

export function createScene(engine: RenderEngine, name: string, options?: SubSceneOptions): SubScene {
  const existing = engine.scenes.get(name)
  if (existing) return existing
  const scene = new SubScene(name, options)
  engine.scenes.set(name, scene)
  if (engine.isInitialized) attachSceneRoot(engine, scene)
  return scene
}

/** Above every scene of the same or a lower order, so that equal orders stack as they were attached. */
export function attachSceneRoot(engine: RenderEngine, scene: SubScene): void {
  const stage = engine.app!.stage
  const below = [...engine.scenes.values()]
    .filter((other) => other !== scene && other.root?.parent === stage && other.order <= scene.order)
    .map((other) => stage.getChildIndex(other.root!) + 1)
  stage.addChildAt(scene.createTree(), Math.max(0, ...below))
}

/** Ends everything that a scene shows or keeps. It can be attached and filled anew. */
export function disposeSceneContent(engine: RenderEngine, scene: SubScene): void {
  const steps = [
    () => endTransition(engine, scene),
    () => clearRetiredText(engine, scene.name),
    () => disposeStaging(engine, scene),
    () => disposeEffects(scene),
    () => releaseHoldFrame(scene),
    () => scene.holdTexture?.destroy(true),
    () => evictAdjustments(scene.adjustments, new Set()),
    () => scene.root && destroyNode(scene.root),
    // Children of a group that shows one picture of them lie in no tree.
    () => [...scene.displayCache.keys()].forEach((id) => engine.garbage.discard(releaseLayer(scene, id)?.node)),
    () => forgetMedia(scene),
  ]
  for (const step of steps) {
    try {
      step()
    } catch (error) {
      console.warn(`[RenderEngine] disposing "${scene.name}" went on after:`, error)
    }
  }
  Object.assign(scene, {
    root: null,
    bandGroup: null,
    mainContainer: null,
    backdropRect: null,
    backgroundSprite: null,
    backgroundKey: '',
    holdTexture: null,
    motionState: null,
    lastRenderHash: '',
  })
  scene.textBuilds.targets.clear()
  scene.textBuilds.textBuildSettled.clear()
  releaseWaiters(scene.queue)
}

export async function destroyScene(engine: RenderEngine, name: string): Promise<void> {
  if (name === DEFAULT_SCENE) throw new Error('[RenderEngine] the default sub-scene is torn down by destroy()')
  const scene = engine.scenes.get(name)
  if (!scene) return
  engine.scenes.delete(name)
  releaseWaiters(scene.queue)
  await withRenderLock('destroyScene', async () => {
    scene.root?.removeFromParent()
    if (engine.app) await gpuIdle(engine.app)
    disposeSceneContent(engine, scene)
  })
}
