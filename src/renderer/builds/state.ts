import type { Container, Sprite } from 'pixi.js'
import type { BuiltLayer, TextBuildRequest, TextBuildTargetSet } from '../engine/types.ts'

/** What a scene keeps of texts that come and go piece by piece. */
export interface TextBuildState {
  /** Undefined until somebody plays builds here. */
  request: TextBuildRequest | null | undefined
  /** By layer id; of leaving text by its retired key. */
  targets: Map<string, TextBuildTargetSet>
  /** The settle key under which a layer last came to rest. */
  textBuildSettled: Map<string, string>
  /** Leaving text is still being posed above the slide. */
  readonly isRetiring: boolean
  retiringHost: Container | null
  /** Leaving text by its generation. */
  retiringSets: Map<number, RetiringSet>
  /** Lifted off the slide, while the overlay of the change is not on yet. */
  pending: RetiringSet | null
  /** Moves with the overlay. */
  active: RetiringSet | null
}
export interface RetiringSet {
  generation: number
  retireSplitIndex: number
  motion: Container
  inner: Container
  keys: string[]
  layers: { id: string; built: BuiltLayer }[]
  /** The frozen picture of what lay above the text. */
  over: Sprite | null
}

export const createTextBuildState = (): TextBuildState => ({
  request: undefined,
  targets: new Map(),
  textBuildSettled: new Map(),
  get isRetiring() {
    return this.retiringSets.size > 0
  },
  retiringHost: null,
  retiringSets: new Map(),
  pending: null,
  active: null,
})
