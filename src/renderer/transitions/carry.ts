import type { Layer } from '../../layers/layer.ts'
import { collectVideoFills } from '../engine/mediaContinuity.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'

/** Layers on stage that go on playing across the change. */
export function liveCarryLayerIds(
  _engine: RenderEngine,
  _next: readonly Layer[],
  _options?: { keepLiveInputs?: boolean },
  _scene?: string,
): ReadonlySet<string> {
  return new Set()
}
export function beginLiveCarry(_engine: RenderEngine, _layerIds: ReadonlySet<string>, _scene?: string): void {}
/** Layers of the next slide whose media are playing already. */
export function persistingMediaLayerIds(
  engine: RenderEngine,
  next: readonly Layer[],
  scene?: string,
): ReadonlySet<string> {
  const playing = engine.scene(scene).media.videoFillByMedia
  const entries = collectVideoFills(next).filter(({ mediaKey }) => mediaKey !== null && playing.has(mediaKey))
  return new Set(entries.map(({ layerId }) => layerId))
}
