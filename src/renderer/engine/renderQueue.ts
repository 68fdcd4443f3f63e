import type { Layer } from '../../layers/layer.ts'
import type { RenderOptions } from './types.ts'

/** While a scene renders, only the newest further request waits; everybody who asked is told when it has settled. */
export interface RenderQueue {
  next: { layers: readonly Layer[]; options: RenderOptions } | null
  waiters: (() => void)[]
}

export const createRenderQueue = (): RenderQueue => ({ next: null, waiters: [] })

export function enqueue(queue: RenderQueue, layers: readonly Layer[], options: RenderOptions): Promise<void> {
  queue.next = { layers, options }
  return new Promise((resolve) => void queue.waiters.push(resolve))
}

export function releaseWaiters(queue: RenderQueue): void {
  queue.next = null
  queue.waiters.splice(0).forEach((release) => release())
}
