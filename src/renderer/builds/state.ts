import type { TextBuildRequest, TextBuildTargetSet } from '../engine/types.ts'

/** What a scene keeps of texts that come and go piece by piece. */
export interface TextBuildState {
  request: TextBuildRequest | null
  targets: Map<string, TextBuildTargetSet>
  /** The settle key under which a layer last came to rest. */
  settled: Map<string, string>
  /** Leaving text is still being posed above the slide. */
  isRetiring: boolean
}

export const createTextBuildState = (): TextBuildState => ({
  request: null,
  targets: new Map(),
  settled: new Map(),
  isRetiring: false,
})
