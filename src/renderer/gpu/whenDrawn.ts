import type { Application } from 'pixi.js'

const wait = { stepMs: 4, longestMs: 300 }

/** Resolves when the GPU has drawn what it was given. New pictures and letters keep it busy long after the page. */
export function whenDrawn({ renderer }: Application): Promise<void> {
  const { gl } = renderer as { gl?: WebGL2RenderingContext }
  const sync = gl?.fenceSync?.(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  if (!gl || !sync) return Promise.resolve()
  gl.flush()
  const until = performance.now() + wait.longestMs
  return new Promise((resolve) => {
    const look = () => {
      const isDone = gl.isContextLost() || gl.getSyncParameter(sync, gl.SYNC_STATUS) === gl.SIGNALED
      if (!isDone && performance.now() < until) return void setTimeout(look, wait.stepMs)
      gl.deleteSync(sync)
      resolve()
    }
    setTimeout(look)
  })
}
