import type { Layer } from '../../layers/layer.ts'
import { onFontsChanged } from '../../services/fonts/fontRegistry.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { SubScene } from './SubScene.ts'
import type { RenderOptions } from './types.ts'

interface SceneRequest {
  layers: readonly Layer[]
  options: RenderOptions
}
const requests = new WeakMap<SubScene, SceneRequest>()
/** Fonts of one slide arrive together. */
const settleMs = 50

/** What the scene was last asked to show. */
export function noteRequest(
  scene: SubScene,
  layers: readonly Layer[],
  { onBeforeFirstPaint: _once, ...options }: RenderOptions,
): void {
  requests.set(scene, { layers, options })
}

/** Asks again for what the scene was last asked to show. */
export function renderAgain(engine: RenderEngine, scene: SubScene): void {
  const request = requests.get(scene)
  if (!request) return
  scene.lastRenderHash = ''
  engine
    .render(request.layers, request.options)
    .catch((error: unknown) => console.warn('[RenderEngine] redraw for what arrived late failed:', error))
}

/** Text that was drawn in a stand-in is drawn anew when its font is there, though nobody asks for the slide again. */
export function watchFontArrivals(engine: RenderEngine): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const redraw = () => {
    for (const scene of engine.scenes.values()) {
      if (requests.get(scene)?.layers.some((layer) => layer.text)) renderAgain(engine, scene)
    }
  }
  const stop = onFontsChanged(() => {
    clearTimeout(timer)
    timer = setTimeout(redraw, settleMs)
  })
  return () => {
    clearTimeout(timer)
    stop()
  }
}
