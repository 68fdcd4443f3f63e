import { rendererPorts } from '../ports.ts'
import { renderAgain } from './fontArrivals.ts'
import type { RenderEngine } from './RenderEngine.ts'

/** An input reports first while the slide that asks for it is still being put up. */
const settleMs = 30

/** A scene is drawn anew when an input comes, goes or is set up anew, though nobody asks for the slide again. */
export function watchLiveInputs(engine: RenderEngine): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const redraw = () => {
    timer = undefined
    for (const scene of engine.scenes.values()) if (scene.media.liveInputKeys.size) renderAgain(engine, scene)
  }
  const stop = rendererPorts.liveInputs.onChange(() => void (timer ??= setTimeout(redraw, settleMs)))
  return () => {
    clearTimeout(timer)
    stop()
  }
}
