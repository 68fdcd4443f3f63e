import type { Container } from 'pixi.js'
import type { VideoFillEntry } from '../engine/mediaContinuity.ts'
import type { BuiltLayer, MixWeights } from '../engine/types.ts'

/** What a scene keeps of a running slide change. */
export interface TransitionState {
  transitionOverlay: Container | null
  /** Past this moment the engine clears the overlay itself: a stalled driver must not freeze the room's picture. */
  transitionOverlayExpiresAt: number
  transitionMix: MixWeights | null
  /** While suspended after a GPU error, transitions run as cuts. */
  mixSuppressedUntil: number
  mixSuppressionPending: boolean
  transitionCarry: LiveCarry | null
  /** Media of the outgoing slide that goes on playing above the incoming one. */
  carryVideoFillIds: ReadonlySet<string>
  carryLiveInputKeys: ReadonlySet<string>
}
/** Layers of the outgoing slide that stay live in the overlay. */
export interface LiveCarry {
  node: Container
  layers: { id: string; index: number; built: BuiltLayer }[]
  media: readonly VideoFillEntry[]
}

export const createTransitionState = (): TransitionState => ({
  transitionOverlay: null,
  transitionOverlayExpiresAt: 0,
  transitionMix: null,
  mixSuppressedUntil: 0,
  mixSuppressionPending: false,
  transitionCarry: null,
  carryVideoFillIds: new Set(),
  carryLiveInputKeys: new Set(),
})
