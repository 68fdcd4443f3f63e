/** The transition that an output plays into a slide; 0 ms is a cut. */
export interface ResolvedTransition {
  preset: string
  durationMs: number
  ambient?: 'forward-zoom'
  params?: Record<string, unknown>
  keepLiveVideoPlaying?: true
  direction?: 1 | -1
  recedeDim?: false
}
export interface TextBuildCharacteristics {
  granularity: string
  order?: string
  seed?: number
  pivot?: string
  move?: { direction: string; distanceEm?: number; distancePx?: number }
  fade?: { from: number; capMs?: number; easing?: string }
  scale?: { from: number }
  rotate?: { fromDeg: number; pattern?: string }
  skew?: { fromDeg: number; pattern?: string }
  blur?: { fromPx: number }
  mask?: string
  motionBlur?: { shutterDeg: number; samples?: number }
}
export interface ResolvedTextBuild {
  preset: string
  /** False when the stored name is not in the preset table. */
  known: boolean
  durationMs: number
  staggerMs: number
  staggerFitMs?: number
  granularity: string
  easing: string
  holdMs: number
  outDurationMs: number
  riseEm: number
  masked: boolean
  params: Record<string, unknown>
  characteristics: TextBuildCharacteristics
  delayMs?: number
  outDelayMs?: number
  out?: { durationMs: number; staggerMs: number; staggerFitMs?: number; characteristics: TextBuildCharacteristics }
}

/** What the engine must know of a build before it lays text out. */
export interface TextBuildRequest {
  granularity: string
  mask?: string
  /** The mask clips at the sides too. */
  maskX?: boolean
  pivot?: string
  blurPx?: number
  motionBlur?: boolean
}
/** Where a piece of text is, from where it rests. Angles in radians. */
export interface UnitPose {
  alpha: number
  dx: number
  dy: number
  scale: number
  rotation: number
  skewX?: number
  blur?: number
}

export const cutTransition: ResolvedTransition = Object.freeze({ preset: 'cut', durationMs: 0 })
