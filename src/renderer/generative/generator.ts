import type { Renderer, RenderTexture } from 'pixi.js'
import type { ParamMap } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'

/** What a generator draws, apart from the time. */
export interface Look {
  seed: number
  params: ParamMap
  colors: readonly string[]
}

export interface GeneratorSurface {
  renderer: Renderer
  /** Is stretched over the fill. */
  target: RenderTexture
  /** Of the fill, in design units. */
  size: Size
}

/** The same look and time always give the same picture: outputs and exports rely on it. */
export interface GeneratorInstance {
  draw(look: Look, seconds: number): void
  destroy(): void
}

export interface GeneratorFactory {
  /** False for a picture that is the same at all times. */
  moves: boolean
  create(surface: GeneratorSurface): GeneratorInstance
}
