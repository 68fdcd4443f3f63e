import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { dragOverlay } from './dragOverlay.ts'

/**
 * Calls back now, and once before the next paint after anything changed that the canvas shows. An idle editor gets no
 * calls at all.
 */
export function onStageFrame(draw: () => void): () => void {
  let request = 0
  const run = () => {
    request = 0
    draw()
  }
  const ask = () => {
    request ||= requestAnimationFrame(run)
  }
  const stops = [useEditorStore.subscribe(ask), dragOverlay.subscribe(ask), () => cancelAnimationFrame(request)]
  draw()
  return () => stops.forEach((stop) => stop())
}
