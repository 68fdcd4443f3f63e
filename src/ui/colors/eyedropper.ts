import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'

type Handler = (color: string) => void
let handler: Handler | null = null
let revision = 0
const listeners = new Set<() => void>()
function change(next: Handler | null): void {
  handler = next
  revision++
  for (const listener of Array.from(listeners)) {
    try {
      listener()
    } catch (error) {
      console.error('[eyedropper] listener threw:', error)
    }
  }
}

/** For colour fields where the system has no picker of its own: the next press on the slide gives the colour. */
export const canvasEyedropper = {
  arm: (next: Handler): void => change(next),
  cancel: (): void => {
    if (handler) change(null)
  },
  deliver(color: string): void {
    const armed = handler
    change(null)
    try {
      armed?.(color)
    } catch (error) {
      console.error('[eyedropper] handler threw:', error)
    }
  },
  isArmed: (): boolean => handler !== null,
  getRevision: (): number => revision,
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

/** The colour that the slide shows at a point of the window; null where it shows none. */
export function sampleCanvasPixel(
  engine: Pick<RenderEngine, 'colorAtPoint' | 'getCanvas'> | null,
  clientX: number,
  clientY: number,
): string | null {
  const canvas = engine?.getCanvas()
  if (!engine || !canvas) return null
  const { left, top, width, height } = canvas.getBoundingClientRect()
  const [x, y] = [(clientX - left) / width, (clientY - top) / height]
  if (!(x >= 0 && y >= 0 && x <= 1 && y <= 1)) return null
  try {
    const design = getActiveCanvasSize(useEditorStore.getState())
    const at = (share: number, length: number) => Math.min(length - 1, Math.floor(share * length))
    return engine.colorAtPoint(at(x, design.width), at(y, design.height))
  } catch (error) {
    console.warn('[sampleCanvasPixel]', error)
    return null
  }
}
