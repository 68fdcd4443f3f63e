import Box from '@mui/material/Box'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { onKeys } from '../../app/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { RenderEngineFallback } from '../stage/RenderEngineFallback.tsx'
import { handleCanvasKey } from './canvasKeys.ts'
import { EditorOverlay } from './EditorOverlay.tsx'
import { startFrameLoop } from './frameLoop.ts'
import { handleGestureKey } from './gesture.ts'
import { listenToPointer } from './pointerInput.ts'
import { coveredByPanels, stageRect } from './stage.ts'
import { watchTextEdits } from './textSession.ts'
import { useCamera } from './useCamera.ts'
import { useEditorRenderEngine } from './useEditorRenderEngine.ts'

interface Props {
  viewportWidth: number
  viewportHeight: number
  designWidth: number
  designHeight: number
  /** Of the stage, until the slide is drawn. */
  backgroundColor?: string
  maxResolutionMultiplier?: number
  /** No panels lie over the canvas. */
  embedded?: boolean
}
const cursors: Record<string, string> = { pan: 'grab', hand: 'grab', text: 'text' }

function useStage({ viewportWidth, viewportHeight, designWidth, designHeight, embedded }: Props) {
  const camera = useCamera()
  const leftPanelWidth = useEditorStore((state) => state.leftPanelWidth)
  const rightPanelOpen = useEditorStore((state) => state.rightPanelOpen)
  return stageRect({
    viewport: { width: viewportWidth, height: viewportHeight },
    design: { width: designWidth, height: designHeight },
    camera,
    covered: embedded ? { left: 0, right: 0 } : coveredByPanels({ leftPanelWidth, rightPanelOpen }),
  })
}

function useInput(engine: RenderEngine | null, design: Size) {
  const host = useRef<HTMLDivElement>(null)
  const stage = useRef<HTMLDivElement>(null)
  const current = useRef(engine)
  useLayoutEffect(() => {
    current.current = engine
  }, [engine])
  const { width, height } = design
  useEffect(() => {
    const input = { stage: stage.current!, design: { width, height }, engine: () => current.current }
    return listenToPointer(host.current!, input)
  }, [width, height])
  useEffect(() => {
    const ends = [onKeys('overlay', handleGestureKey), onKeys('mode', handleCanvasKey), watchTextEdits()]
    return () => ends.forEach((end) => end())
  }, [])
  return { host, stage }
}

/** The slide that is being designed, with everything that a hand does on it. */
export function EditorCanvasHost(props: Props) {
  const { viewportWidth, viewportHeight, designWidth: width, designHeight: height, backgroundColor = '#000' } = props
  const { engine, error, retry } = useEditorRenderEngine({
    width,
    height,
    maxResolutionMultiplier: props.maxResolutionMultiplier ?? null,
  })
  const { host, stage } = useInput(engine, { width, height })
  const picture = useRef<HTMLDivElement>(null)
  const rect = useStage(props)
  const tool = useEditorStore((state) => state.activeTool)
  useLayoutEffect(() => {
    const canvas = engine?.getCanvas()
    if (!engine || !canvas) return
    Object.assign(canvas.style, { position: 'absolute', inset: '0', width: '100%', height: '100%', display: 'block' })
    picture.current!.replaceChildren(canvas)
    const stop = startFrameLoop(engine)
    return () => {
      stop()
      canvas.remove()
    }
  }, [engine])
  return (
    <Box
      ref={host}
      data-canvas-host=""
      sx={{
        position: 'relative',
        width: viewportWidth,
        height: viewportHeight,
        // "hidden" would still let a text cursor at the edge push the slide away.
        overflow: 'clip',
        cursor: cursors[tool] ?? 'default',
        touchAction: 'none',
        userSelect: 'none',
      }}
    >
      <Box
        ref={stage}
        role="group"
        aria-label="Slide"
        style={{ left: rect.x, top: rect.y, width: rect.width, height: rect.height, background: backgroundColor }}
        sx={{
          position: 'absolute',
          outline: '1px solid rgba(255, 255, 255, 0.12)',
          boxShadow: '0 8px 32px rgba(0, 0, 0, 0.45)',
        }}
      >
        <div ref={picture} />
        {error ? <RenderEngineFallback dark onRetry={retry} /> : <EditorOverlay />}
      </Box>
    </Box>
  )
}
