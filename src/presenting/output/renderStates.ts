import type { SlideRenderState } from '../../layers/renderState.ts'
import type { RenderStates } from './liveRenderer.ts'

/** Holds the state that a window was sent last. */
export function createRenderStates(first: SlideRenderState | null = null): RenderStates & {
  set(state: SlideRenderState | null): void
} {
  let current = first
  const listeners = new Set<() => void>()
  return {
    get: () => current,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    set(state) {
      current = state
      for (const listener of Array.from(listeners)) listener()
    },
  }
}
