import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import { shutterTimes, textBuildTiming } from '../../motion/buildTracks.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildClaims, TextBuildRequest, TextBuildTargetSet, UnitPose } from '../engine/types.ts'
import { BLUR_BUDGET_MS, endBlur, poseBlurProxies, type BlurSurface } from './blurBank.ts'
import { atRest, poseNode } from './poses.ts'
import { isRetiredKey } from './retire.ts'
import { applySettle } from './settle.ts'

export interface TextBuildTargets {
  count: number
  epoch: number
  emPx: number
  build?: ResolvedTextBuild
  reveal?: { revealed: number; groups?: number[] }
}

export function setTextBuildRequest(engine: RenderEngine, request: TextBuildRequest | null, scene?: string): void {
  engine.scene(scene).textBuilds.request = request
}
export const clearTextBuildSettled = (engine: RenderEngine, scene?: string): void =>
  engine.scene(scene).textBuilds.textBuildSettled.clear()
export const listTextBuildLayers = (engine: RenderEngine, scene?: string): string[] =>
  [...engine.scene(scene).textBuilds.targets.keys()].filter((key) => !isRetiredKey(key))

export function getTextBuildTargets(engine: RenderEngine, key: string, scene?: string): TextBuildTargets | null {
  const set = engine.scene(scene).textBuilds.targets.get(key)
  if (!set) return null
  const { units, epoch, emPx, build, reveal } = set
  return { count: units.length, epoch, emPx, ...(build && { build }), ...(reveal && { reveal }) }
}

function poseSet(set: TextBuildTargetSet, index: number, pose: UnitPose): boolean {
  const unit = set.units[index]
  if (!unit || unit.nodes.some((node) => node.destroyed)) return false
  set.claimed = true
  set.poses ??= set.units.map(() => atRest)
  set.poses[index] = pose
  unit.nodes.forEach((node, at) => poseNode(node, unit.rest[at]!, pose))
  return true
}

/** False when the piece is gone: its layer was drawn anew or has left. */
export function setTextBuildTransform(
  engine: RenderEngine,
  key: string,
  index: number,
  pose: UnitPose,
  name?: string,
  motion?: readonly UnitPose[],
): boolean {
  const scene = engine.scene(name)
  const set = scene.textBuilds.targets.get(key)
  if (!set || !poseSet(set, index, pose)) return false
  const resolution = engine.currentResolution * scene.lastFitScaleFactor
  if (engine.app)
    poseBlurProxies(set, index, pose, { renderer: engine.app.renderer, resolution, budgetMs: BLUR_BUDGET_MS }, motion)
  return true
}

export function resetTextBuildTransforms(engine: RenderEngine, key: string, scene?: string): void {
  const set = engine.scene(scene).textBuilds.targets.get(key)
  if (!set) return
  set.poses = undefined
  for (const [index, { nodes, rest }] of set.units.entries()) {
    endBlur(set, index)
    nodes.forEach((node, at) => !node.destroyed && poseNode(node, rest[at]!))
  }
}

/** Fades from the pieces (0) to the text at rest (1). False when the text is its own only piece: there is nothing to fade. */
export function setTextBuildSettle(engine: RenderEngine, key: string, mix: number, scene?: string): boolean {
  const { targets, textBuildSettled: settled } = engine.scene(scene).textBuilds
  const set = targets.get(key)
  if (!set) return false
  if (mix >= 1) settled.set(key, set.settleKey)
  if (!set.swap) return false
  applySettle(set.swap, mix)
  return true
}

/** A text that is drawn anew in the middle of its build goes on from where it was. */
export function continueBuild(scene: SubScene, before: TextBuildTargetSet | undefined, set: TextBuildTargetSet): void {
  if (!before?.poses || before === set || scene.textBuilds.textBuildSettled.get(set.layerId) === set.settleKey) return
  if (before.units.length !== set.units.length || before.settleKey !== set.settleKey) return
  if (set.swap) applySettle(set.swap, before.swap?.mix ?? 0)
  before.poses.forEach((pose, index) => poseSet(set, index, pose))
}

/** Shows every text of an export as its build has it at one moment. */
export function poseTextBuilds(
  targets: BuildClaims['textBuildTargets'],
  build: ResolvedTextBuild,
  timeMs: number,
  surface: BlurSurface,
): void {
  for (const set of targets.values()) {
    const played = set.build ?? build
    const timing = textBuildTiming(played, set.units.length, { emPx: set.emPx })
    const poses = timing.posesAt(timeMs)
    if (!poses.length) continue
    const moments = shutterTimes(timeMs, played.characteristics.motionBlur).map(timing.posesAt)
    for (const [index, pose] of poses.entries()) {
      const motion = moments.map((all) => all[index]!)
      if (poseSet(set, index, pose)) poseBlurProxies(set, index, pose, surface, motion)
    }
    if (set.swap) applySettle(set.swap, timing.isSettledAt(timeMs) ? 1 : 0)
  }
}
