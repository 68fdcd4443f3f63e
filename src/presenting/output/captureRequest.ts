import type { Layer } from '../../layers/layer.ts'
import { isEasingName } from '../../motion/easings.ts'
import type { ResolvedTransition } from '../../motion/resolved.ts'
import { numberOr } from '../../motion/resolveTransition.ts'
import type { EngineScene } from './engineScene.ts'
import type { CaptureOptions } from './TransitionController.ts'

/** A resolved transition as the controller wants it. */
export function captureRequest({ preset, durationMs, ambient, params = {} }: ResolvedTransition): CaptureOptions {
  const { easing } = params
  const ambientRatePerSec = numberOr(params['ambientRatePerSec'], undefined)
  return { preset, durationMs, ambient, ambientRatePerSec, easing: isEasingName(easing) ? easing : undefined }
}

/** What plays on the old slide alone goes on playing while it leaves. In a cut nothing leaves slowly. */
export function carryPlayingLayers(
  scene: Pick<EngineScene, 'liveCarryLayerIds' | 'beginLiveCarry'>,
  next: readonly Layer[],
  { preset, durationMs, keepLiveVideoPlaying }: ResolvedTransition,
): number {
  if (preset === 'cut' || !(durationMs > 0)) return 0
  const carried = scene.liveCarryLayerIds(next, { keepLiveInputs: keepLiveVideoPlaying ?? false })
  if (carried.size) scene.beginLiveCarry(carried)
  return carried.size
}
