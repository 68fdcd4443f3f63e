import type { Layer } from '../../layers/layer.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import type { RenderOptions } from '../../renderer/engine/types.ts'
import type { TransitionEngine } from './TransitionController.ts'

/** The engine of a surface; another one after a lost GPU, none in between. */
export interface EngineRef {
  readonly current: RenderEngine | null
}
export interface EngineScene extends TransitionEngine {
  render(layers: readonly Layer[], onBeforeFirstPaint?: () => void): Promise<void>
  liveCarryLayerIds(layers: readonly Layer[], options?: { keepLiveInputs?: boolean }): ReadonlySet<string>
  beginLiveCarry(layerIds: ReadonlySet<string>): void
}

/** One named scene of an engine, addressed as if it were alone. Without an engine nothing happens. */
export function bindEngineScene(
  engine: EngineRef,
  scene?: string,
  options: () => RenderOptions = () => ({}),
): EngineScene {
  return {
    render: async (layers, onBeforeFirstPaint) =>
      engine.current?.render(layers, { ...options(), scene, ...(onBeforeFirstPaint && { onBeforeFirstPaint }) }),
    captureFrameSnapshot: (excluded) => engine.current?.captureFrameSnapshot(excluded, scene) ?? null,
    setTransitionOverlay: (frame, overlay) => engine.current?.setTransitionOverlay(frame, { ...overlay, scene }),
    setTransitionOverlayTtl: (ttlMs) => engine.current?.setTransitionOverlayTtl(ttlMs, scene) ?? false,
    setTransitionOverlayState: (pose) => engine.current?.setTransitionOverlayState(pose, scene),
    setSlideMotion: (pose) => engine.current?.setSlideMotion(pose, scene),
    setTransitionMix: (mix) => engine.current?.setTransitionMix(mix, scene),
    liveCarryLayerIds: (layers, carry) => engine.current?.liveCarryLayerIds(layers, carry, scene) ?? new Set(),
    beginLiveCarry: (layerIds) => engine.current?.beginLiveCarry(layerIds, scene),
  }
}
