import type { RenderTexture, Texture } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { MixWeights, OverlayOptions, OverlayPose } from '../engine/types.ts'

/** No frame can be frozen yet; callers play a cut then. */
export function captureFrameSnapshot(
  _engine: RenderEngine,
  _excluded?: ReadonlySet<string>,
  _scene?: string,
): RenderTexture | null {
  return null
}

export function setTransitionOverlay(engine: RenderEngine, texture: Texture | null, options?: OverlayOptions): void {
  if (!texture) endTransition(engine, engine.scene(options?.scene))
}
export function setTransitionOverlayTtl(engine: RenderEngine, ttlMs: number, scene?: string): void {
  engine.scene(scene).transition.overlayExpiresAt = performance.now() + ttlMs
}
export function setTransitionOverlayState(_engine: RenderEngine, _pose: OverlayPose, _scene?: string): void {}
export function setTransitionMix(_engine: RenderEngine, _mix: MixWeights | null, _scene?: string): void {}

/** Takes overlay, mix and carried media off a scene; what lies under them shows at once. */
export function endTransition(engine: RenderEngine, scene: SubScene): void {
  const { transition } = scene
  engine.garbage.discard(transition.overlay)
  transition.overlay = null
  transition.mix = null
  transition.carriedVideoFillIds = new Set()
  transition.carriedLiveInputKeys = new Set()
}

export function setProbeText(_engine: RenderEngine, _text: string | null): void {}
