import Box from '@mui/material/Box'
import { useCallback, useEffect, useRef } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { RenderEngineFallback } from '../../../editor/index.ts'
import { onKeys } from '../../keys/keyRouter.ts'
import { useRenderEngine } from './useRenderEngine.ts'

/** The slides that the arrows step through: those of the open file, in their order. */
export const steppedSlides = ({ slides, activeFileId }: Pick<EditorState, 'slides' | 'activeFileId'>) =>
  slides.filter(({ fileId }) => (fileId ?? activeFileId) === activeFileId).toSorted((a, b) => a.order - b.order)

export function slideAfter(state: Pick<EditorState, 'slides' | 'activeFileId' | 'activeSlideId'>, step: number) {
  const slides = steppedSlides(state)
  const at = slides.findIndex(({ id }) => id === state.activeSlideId)
  return slides[(at + step + slides.length) % slides.length]
}

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }
const close = () => useEditorStore.getState().setFullscreenPreviewOpen(false)
const hint = { position: 'fixed', fontSize: 13, color: 'rgba(255,255,255,0.45)', pointerEvents: 'none' } as const

function fit(canvas: HTMLCanvasElement): void {
  const { width, height } = getActiveCanvasSize(useEditorStore.getState())
  const factor = Math.min(innerWidth / width, innerHeight / height) * 0.98
  canvas.style.width = `${width * factor}px`
  canvas.style.height = `${height * factor}px`
}

export function FullscreenSlidePreview() {
  const { canvas, isReady, starts, error, render, retry } = useRenderEngine({ autoRender: false, debounceMs: 0 })
  const place = useRef<HTMLDivElement>(null)
  const count = useEditorStore((state) => steppedSlides(state).length)
  const position = useEditorStore((state) => steppedSlides(state).findIndex(({ id }) => id === state.activeSlideId) + 1)
  const hasSteps = useEditorStore((state) => state.slidesEnabled) && count > 1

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

  const step = useCallback(
    async (by: number) => {
      const next = slideAfter(useEditorStore.getState(), by)
      if (!next) return
      await useEditorStore.getState().setActiveSlide(next.id)
      await render()
    },
    [render],
  )
  useEffect(
    () =>
      onKeys('overlay', (event) => {
        // Those work the buttons of the preview itself.
        if (['Tab', 'Enter', ' '].includes(event.key)) return false
        if (event.key === 'Escape' || event.key.toLowerCase() === 'f') close()
        else if (event.key in steps) {
          if (hasSteps && isReady) void step(steps[event.key]!)
        }
        // Whatever else is pressed must not change the slide behind.
        return true
      }),
    [hasSteps, isReady, step],
  )
  return (
    <Box
      role="dialog"
      aria-modal
      aria-label="Slide preview"
      onClick={close}
      sx={{ position: 'fixed', inset: 0, zIndex: 'modal', display: 'grid', placeItems: 'center', bgcolor: '#000000' }}
    >
      <Box ref={place} onClick={(event) => event.stopPropagation()} sx={{ '& canvas': { display: 'block' } }} />
      {error && (
        <Box onClick={(event) => event.stopPropagation()}>
          <RenderEngineFallback dark onRetry={retry} />
        </Box>
      )}
      {hasSteps && <Box sx={{ ...hint, bottom: 24 }}>{`${position} / ${count}`}</Box>}
      <Box sx={{ ...hint, top: 16, right: 20 }}>{`ESC or F to close${hasSteps ? '  ·  ← → to navigate' : ''}`}</Box>
    </Box>
  )
}
