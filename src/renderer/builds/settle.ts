import { crossfade, endCrossfade } from '../transitions/crossfade.ts'
import type { SettleSwap } from '../engine/types.ts'

/** Between the pieces of a text and the text at rest, without a dip where both are half there. */
export function applySettle(swap: SettleSwap, mix: number): void {
  const { host, split, settled } = swap
  if (host.destroyed || split.destroyed || settled.destroyed) return
  swap.mix = Math.min(1, Math.max(0, mix))
  split.visible = mix < 1
  settled.visible = mix > 0
  if (mix <= 0 || mix >= 1) endCrossfade(host, split, settled)
  else crossfade(host, split, settled, { incoming: 1 - mix, outgoing: mix })
}
