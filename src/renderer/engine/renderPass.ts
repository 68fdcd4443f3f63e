import type { Layer } from '../../layers/layer.ts'
import { assembleScene } from '../assembly/assembleScene.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import { renderRequestKey } from '../hash.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { RenderOptions } from './types.ts'

/** Rebuilds what changed in one scene and paints once. An unchanged request costs a comparison. */
export async function render(
  engine: RenderEngine,
  layers: readonly Layer[],
  options: RenderOptions = {},
): Promise<void> {
  if (engine.isDestroying || engine.contextLost) return
  const scene = engine.scene(options.scene)
  await withRenderLock(`render:${scene.name}`, async () => {
    const key = renderRequestKey(layers, options)
    if (!engine.app || key === scene.lastRenderHash) return
    scene.isRendering = true
    try {
      await assembleScene(engine, scene, layers, options)
      scene.lastRenderHash = key
    } finally {
      scene.isRendering = false
    }
    options.onBeforeFirstPaint?.()
    engine.app.render()
    engine.sceneRenderCount++
  })
}
