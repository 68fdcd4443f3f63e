import type { RenderEngine } from '../engine/RenderEngine.ts'

/** Paints fill stacks. One per renderer: its textures end with the renderer that holds them. */
export class FillCompositor {
  readonly engine: RenderEngine
  constructor(engine: RenderEngine) {
    this.engine = engine
  }
  dispose(): void {}
}
