import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { ScenePose } from '../engine/types.ts'

/** Scales a scene about its slide's centre and shifts it by slide units, as the driver of a transition wants it. */
export function applyMotionTransform(scene: SubScene): void {
  const { mainContainer: main, motionState: pose, lastFitScaleFactor: fit } = scene
  if (!main) return
  if (!scene.transition.transitionMix) main.alpha = pose?.alpha ?? 1
  if (!pose) return
  const { width, height } = scene.currentSlideSize
  main.scale.set(fit * pose.scale)
  main.position.set(
    (width / 2) * fit * (1 - pose.scale) + pose.dx * fit,
    (height / 2) * fit * (1 - pose.scale) + pose.dy * fit,
  )
}

export function setSlideMotion(engine: RenderEngine, pose: ScenePose | null, name?: string): void {
  const scene = engine.scene(name)
  const hadPose = scene.motionState !== null
  scene.motionState = pose
  scene.motionWriteSeq++
  if (!pose && hadPose) restPose(scene)
  else applyMotionTransform(scene)
}

function restPose(scene: SubScene): void {
  scene.mainContainer?.scale.set(scene.lastFitScaleFactor)
  scene.mainContainer?.position.set(0, 0)
  applyMotionTransform(scene)
}
