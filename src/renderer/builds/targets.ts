import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { BuildClaims, TextBuildRequest, UnitPose } from '../engine/types.ts'

export interface TextBuildTargets {
  count: number
  epoch: number
  emPx: number
  build?: ResolvedTextBuild
  reveal?: { revealed: number; groups: number[] }
}

export function setTextBuildRequest(engine: RenderEngine, request: TextBuildRequest | null, scene?: string): void {
  engine.scene(scene).textBuilds.request = request
}
export const clearTextBuildSettled = (engine: RenderEngine, scene?: string): void =>
  engine.scene(scene).textBuilds.settled.clear()
export const listTextBuildLayers = (engine: RenderEngine, scene?: string): string[] => [
  ...engine.scene(scene).textBuilds.targets.keys(),
]
export function getTextBuildTargets(engine: RenderEngine, key: string, scene?: string): TextBuildTargets | null {
  const set = engine.scene(scene).textBuilds.targets.get(key)
  return set ? { count: set.units.length, epoch: set.epoch, emPx: set.emPx, build: set.build } : null
}
/** No layer registers pieces yet, so there is none to pose. */
export function setTextBuildTransform(
  _engine: RenderEngine,
  _key: string,
  _index: number,
  _pose: UnitPose,
  _scene?: string,
  _motion?: readonly UnitPose[],
): boolean {
  return false
}
export function resetTextBuildTransforms(_engine: RenderEngine, _key: string, _scene?: string): void {}
export const setTextBuildSettle = (_engine: RenderEngine, _key: string, _mix: number, _scene?: string): boolean => false

/** Shows every text of an export as its build has it at one moment. */
export function poseTextBuilds(
  _targets: BuildClaims['textTargets'],
  _build: ResolvedTextBuild,
  _motionTimeMs: number,
  _renderer: { resolution: number },
): void {}
