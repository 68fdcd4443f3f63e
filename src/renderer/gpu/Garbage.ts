import type { Application, Container, Texture } from 'pixi.js'
import { gpuIdle } from './application.ts'
import { destroyNode } from './ownership.ts'

type Discarded = Container | Texture

function destroy(item: Discarded): void {
  try {
    if ('source' in item) item.destroy(true)
    else destroyNode(item)
  } catch {
    // One object that fails to die must not keep the others alive.
  }
}

/** What left the stage while the GPU may still draw it. Freed once the submitted work has finished. */
export class Garbage {
  private items: Discarded[] = []
  private pendingDestroyFlushing = false

  get size(): number {
    return this.items.length
  }
  discard(item: Discarded | null | undefined): void {
    if (!item || ('destroyed' in item && item.destroyed)) return
    if ('children' in item) item.removeFromParent()
    this.items.push(item)
  }
  async flush(app: Application, stillAlive: () => boolean = () => true): Promise<void> {
    if (this.pendingDestroyFlushing || !this.items.length) return
    this.pendingDestroyFlushing = true
    const taken = this.items.splice(0)
    await gpuIdle(app)
    if (stillAlive()) taken.forEach(destroy)
    // The end of the renderer takes them along: they may hold pictures that the whole window shares.
    else this.items.unshift(...taken)
    this.pendingDestroyFlushing = false
  }
  /** For the end of a renderer, when no submitted work can matter any more. */
  destroyNow(): void {
    this.items.splice(0).forEach(destroy)
  }
}
