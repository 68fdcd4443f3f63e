import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'
import { RenderEngineFallback } from '../../../ui/preview/RenderEngineFallback.tsx'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { useRenderEngine } from './useRenderEngine.ts'

function fit(canvas: HTMLCanvasElement): void {
  const { width, height } = getActiveCanvasSize(useEditorStore.getState())
  const factor = Math.min(innerWidth / width, innerHeight / height) * 0.98
  canvas.style.width = `${width * factor}px`
  canvas.style.height = `${height * factor}px`
}

/** The active slide as large as the window allows, drawn anew whenever another one becomes active. */
export function PreviewPicture() {
  const { canvas, isReady, starts, error, render, retry } = useRenderEngine({ autoRender: false, debounceMs: 0 })
  const place = useRef<HTMLDivElement>(null)

  useEffect(() => {
    if (!canvas || !isReady) return
    const own = place.current!
    own.append(canvas)
    const refit = () => fit(canvas)
    refit()
    void render()
    window.addEventListener('resize', refit)
    return () => {
      window.removeEventListener('resize', refit)
      if (canvas.parentElement === own) canvas.remove()
    }
  }, [canvas, isReady, starts, render])

  return (
    <>
      <Box ref={place} onClick={(event) => event.stopPropagation()} sx={{ '& canvas': { display: 'block' } }} />
      {error && (
        <Box onClick={(event) => event.stopPropagation()}>
          <RenderEngineFallback dark onRetry={retry} />
        </Box>
      )}
    </>
  )
}
