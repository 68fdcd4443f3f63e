import { useCallback, useEffect, useState } from 'react'
import type { Size } from '../../layers/mask.ts'
import { getSharedEngine } from '../../renderer/engine/registry.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { RestartLimit } from '../../renderer/engine/RestartLimit.ts'

interface Options extends Size {
  maxResolutionMultiplier?: number | null
}
interface Started {
  engine: RenderEngine | null
  error: Error | null
}
/** Until the first slide is drawn. */
const backgroundColor = '#000'
const restarts = new RestartLimit()

async function start(engine: RenderEngine, { width, height, maxResolutionMultiplier }: Options) {
  if (maxResolutionMultiplier) engine.setMaxResolutionMultiplier(maxResolutionMultiplier)
  const resolution = globalThis.devicePixelRatio || 1
  await engine.init({ width, height, backgroundColor, antialias: true, resolution, surface: 'editor' })
  engine.setBackgroundColor(backgroundColor)
  engine.setPreferProxyTextures(true)
  engine.setEditorVideoHold(true)
}

/** The window's shared engine, started for a slide of this size. It stays alive when the canvas goes. */
export function useEditorRenderEngine(options: Options) {
  const { width, height, maxResolutionMultiplier = null } = options
  const [started, setStarted] = useState<Started>({ engine: null, error: null })
  const [attempt, setAttempt] = useState(0)
  const retry = useCallback(() => {
    restarts.forget()
    setStarted({ engine: null, error: null })
    setAttempt((count) => count + 1)
  }, [])

  useEffect(() => {
    let isCurrent = true
    const engine = getSharedEngine()
    const fail = (thrown: unknown) => {
      console.error('[EditorCanvas] The render engine could not start:', thrown)
      const error = thrown instanceof Error ? thrown : new Error(String(thrown))
      if (isCurrent) setStarted({ engine: null, error })
    }
    const stopWatching = engine.onDeviceLost((reason) => {
      if (restarts.mayRestart()) setAttempt((count) => count + 1)
      else fail(new Error(`The graphics device was lost too often: ${reason}`))
    })
    start(engine, { width, height, maxResolutionMultiplier }).then(
      () => isCurrent && setStarted({ engine, error: null }),
      fail,
    )
    return () => {
      isCurrent = false
      stopWatching()
      setStarted({ engine: null, error: null })
    }
  }, [width, height, maxResolutionMultiplier, attempt])
  return { engine: started.engine, ready: started.engine !== null, error: started.error, retry }
}
