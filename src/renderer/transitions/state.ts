import type { Container } from 'pixi.js'
import type { MixWeights } from '../engine/types.ts'

/** What a scene keeps of a running slide change. */
export interface TransitionState {
  overlay: Container | null
  /** Past this moment the engine clears the overlay itself: a stalled driver must not freeze the room's picture. */
  overlayExpiresAt: number
  mix: MixWeights | null
  /** While suspended after a GPU error, transitions run as cuts. */
  mixSuppressedUntil: number
  mixSuppressionPending: boolean
  /** Media of the outgoing slide that goes on playing above the incoming one. */
  carriedVideoFillIds: ReadonlySet<string>
  carriedLiveInputKeys: ReadonlySet<string>
}

export const createTransitionState = (): TransitionState => ({
  overlay: null,
  overlayExpiresAt: 0,
  mix: null,
  mixSuppressedUntil: 0,
  mixSuppressionPending: false,
  carriedVideoFillIds: new Set(),
  carriedLiveInputKeys: new Set(),
})
