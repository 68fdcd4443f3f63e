import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getRenderEngine } from '../../../renderer/engine/registry.ts'
import type { RenderEngine } from '../../../renderer/engine/RenderEngine.ts'
import { RestartLimit } from '../../../renderer/engine/RestartLimit.ts'

interface Options {
  /** After every change of the layers. */
  autoRender?: boolean
  watchRenderVersion?: boolean
  resolution?: number
  antialias?: boolean
  debounceMs?: number
}
const restarts = new RestartLimit()
const toError = (thrown: unknown, text: string) => (thrown instanceof Error ? thrown : new Error(text))

const backgroundOf = ({ backgroundColor, backgroundEnabled, backgroundUrl }: EditorState) => ({
  backgroundColor,
  backgroundEnabled,
  backgroundUrl,
})
/** Width and height of the active slide, or none: as values, so that equal sizes start nothing anew. */
function useSlideSize() {
  const slideId = useEditorStore((state) => state.activeSlideId)
  const width = useEditorStore((state) => (state.activeSlideId ? getActiveCanvasSize(state).width : 0))
  const height = useEditorStore((state) => (state.activeSlideId ? getActiveCanvasSize(state).height : 0))
  return { slideId, width, height }
}

/** A drawing of the active slide. The engine is lent: leaving the screen doesn't end it. */
export function useRenderEngine(options: Options = {}) {
  const { autoRender = true, watchRenderVersion = false, antialias = true, debounceMs = 16 } = options
  const resolution = options.resolution ?? globalThis.devicePixelRatio ?? 1
  const { slideId, width, height } = useSlideSize()
  const engine = useRef<RenderEngine | null>(null)
  const isReadyNow = useRef(false)
  const [canvas, setCanvas] = useState<HTMLCanvasElement | null>(null)
  const [isReady, setReady] = useState(false)
  const [starts, setStarts] = useState(0)
  const [isRendering, setRendering] = useState(false)
  const [error, setError] = useState<Error | null>(null)
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!slideId || !width || !height) return
    let isMounted = true
    const lent = getRenderEngine()
    const { backgroundColor } = useEditorStore.getState()
    const stopWatching = lent.onDeviceLost((reason) => {
      if (restarts.mayRestart()) setAttempt((count) => count + 1)
      else setError(new Error(`The graphics device was lost too often: ${reason}`))
    })
    lent.init({ width, height, backgroundColor: backgroundColor ?? 0, antialias, resolution }).then(
      () => {
        if (!isMounted) return
        engine.current = lent
        isReadyNow.current = true
        setCanvas(lent.getCanvas())
        setError(null)
        setReady(true)
        setStarts((count) => count + 1)
      },
      (thrown: unknown) => {
        console.error('Failed to initialize render engine:', thrown)
        if (isMounted) setError(toError(thrown, 'Failed to initialize'))
      },
    )
    return () => {
      isMounted = false
      stopWatching()
      engine.current = null
      isReadyNow.current = false
      setReady(false)
    }
  }, [slideId, width, height, resolution, antialias, attempt])

  const render = useCallback(async () => {
    const own = engine.current
    if (!own || !isReadyNow.current) return
    setRendering(true)
    setError(null)
    try {
      const state = useEditorStore.getState()
      await own.render(state.layers, { ...backgroundOf(state), sourceCanvasSize: getActiveCanvasSize(state) })
    } catch (thrown) {
      console.error('Render error:', thrown)
      if (engine.current === own) setError(toError(thrown, 'Render failed'))
    }
    setRendering(false)
  }, [])

  useEffect(() => {
    if (!isReady) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const end = useEditorStore.subscribe((state, before) => {
      if (state.backgroundEnabled && state.backgroundColor && state.backgroundColor !== before.backgroundColor)
        engine.current?.setBackgroundColor(state.backgroundColor)
      const hasNewLayers = autoRender && state.layers !== before.layers
      const hasNewVersion =
        watchRenderVersion && state.renderVersion !== 0 && state.renderVersion !== before.renderVersion
      if (!hasNewLayers && !hasNewVersion) return
      clearTimeout(timer)
      timer = setTimeout(() => void render(), debounceMs)
    })
    return () => {
      end()
      clearTimeout(timer)
    }
  }, [isReady, autoRender, watchRenderVersion, debounceMs, render])

  const actions = useMemo(() => {
    const ready = () => {
      if (!engine.current || !isReadyNow.current) throw new Error('Render engine not ready')
      return engine.current
    }
    return {
      retry: () => {
        restarts.forget()
        setError(null)
        setAttempt((count) => count + 1)
      },
      exportToDataURL: async (type = 'image/png', quality = 1) => ready().exportToDataURL(type, quality),
      exportToBlob: async (type = 'image/png', quality = 1) => ready().exportToBlob(type, quality),
      exportAtResolution: async (toWidth: number, toHeight: number, scale = 1) => {
        const state = useEditorStore.getState()
        const options = { ...backgroundOf(state), sourceCanvasSize: getActiveCanvasSize(state), scale }
        return ready().renderToResolution(state.layers, toWidth, toHeight, options)
      },
      resize: (toWidth: number, toHeight: number) => {
        if (isReadyNow.current) engine.current?.resize(toWidth, toHeight)
      },
    }
  }, [])
  /** `starts` rises whenever the engine is ready for another slide: what it shows is then the one before. */
  return { canvas, isReady, starts, isRendering, error, render, ...actions }
}
