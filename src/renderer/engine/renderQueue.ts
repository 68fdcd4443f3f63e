import type { Layer } from '../../layers/layer.ts'
import type { RenderOptions } from './types.ts'

/** While a scene renders, only the newest further request waits; everybody who asked is told when it has settled. */
export interface RenderQueue {
  pendingRender: { layers: readonly Layer[]; options: RenderOptions } | null
  pendingRenderWaiters: (() => void)[]
}

export const createRenderQueue = (): RenderQueue => ({ pendingRender: null, pendingRenderWaiters: [] })

export function enqueue(queue: RenderQueue, layers: readonly Layer[], options: RenderOptions): Promise<void> {
  queue.pendingRender = { layers, options }
  return new Promise((resolve) => void queue.pendingRenderWaiters.push(resolve))
}

export function releaseWaiters(queue: RenderQueue): void {
  queue.pendingRender = null
  queue.pendingRenderWaiters.splice(0).forEach((release) => release())
}
