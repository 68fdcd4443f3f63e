import { withRenderLock } from '../gpu/renderLock.ts'
import { gpuIdle } from '../gpu/application.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { DEFAULT_SCENE, SubScene } from './SubScene.ts'
import type { SubSceneOptions } from './types.ts'

export function createScene(engine: RenderEngine, name: string, options?: SubSceneOptions): SubScene {
  const scene = new SubScene(name, options)
  engine.scenes.set(name, scene)
  if (engine.isInitialized) attachSceneRoot(engine, scene)
  return scene
}

/** Above every scene of the same or a lower order, so that equal orders stack as they were attached. */
export function attachSceneRoot(engine: RenderEngine, scene: SubScene): void {
  const stage = engine.app!.stage
  const below = [...engine.scenes.values()]
    .filter((other) => other !== scene && other.root && other.order <= scene.order)
    .map((other) => stage.getChildIndex(other.root!) + 1)
  stage.addChildAt(scene.createTree(), Math.max(0, ...below))
}

export async function destroyScene(engine: RenderEngine, name: string): Promise<void> {
  if (name === DEFAULT_SCENE) throw new Error('[RenderEngine] the default sub-scene is torn down by destroy()')
  const scene = engine.scenes.get(name)
  if (!scene) return
  engine.scenes.delete(name)
  await withRenderLock('destroyScene', async () => {
    scene.root?.removeFromParent()
    if (engine.app) await gpuIdle(engine.app)
    scene.root?.destroy({ children: true })
  })
}
