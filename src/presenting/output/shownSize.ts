import type { Size } from '../../layers/mask.ts'

/** Each new size builds the slide anew: not for every step of a window that is being dragged. */
const SETTLED_MS = 150

/** The device pixels to a slide unit with which an element shows a whole stage; null while it has no size. */
export function shownResolution({ clientWidth, clientHeight }: HTMLElement, stage: Size): number | null {
  const fit = Math.min(clientWidth / stage.width, clientHeight / stage.height) * devicePixelRatio
  return fit > 0 ? Math.max(1, Math.round(stage.width * fit)) / stage.width : null
}

/** Answers the end of it. */
export function afterResizing(element: HTMLElement, listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const observer = new ResizeObserver(() => {
    clearTimeout(timer)
    timer = setTimeout(listener, SETTLED_MS)
  })
  observer.observe(element)
  return () => {
    clearTimeout(timer)
    observer.disconnect()
  }
}
