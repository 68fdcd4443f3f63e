import Box from '@mui/material/Box'
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type CSSProperties,
  type RefObject,
} from 'react'
import { useShallow } from 'zustand/react/shallow'
import { boundProviderIds } from '../../layers/textBinding.ts'
import { useProviderDemand } from '../../services/providers/useProviders.ts'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import type { Rect } from '../../geometry/transform.ts'
import { coveredByPanels } from '../../hooks/editorStore/canvasSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { RenderEngineFallback } from '../../ui/preview/RenderEngineFallback.tsx'
import { CanvasRulers } from './CanvasRulers.tsx'
import { handleCanvasKey } from './canvasKeys.ts'
import { EditorOverlay } from './EditorOverlay.tsx'
import { canvasEyedropper, sampleCanvasPixel } from '../../ui/colors/eyedropper.ts'
import { countChromeRender, pauseClipsWhileHidden, startFrameLoop } from './frameLoop.ts'
import { handleGestureKey } from './gesture.ts'
import { CanvasContextMenu, type ContextMenuPlace } from './CanvasContextMenu.tsx'
import { listenToPointer } from './pointerInput.ts'
import { stageRect } from './stage.ts'
import { watchTextEdits } from './typing/textSession.ts'
import { canvasToolCursor } from './toolCursor.ts'
import { watchAreas } from './tools/areaTools.ts'
import { watchPen } from './tools/penTool.ts'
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

function useStage({ viewportWidth, viewportHeight, designWidth, designHeight, embedded }: Props) {
  const camera = useCamera()
  const panels = useEditorStore(useShallow(coveredByPanels))
  const covered = embedded ? { left: 0, right: 0 } : panels
  const viewport = { width: viewportWidth, height: viewportHeight }
  const rect = stageRect({ viewport, design: { width: designWidth, height: designHeight }, camera, covered })
  return { rect, covered, viewport, zoom: camera.zoom }
}

function useCanvasPointerInput(
  engine: RenderEngine | null,
  design: Size,
  onContextMenu: (place: ContextMenuPlace) => void,
) {
  const host = useRef<HTMLDivElement>(null)
  const stage = useRef<HTMLDivElement>(null)
  const current = useRef(engine)
  useLayoutEffect(() => {
    current.current = engine
  }, [engine])
  const { width, height } = design
  useEffect(() => {
    const input = { stage: stage.current!, design: { width, height }, engine: () => current.current, onContextMenu }
    return listenToPointer(host.current!, input)
  }, [width, height, onContextMenu])
  useEffect(() => {
    const ends = [watchTextEdits(), watchPen(), watchAreas(), pauseClipsWhileHidden()]
    return () => ends.forEach((end) => end())
  }, [])
  return { host, stage }
}

function useCanvasKeyboardShortcuts(): void {
  useEffect(() => {
    const ends = [onKeys('overlay', handleGestureKey), onKeys('mode', handleCanvasKey)]
    return () => ends.forEach((end) => end())
  }, [])
}

/** What of the window isn't covered, for overlays that must stay in sight. In pixels of the stage. */
const seenPart = (stage: Rect, { width, height }: Size, covered: { left: number; right: number }) =>
  ({
    '--view-left': `${covered.left - stage.x}px`,
    '--view-right': `${width - covered.right - stage.x}px`,
    '--view-top': `${-stage.y}px`,
    '--view-bottom': `${height - stage.y}px`,
  }) as CSSProperties

/** While a colour field waits, a press on the slide answers it and means nothing else. */
function useEyedropper(stage: RefObject<HTMLElement | null>, engine: RenderEngine | null): boolean {
  const isArmed = useSyncExternalStore(canvasEyedropper.subscribe, canvasEyedropper.isArmed)
  useEffect(() => {
    const element = stage.current
    if (!isArmed || !element) return
    const pick = (event: PointerEvent) => {
      event.preventDefault()
      event.stopPropagation()
      const color = sampleCanvasPixel(engine, event.clientX, event.clientY)
      if (color) canvasEyedropper.deliver(color)
      else canvasEyedropper.cancel()
    }
    const stopKeys = onKeys('overlay', ({ key }) => {
      if (key === 'Escape') canvasEyedropper.cancel()
      return key === 'Escape'
    })
    element.addEventListener('pointerdown', pick, { capture: true })
    return () => {
      stopKeys()
      element.removeEventListener('pointerdown', pick, { capture: true })
    }
  }, [isArmed, stage, engine])
  return isArmed
}

/** The slide that is being designed, with everything that a hand does on it. */
export function EditorCanvasHost(props: Props) {
  const { viewportWidth, viewportHeight, designWidth: width, designHeight: height, backgroundColor = '#000' } = props
  const { engine, error, retry } = useEditorRenderEngine({
    width,
    height,
    maxResolutionMultiplier: props.maxResolutionMultiplier ?? null,
  })
  const [contextMenuPos, setContextMenuPos] = useState<ContextMenuPlace | null>(null)
  const { host, stage } = useCanvasPointerInput(engine, { width, height }, setContextMenuPos)
  useCanvasKeyboardShortcuts()
  const picture = useRef<HTMLDivElement>(null)
  const { rect, covered, viewport, zoom } = useStage(props)
  const isPicking = useEyedropper(stage, engine)
  useEffect(countChromeRender)
  const tool = useEditorStore((state) => state.activeTool)
  // Clocks and timers tick only while somebody sees them.
  useProviderDemand(useEditorStore(useShallow(({ layers }) => boundProviderIds(layers))))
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
        cursor: canvasToolCursor(tool),
        touchAction: 'none',
        userSelect: 'none',
      }}
    >
      <Box
        ref={stage}
        role="group"
        aria-label="Slide"
        style={{
          left: rect.x,
          top: rect.y,
          width: rect.width,
          height: rect.height,
          background: backgroundColor,
          ...(isPicking && { cursor: 'crosshair' }),
          ...seenPart(rect, viewport, covered),
        }}
        sx={{
          position: 'absolute',
          outline: '1px solid rgba(255, 255, 255, 0.12)',
          boxShadow: '0 8px 32px rgba(0, 0, 0, 0.45)',
        }}
      >
        <div ref={picture} />
        {error ? <RenderEngineFallback dark onRetry={retry} /> : <EditorOverlay />}
      </Box>
      <CanvasRulers stage={rect} viewport={viewport} left={covered.left} zoom={zoom} />
      <CanvasContextMenu place={contextMenuPos} onClose={() => setContextMenuPos(null)} />
    </Box>
  )
}
